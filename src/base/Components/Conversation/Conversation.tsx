import {
  Component,
  createRef,
  type DragEvent,
  type KeyboardEvent as KeyboardEventOf,
  type MouseEvent,
  memo,
  type WheelEvent,
} from 'react';
import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { ConversationExtra, type Reminder } from '../../../im/Conversation';
import { MessageText } from '../../../im/contents/MessageText';
import type { Message } from '../../../im/Message';
import { type Mention, type MessageContent, Reply } from '../../../im/MessageContent';
import { ChannelTypeGroup, ChannelTypePerson } from '../../../im/wire';
import { ConversationClass, ElementID, PositionViewClass } from '../../Messages/styleNames';
import type { ConversationContext, MessageInputContext } from '../../Service/ConversationContext';
import type { UserInfoVariant } from '../../Service/GlobalModalHost';
import { Provider } from '../../Service/Provider';
import { forwardToChats } from '../../Service/sendToChats';
import { ZRApp } from '../../Service/ZRApp';
import { afterPaint } from '../../Utils/afterPaint';
import { failureMessage } from '../../Utils/Failure';
import { iconAssetCssUrl } from '../../Utils/iconAssetCssUrl';
import { isStepBack } from '../../Utils/isStepBack';
import { keepFocus } from '../../Utils/keepFocus';
import { ContextMenus, type ContextMenusContext, type ContextMenusData } from '../ContextMenus/ContextMenus';
import { Failed, Loading } from '../Look/States';
import { toast } from '../Look/toast';
import { MessageInput } from '../MessageInput/MessageInput';
import { ChatToolbar } from '../Toolbars/ChatToolbar';
import { filesOf } from '../Toolbars/takesFile';
import { ConversationPositionView } from './ConversationPositionView';
import { ConversationVM } from './ConversationVM';
import { seqToKeep } from './firstPage';
import { forwardContent } from './forwardContent';
import type { Beyond } from './ListScroll';
import { MessageList } from './MessageList';
import { MultiplePanel } from './MultiplePanel';
import { ReplyBar } from './ReplyBar';
import './conversation.css';

/** Near an end of the loaded rows the next page is asked for. */
const OLDER_PAGE_AT = 250;
const NEWER_PAGE_AT = 500;
/** Below the last row, the list may go on this far before it counts as left behind. */
const END_TOLERANCE = 20;
/** Read messages are reported once the list has stood still for so long. */
const REPORT_AFTER_MS = 500;
/** Taken back while the picker was open. */
const REVOKED = '消息已被撤回';
/** The text box waits for the messages, but not for a slow line. */
const REST_AT_LATEST_MS = 400;

interface ConversationProps {
  channel: Channel;
  /** The message to open the conversation at; 0 for the usual place. */
  initLocateMessageSeq?: number;
  /** Address of the picture behind the messages. */
  chatBg?: string;
  onContext?: (context: ConversationContext) => void;
  /** The messages have been painted, and the rest is being drawn. */
  onDrawn?: () => void;
}

interface ConversationState {
  /** What isn't messages is drawn after them, since it takes as long again. */
  isWhole: boolean;
}

