import { type ComponentType, createElement, type ReactElement, type ReactNode } from 'react';
import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import { Listeners } from '../../im/Listeners';
import type { Message } from '../../im/Message';
import { type ChatTool, EndpointCategory, EndpointID } from './Const';
import type { ConversationContext, MenuMessage } from './ConversationContext';
import {
  type ChatToolbarEntry,
  type ContactsHeaderItem,
  type Contribution,
  type ConversationListContext,
  contribute,
  contributedEntries,
  contributedViews,
  contributions,
  type MeInfoRowParam,
  type MessageContextMenus,
  type MessageSender,
} from './contributions';
import { EndpointManager } from './Endpoint';
import type { ContextRouteManager } from './Route';

/** An entry of the popover that starts new chats. */
export interface ChatMenus {
  title: string;
  icon: ReactNode;
  /** Without it the entry can't be chosen. */
  onClick?: () => void;
}

export interface ShowConversationOptions {
  /** The message to open the conversation at. */
  initLocateMessageSeq?: number;
}

export interface ConversationPageProps {
  channel: Channel;
  /** 0 for the usual place. */
  initLocateMessageSeq: number;
}

/** What the registry changes of the application object when it shows a conversation. */
export interface ConversationHost {
  openChannel?: Channel;
  notifyListener(): void;
}

/** The registry's categories with their types: a function to register and one to ask, for each. */
export class EndpointCommon {
  /** The view of an open conversation; set by start-up, since it lies above this registry. */
  conversationPage?: ComponentType<ConversationPageProps>;
  /** Hears of each conversation that is shown; set by the main page. */
  onConversation?: () => void;
  /** Goes on unless somebody keeps to what they are filling in; set by the main page. */
  leavePage = (go: () => void): void => go();
  /** Of the conversation that was opened last. */
  private pageKey = '';
  private readonly _onLogins = new Listeners<[]>('A step after the login failed');
  /** The page of the open chat, or of the last one. */
  private page?: ReactElement;
  private isOpenAlready = false;

  constructor(
    private readonly host: ConversationHost,
    private readonly rightStack: ContextRouteManager,
  ) {
    this.registerShowConversation();
  }

  addOnLogin(hook: () => void): void {
    this._onLogins.add(hook);
  }

  removeOnLogin(hook: () => void): void {
    this._onLogins.remove(hook);
  }

  /** For the login screens, after the new login has been saved. */
  callOnLogin(): void {
    this._onLogins.tell();
  }

  /** Opens the conversation in the right pane, at its first unread message unless told otherwise. */
  showConversation(channel: Channel, opts?: ShowConversationOptions): void {
    const stays = channel.isEqual(this.host.openChannel) && !opts?.initLocateMessageSeq;
    if (stays) this.show(channel, opts);
    else this.leavePage(() => this.show(channel, opts));
  }

  private show(channel: Channel, opts?: ShowConversationOptions): void {
    this.isOpenAlready = channel.isEqual(this.host.openChannel);
    this.host.openChannel = channel;
    EndpointManager.shared.invoke(EndpointID.showConversation, { channel, opts });
    this.onConversation?.();
    this.host.notifyListener();
  }

  /** The conversation has ended for the user: a pane that shows it becomes empty. */
  closeConversation(channel: Channel): void {
    if (!channel.isEqual(this.host.openChannel)) return;
    this.rightStack.popToRoot();
    this.host.openChannel = undefined;
    this.host.notifyListener();
  }

  registerShowConversation(): void {
    EndpointManager.shared.setMethod(
      EndpointID.showConversation,
      ({ channel, opts }: { channel: Channel; opts?: ShowConversationOptions }) => {
        const seq = opts?.initLocateMessageSeq || 0;
        if (seq > 0) this.openPage(channel, seq, true);
        // The same element: its reply, place and pages stay, whatever was unread when it was opened.
        else if (this.isOpenAlready && this.page) this.rightStack.replaceToRoot(this.page);
        else this.openPage(channel, lastReadSeq(channel));
      },
    );
  }

  registerContactsHeader(id: string, make: Contribution<'contactsHeader'>, sort?: number): void {
    contribute('contactsHeader', id, make, sort);
  }
  contactsHeaders(): ContactsHeaderItem[] {
    return contributions('contactsHeader', undefined);
  }

  registerMessageContextMenus(
    id: string,
    make: (message: MenuMessage, context: ConversationContext) => MessageContextMenus | null | undefined,
    sort?: number,
  ): void {
    contribute('messageContextMenus', id, ({ message, context }) => make(message, context), sort);
  }
  messageContextMenus(message: Message, context: ConversationContext): MessageContextMenus[] {
    return contributions('messageContextMenus', { message: withOwnership(message), context });
  }

  registerChatToolbar(
    id: `chattoolbar.${ChatTool}`,
    make: Contribution<'chatToolbars'>,
    sort?: number,
  ): void {
    contribute('chatToolbars', id, make, sort);
  }
  chatToolbars(context: ConversationContext): ReactNode[] {
    return contributedViews('chatToolbars', context);
  }
  chatToolbarEntries(context: ConversationContext): ChatToolbarEntry[] {
    return contributedEntries('chatToolbars', context);
  }