/** An open conversation, and what everything inside it acts on. */
export class Conversation
  extends Component<ConversationProps, ConversationState>
  implements ConversationContext
{
  override state: ConversationState = { isWhole: false };
  private readonly vm = new ConversationVM(this.props.channel, this.props.initLocateMessageSeq ?? 0);
  private readonly list = createRef<MessageList>();
  private input?: MessageInputContext;
  /** The text as last restored or kept. While the box still holds it, another tab or device may know a newer one. */
  private restored?: string;
  private messageMenu?: ContextMenusContext;
  private avatarMenu?: ContextMenusContext;
  private messageMenus: ContextMenusData[] = [];
  /** The bubble that the message menu was opened on, and where it stood. */
  private menuOwner?: Element;
  private menuTop = 0;
  private sightTimer?: ReturnType<typeof setTimeout>;
  private restTimer?: ReturnType<typeof setTimeout>;
  private cancelRest = () => {};
  private takeFile?: (file: File, more: File[]) => void;
  private typedEarly = '';

  // Coming and going

  override componentDidMount() {
    this.vm.list = this.list.current ?? undefined;
    this.vm.onIdle = () => this.list.current && this.look(this.list.current.beyond());
    this.vm.onFirstMessagesLoaded = () => {
      this.vm.markSeen();
      this.uploadReadedIfNeed();
      this.cancelRest = afterPaint(this.drawRest);
    };
    this.vm.onSelectRevoked = () => this.messageMenu?.hide();
    this.props.onContext?.(this);
    window.addEventListener('keydown', this.holdKey, true);
    window.addEventListener('pagehide', this.dealloc);
    window.addEventListener('pageshow', this.onPageShow);
    // Nobody has seen what came into sight of a hidden page.
    document.addEventListener('visibilitychange', this.onSight);
    this.restTimer = setTimeout(this.drawRest, REST_AT_LATEST_MS);
  }

  override componentWillUnmount() {
    this.dealloc();
    // Pages that are still on their way find nobody to draw them.
    this.vm.list = undefined;
    window.removeEventListener('keydown', this.holdKey, true);
    window.removeEventListener('pagehide', this.dealloc);
    window.removeEventListener('pageshow', this.onPageShow);
    document.removeEventListener('visibilitychange', this.onSight);
    clearTimeout(this.restTimer);
    clearTimeout(this.sightTimer);
    this.cancelRest();
  }

  /** Also when the page is closed or loaded again: then nothing else of this view ends. */
  readonly dealloc = (pageHide?: Event) => {
    this.vm.read.leave(!!pageHide);
    this.markConversationExtra();
  };

  /** Keeps the draft and the place, here at once and on the service for the other devices. */
  markConversationExtra(): void {
    const { channel } = this.props;
    const before = im.conversationManager.getExtra(channel);
    const extra = new ConversationExtra();
    extra.channel = channel;
    extra.version = before?.version ?? 0;
    const text = this.input?.text();
    const isTouched = text !== this.restored;
    extra.draft = (isTouched ? text : before?.draft) ?? '';
    this.restored = text;
    const keptSeq = before?.keepMessageSeq ?? 0;
    extra.keepMessageSeq = this.vm.isOpen ? this.seqToKeep() : keptSeq;
    // All tabs may end together, and another one may be telling what was written there.
    if (!isTouched && extra.keepMessageSeq === keptSeq) return;
    const saving = ZRApp.dataSource.channelDataSource.conversationExtraUpdate(extra);
    im.conversationManager.setExtra(extra, saving);
  }

  private seqToKeep(): number {
    const list = this.list.current;
    // With newer pages still to come, the end isn't in sight.
    const { pullupHasMore } = this.vm;
    // Whoever leaves from the end needn't wait for the whole page to be laid out once more.
    if (!list || (list.isAtEnd() && !pullupHasMore)) return 0;
    return seqToKeep(list.inSight(), pullupHasMore ? Number.POSITIVE_INFINITY : this.vm.lastLoadedSeq());
  }

  private readonly onPageShow = (event: PageTransitionEvent) => {
    if (event.persisted) this.vm.read.enter();
  };

  private readonly drawRest = () => {
    clearTimeout(this.restTimer);
    this.cancelRest();
    this.setState({ isWhole: true });
    this.props.onDrawn?.();
  };

  /** Whoever opens a chat starts to write, though the text box comes a moment later. */
  private readonly holdKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey, target } = event;
    // A blank still presses what has the focus.
    const isText =
      [...key].length === 1 &&
      (key !== ' ' || this.typedEarly) &&
      !ctrlKey &&
      !metaKey &&
      !altKey &&
      !event.isComposing;
    if (!isText || (target as Element).matches('input, textarea, [contenteditable]')) return;
    this.typedEarly += key;
    event.preventDefault();
  };

  private readonly takeInput = (input: MessageInputContext) => {
    window.removeEventListener('keydown', this.holdKey, true);
    this.input = input;
    const draft = im.conversationManager.getExtra(this.props.channel)?.draft;
    if (draft) input.restore(draft);
    this.restored = input.text();
    if (this.typedEarly) input.insertText(this.typedEarly);
  };

  private readonly takeMessageMenu = (menu: ContextMenusContext) => {
    this.messageMenu = menu;
  };

  private readonly takeAvatarMenu = (menu: ContextMenusContext) => {
    this.avatarMenu = menu;
  };

  // Scrolling, and what is in sight

  private readonly handleScroll = (beyond: Beyond) => {
    if (beyond.below > 0 && this.hasMenuMoved()) this.messageMenu?.hide();
    this.look(beyond);
  };

  /** Not while the list only holds its place as a page arrives. */
  private hasMenuMoved(): boolean {
    if (!this.menuOwner || !this.messageMenu?.isShow()) return false;
    return Math.abs(this.menuOwner.getBoundingClientRect().top - this.menuTop) > 1;
  }

  private look({ above, below, lastRowHeight, blank }: Beyond): void {
    const { vm } = this;
    if (!vm.loading) {
      if (above <= OLDER_PAGE_AT && !vm.pulldownFinished) vm.pulldownMessages();
      else if (below <= NEWER_PAGE_AT && vm.pullupHasMore) vm.pullupMessages();
    }
    vm.isNearEnd = below <= Math.max(END_TOLERANCE, blank) && !vm.pullupHasMore;
    const showScrollToBottomBtn = vm.pullupHasMore || below > lastRowHeight + END_TOLERANCE;
    if (showScrollToBottomBtn !== vm.showScrollToBottomBtn) vm.change({ showScrollToBottomBtn });
  }

  private readonly onSight = () => {
    this.vm.markSeen();
    clearTimeout(this.sightTimer);
    this.sightTimer = setTimeout(() => this.uploadReadedIfNeed(), REPORT_AFTER_MS);
  };

  /** Reports as read what asks for it, from the first row in sight to the last one that is loaded. */
  uploadReadedIfNeed(): void {
    if (document.hidden) return;
    const rows = this.list.current?.fromSight() ?? [];
    const unread = rows.filter(
      ({ remoteExtra, send, setting }) => !remoteExtra.readed && !send && setting.receiptEnabled,
    );
    im.receiptManager.addReceiptMessages(
      this.props.channel,
      unread.map(({ message }) => message),
    );
  }

  // What cells, menus, toolbars and layers do here

  channel(): Channel {
    return this.props.channel;
  }

  /** For toolbars, which are drawn with the text box. */
  messageInputContext(): MessageInputContext {
    return this.input!;
  }

  async sendMessage(content: MessageContent, channel = this.props.channel): Promise<Message> {
    const message = this.vm.sendMessage(content, channel);
    await message.acknowledged;
    return message;
  }

  startSending(content: MessageContent): Message {
    return this.vm.sendMessage(content, this.props.channel);
  }

  async resendMessage(message: Message): Promise<Message> {
    this.vm.resendMessage(message);
    await message.acknowledged;
    return message;
  }

  fowardMessageUI(message: Message): void {
    ZRApp.shared.baseContext?.showConversationSelect((channels) => {
      if (message.remoteExtra.revoke) return toast.error(REVOKED);
      forwardToChats(() => [forwardContent(message.shownContent)], channels);
    });
  }

  revokeMessage(message: Message): Promise<unknown> {
    return this.vm.revokeMessage(message);
  }

  reply(message: Message): void {
    const { fromUID } = message;
    if (fromUID !== ZRApp.loginInfo.uid) this.input?.addMention(fromUID, titleOf(fromUID));
    this.vm.change({ currentReplyMessage: message });
    this.write();
  }

  insertText(text: string): void {
    this.input?.insertText(text);
  }

  setDragFileCallback(callback: (file: File, more: File[]) => void): void {
    this.takeFile = callback;
  }

  editOn(): boolean {
    return this.vm.editOn;
  }

  setEditOn(editOn: boolean): void {
    this.vm.setEditOn(editOn);
  }

  checkeMessage(message: Message, checked: boolean): void {
    this.vm.checkedMessage(message, checked);
  }

  onTapAvatar(uid: string, event: MouseEvent): void {
    this.vm.selectUID = uid;
    this.avatarMenu?.show(event);
  }

  showContextMenus(message: Message, event: MouseEvent): void {
    this.messageMenus = ZRApp.endpoints.messageContextMenus(message, this);
    // The keyboard, whose event is the page's own, goes from row to row and doesn't reach the sender's picture.
    if (!event.isTrusted) {
      this.vm.selectUID = message.fromUID;
      this.messageMenus.push(...this.avatarMenus);
    }
    this.menuOwner = event.currentTarget;
    this.menuTop = this.menuOwner.getBoundingClientRect().top;
    this.vm.change({ selectMessage: message });
    this.messageMenu?.show(event);
  }

  locateMessage(messageSeq: number): void {
    this.vm
      .locateMessage(messageSeq)
      .catch((failure) => toast.error(failureMessage(failure, '消息定位失败，请重试')));
  }

  showUser(uid: string, variant?: UserInfoVariant): void {
    const { channel } = this.props;
    const group = channel.channelType === ChannelTypeGroup ? channel : undefined;
    const vercode = group && im.channelManager.getSubscribe(group, uid)?.orgData.vercode;
    ZRApp.shared.baseContext?.showUserInfo(uid, group, vercode || undefined, variant && { variant });
  }

  // The composer and the chosen messages

  private readonly toolbar = <ChatToolbar context={this} />;

  private readonly send = (text: string, mention: Mention) => {
    const content = new MessageText(text);
    if (mention.all || mention.uids.length > 0) content.mention = mention;
    const replied = this.vm.currentReplyMessage;
    if (replied) {
      const reply = quoteOf(replied);
      content.reply = reply;
      // Once the message has its place, a click on the quote leads there.
      const settle = () => {
        Object.assign(reply, { messageID: replied.messageID, messageSeq: replied.messageSeq });
        this.list.current?.redrawAll();
      };
      if (!replied.messageSeq) replied.acknowledged?.then(settle, () => {});
      this.vm.change({ currentReplyMessage: undefined });
    }
    const { channel } = this.props;
    this.vm.sendMessage(content, channel);
    // Sent, the box is empty by the user's own doing.
    this.restored = undefined;
    // Or the list would go on showing what has been sent as half written.
    if (im.conversationManager.getExtra(channel)?.draft) this.markConversationExtra();
    else this.restored = this.input?.text();
  };

  /** Or the list would go on showing what was deleted here. */
  private readonly dropDraft = () => {
    if (im.conversationManager.getExtra(this.props.channel)?.draft) this.markConversationExtra();
  };

  private readonly endReply = () => this.vm.change({ currentReplyMessage: undefined });

  private readonly endSelection = () => this.vm.setEditOn(false);

  private readonly stepBack = (event: KeyboardEventOf) => {
    if (!isStepBack(event)) return;
    if (this.vm.currentReplyMessage) this.endReply();
    else if (this.vm.editOn) this.endSelection();
    else if ((event.target as Element).closest(`#${ElementID.messages}`)) this.write();
    else return;
    event.stopPropagation();
  };

  private readonly write = () => this.input?.focus();

  /** Whatever is pressed among the messages, one goes on writing. */
  private readonly onPress = (event: MouseEvent) => {
    const isRight = event.button === 2;
    if (isRight || (event.target as Element).closest('button, .senderAvatar')) keepFocus(event);
  };

  /** Where a text could have been marked, the press did take the focus. */
  private readonly onRelease = ({ target, currentTarget, detail }: MouseEvent) => {
    const isOwn = currentTarget.contains(target as Node) && !(target as Element).closest('video');
    // Buttons are also pressed with keys, and dialogs of the rows are below them in the tree of views.
    if (detail > 0 && isOwn && !this.vm.editOn && getSelection()?.isCollapsed) this.write();
  };

  private readonly forward = () => {
    this.pickForChosen((channels) => {
      const chosen = this.vm.getCheckedMessages();
      forwardToChats(() => chosen.map(({ message }) => forwardContent(message.shownContent)), channels);
    });
  };

  private readonly forwardMerged = () => {
    this.pickForChosen((channels) => this.vm.sendMergeforward(channels));
  };

  private pickForChosen(send: (channels: Channel[]) => void): void {
    const { length } = this.vm.getCheckedMessages();
    ZRApp.shared.baseContext?.showConversationSelect((channels) => {
      const left = this.vm.getCheckedMessages().length;
      if (left < length) toast.error(REVOKED);
      else if (left === 0) {
        toast.error('请先选择消息！');
        return;
      }
      send(channels);
      this.endSelection();
    });
  }

  private readonly deleteChosen = () => {
    this.vm.deleteMessages(this.vm.getCheckedMessages().map(({ message }) => message));
    this.endSelection();
  };

  private readonly avatarMenus: ContextMenusData[] = [
    {
      title: '@TA',
      onClick: () => this.input?.addMention(this.vm.selectUID, titleOf(this.vm.selectUID)),
    },
    { title: '查看用户信息', onClick: () => this.showUser(this.vm.selectUID, 'conversation-member') },
  ];

  /** Over the round buttons, which stand beside the list and not in it. */
  private readonly onWheel = ({ target, deltaY }: WheelEvent) => {
    const list = document.getElementById(ElementID.messages);
    if (list && !list.contains(target as Node) && isOver(target as Element)) list.scrollBy({ top: deltaY });
  };

  // A file dragged over the messages

  private readonly onDragEnter = (event: DragEvent) => {
    if (event.dataTransfer.types.includes('Files')) this.vm.change({ isFileOver: true });
  };

  private readonly onDragOver = (event: DragEvent) => event.preventDefault();

  /** Heard from the rows too: a quick pointer is gone before the layer is there. */
  private readonly onDragLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    if (!currentTarget.contains(relatedTarget as Node | null)) this.vm.change({ isFileOver: false });
  };

  /** The text box takes files as well. Dragged texts are its own affair. */
  private readonly onFooterDrag = (event: DragEvent) => {
    if (!event.dataTransfer.types.includes('Files')) return;
    if (event.type === 'drop') this.onDrop(event);
    else event.preventDefault();
  };

  private readonly onDrop = (event: DragEvent) => {
    event.preventDefault();
    this.vm.change({ isFileOver: false });
    const [file, ...more] = filesOf(event.dataTransfer);
    if (file) this.takeFile?.(file, more);
  };

  override render() {
    return <Provider create={() => this.vm} render={() => this.draw()} />;
  }

  private draw() {
    const { vm } = this;
    const { channel, chatBg } = this.props;
    const { isWhole } = this.state;
    let className: string = ConversationClass.root;
    if (vm.isFileOver) className += ` ${ConversationClass.dragOver}`;
    if (vm.currentReplyMessage) className += ` ${ConversationClass.hasReply}`;
    if (chatBg) className += ' has-picture';
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: hears the key that goes a step back
      <div
        className={className}
        onKeyDown={this.stepBack}
        style={chatBg ? { backgroundImage: iconAssetCssUrl(chatBg) } : undefined}
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: takes files that are dropped */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: only the pointer takes the focus away */}
        <div
          className={ConversationClass.content}
          onMouseDown={this.onPress}
          onClick={this.onRelease}
          onDragEnter={this.onDragEnter}
          onDragOver={this.onDragOver}
          onDragLeave={this.onDragLeave}
          onWheel={this.onWheel}
        >
          <MessageList
            ref={this.list}
            context={this}
            messages={vm.messages}
            selecting={vm.editOn}
            announces={vm.announces}
            onScroll={this.handleScroll}
            onSight={this.onSight}
          />
          {!vm.isOpen && (
            <div className="zr-conversation-state">
              {vm.failure ? (
                <Failed message={`消息加载失败：${vm.failure}`} onRetry={() => vm.openFirstPage()} />
              ) : (
                <Loading />
              )}
            </div>
          )}
          <ConversationPositionView
            channel={channel}
            showScrollToBottom={vm.showScrollToBottomBtn}
            unreadCount={vm.read.unreadCount}
            reminders={vm.read.openReminders}
            onScrollToBottom={() => vm.onDownArrow()}
            onReminder={(reminder: Reminder) => vm.locateReminder(reminder)}
          />
          {vm.isFileOver && (
            // biome-ignore lint/a11y/noStaticElementInteractions: takes files that are dropped
            <div className="zr-conversation-drop" onDrop={this.onDrop}>
              <span>{`发送给 \u00a0 ${im.channelManager.getChannelInfo(channel)?.title ?? ''}`}</span>
            </div>
          )}
        </div>
        <div className={ConversationClass.topView}>
          {vm.currentReplyMessage && <ReplyBar message={vm.currentReplyMessage} onClose={this.endReply} />}
        </div>
        {isWhole && (
          <MultiplePanel
            open={vm.editOn}
            onClose={this.endSelection}
            onForward={this.forward}
            onMergeForward={this.forwardMerged}
            onDelete={this.deleteChosen}
            onClosed={this.write}
          />
        )}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: takes files that are dropped */}
        <div
          className={ConversationClass.footer}
          inert={vm.editOn}
          onDragOver={this.onFooterDrag}
          onDrop={this.onFooterDrag}
        >
          {isWhole && (
            <MessageInput
              members={vm.members.others}
              toolbar={this.toolbar}
              onContext={this.takeInput}
              onEmptied={this.dropDraft}
              onSend={this.send}
            />
          )}
        </div>
        {isWhole && (
          <>
            <FloatingLayers context={this} />
            <ContextMenus menus={this.messageMenus} onContext={this.takeMessageMenu} />
            <ContextMenus menus={this.avatarMenus} onContext={this.takeAvatarMenu} />
          </>
        )}
      </div>
    );
  }
}

/** Of other features; they draw themselves again. */
const FloatingLayers = memo(function FloatingLayers({ context }: { context: ConversationContext }) {
  return (
    <div className={ConversationClass.floatingLayers}>
      {ZRApp.endpoints.conversationFloatingLayers(context)}
    </div>
  );
});

const isOver = (element: Element) => !!element.closest(`.${PositionViewClass.root}`);

function titleOf(uid: string): string {
  return im.channelManager.getChannelInfo(new Channel(uid, ChannelTypePerson))?.title ?? '';
}

function quoteOf({ messageID, messageSeq, clientMsgNo, fromUID, shownContent: content }: Message): Reply {
  return Object.assign(new Reply(), {
    messageID,
    messageSeq,
    clientMsgNo,
    fromUID,
    fromName: titleOf(fromUID),
    content,
  });
}