  registerChannelHeaderRightItem(
    id: string,
    make: Contribution<'channelHeaderRightItems'>,
    sort?: number,
  ): void {
    contribute('channelHeaderRightItems', id, make, sort);
  }
  channelHeaderRightItems(channel: Channel): ReactNode[] {
    return contributedViews('channelHeaderRightItems', { channel });
  }

  registerChannelHeaderBelowItem(
    id: string,
    make: Contribution<'channelHeaderBelowItems'>,
    sort?: number,
  ): void {
    contribute('channelHeaderBelowItems', id, make, sort);
  }
  channelHeaderBelowItems(channel: Channel): ReactNode[] {
    return contributedViews('channelHeaderBelowItems', { channel });
  }

  registerConversationListMetadata(
    id: string,
    make: Contribution<'conversationListMetadata'>,
    sort?: number,
  ): void {
    contribute('conversationListMetadata', id, make, sort);
  }
  conversationListMetadata(channel: Channel): ReactNode[] {
    return contributedViews('conversationListMetadata', { channel });
  }

  registerConversationListAvatarBadge(
    id: string,
    make: Contribution<'conversationListAvatarBadges'>,
    sort?: number,
  ): void {
    contribute('conversationListAvatarBadges', id, make, sort);
  }
  conversationListAvatarBadges(channel: Channel, listContext?: ConversationListContext): ReactNode[] {
    return contributedViews('conversationListAvatarBadges', { channel, listContext });
  }

  registerMessageSenderAccessory(
    id: string,
    make: Contribution<'messageSenderAccessories'>,
    sort?: number,
  ): void {
    contribute('messageSenderAccessories', id, make, sort);
  }
  messageSenderAccessories(sender: MessageSender): ReactNode[] {
    return contributedViews('messageSenderAccessories', sender);
  }

  registerConversationFloatingLayer(
    id: string,
    make: Contribution<'conversationFloatingLayers'>,
    sort?: number,
  ): void {
    contribute('conversationFloatingLayers', id, make, sort);
  }
  conversationFloatingLayers(context: ConversationContext): ReactNode[] {
    return contributedViews('conversationFloatingLayers', context);
  }

  registerMeInfoRow(id: string, make: Contribution<'meInfoRows'>, sort?: number): void {
    contribute('meInfoRows', id, make, sort);
  }
  meInfoRows(param: MeInfoRowParam): ReactNode[] {
    return contributedViews('meInfoRows', param);
  }

  registerChatPageLayer(id: string, make: Contribution<'chatPageLayers'>, sort?: number): void {
    contribute('chatPageLayers', id, make, sort);
  }
  chatPageLayers(): ReactNode[] {
    return contributedViews('chatPageLayers', undefined);
  }

  /** One slot, whatever the id: wraps a face into the member picker of a channel. */
  registerOrganizationalTool(
    _id: string,
    handler: (param: { channel: Channel; render: ReactNode }) => ReactNode,
  ): void {
    EndpointManager.shared.setMethod(EndpointCategory.organizational, handler);
  }
  organizationalTool(channel: Channel, render: ReactNode): ReactNode {
    return EndpointManager.shared.invoke(EndpointCategory.organizational, { channel, render });
  }

  /** One slot, whatever the id: opens the picker that creates a group or adds members. */
  registerOrganizationalLayer(_id: string, handler: (param: { channel: Channel }) => unknown): void {
    EndpointManager.shared.setMethod(EndpointCategory.organizationalLayer, handler);
  }
  organizationalLayer(channel: Channel): unknown {
    return EndpointManager.shared.invoke(EndpointCategory.organizationalLayer, { channel });
  }

  private openPage(channel: Channel, initLocateMessageSeq: number, isWanted = false): void {
    if (!this.conversationPage) return;
    const channelKey = channel.getChannelKey();
    // Another place in the same chat is another page.
    let key = initLocateMessageSeq > 0 ? `${channelKey}-${initLocateMessageSeq}` : channelKey;
    // So is a message that the user wants to see again, having scrolled away from it.
    if (isWanted && key === this.pageKey) key += '-again';
    this.pageKey = key;
    this.page = createElement(this.conversationPage, { key, channel, initLocateMessageSeq });
    this.rightStack.replaceToRoot(this.page);
  }
}

/** The last message before the unread ones, or 0 when there are none or no others. */
function lastReadSeq(channel: Channel): number {
  const conversation = im.conversationManager.findConversation(channel);
  if (!conversation?.lastMessage) return 0;
  const { unread, newestSeq } = conversation;
  return unread > 0 && newestSeq > unread ? newestSeq - unread : 0;
}

const ownership: PropertyDescriptor & ThisType<Message> = {
  configurable: true,
  get() {
    return this.fromUID === im.config.uid;
  },
};

/** The same record, since actions find its row by it, with the one member that only the menus read. */
function withOwnership(message: Message): MenuMessage {
  return Object.defineProperty(message, 'send', ownership) as MenuMessage;
}
