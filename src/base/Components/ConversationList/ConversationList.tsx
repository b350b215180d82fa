import {
  Component,
  createRef,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from 'react';
import type { Channel } from '../../../im/Channel';
import { ElementID } from '../../Messages/styleNames';
import type { ConversationWrap } from '../../Service/Model';
import { leavePage } from '../../Service/unsent';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage, logFailure } from '../../Utils/Failure';
import { ContextMenus, type ContextMenusContext } from '../ContextMenus/ContextMenus';
import {
  ClearMentionReminderConfirm,
  createMentionClearTarget,
  type MentionClearTarget,
} from '../Conversation/MentionReminderActions';
import { dialog } from '../Look/dialog';
import { toast } from '../Look/toast';
import { ConversationRow, RowPlace } from './ConversationRow';
import { conversationMenus } from './conversationMenus';
import { arrangeRows } from './rowOrder';
import './conversationList.css';

const nothing: ReadonlySet<string> = new Set();
/** From one row to the next, where they are lowest. */
const ROW = 65;

export interface ConversationListProps {
  /** In display order. */
  conversations: ConversationWrap[];
  /** The open conversation. */
  select?: Channel;
  onClick: (conversation: ConversationWrap) => void;
  filter: string;
  hallFavoriteGroupNos?: ReadonlySet<string>;
  hallFavoritesLoading?: boolean;
  hallFavoritesError?: string;
  /** Resolves with whether the group is a favourite now. */
  onToggleHallFavorite?: (groupNo: string) => Promise<boolean>;
  onReloadHallFavorites?: () => void;
  onClearMessages?: (channel: Channel) => Promise<void>;
}

interface ConversationListState {
  /** The row whose context menu is open, or was last. */
  selectConversationWrap?: ConversationWrap;
  /** The group that is being added to the favourites or removed. */
  pendingHallFavoriteGroupNo?: string;
  /** What the open question about clearing mentions is about. */
  mentionClearTarget?: MentionClearTarget;
}

export class ConversationList extends Component<ConversationListProps, ConversationListState> {
  override state: ConversationListState = {};
  private menu?: ContextMenusContext;
  private menuOpenedAt?: number;
  private readonly list = createRef<HTMLDivElement>();
  /** Rows near the visible part. The others only keep their place: most are never looked at. */
  private near = new Set<string>();
  /** React gets the rows in the order in which they came, which never changes; `arrangeRows` does the rest. */
  private readonly slots = new Map<string, number>();
  private isScrolled = false;
  private frame = 0;

  override componentDidMount() {
    window.addEventListener('resize', this.look);
  }

  override componentDidUpdate({ filter }: ConversationListProps) {
    arrangeRows(this.list.current!, this.props.conversations.map(keyOf));
    if (filter !== this.props.filter) this.list.current?.scrollTo({ top: 0, behavior: 'instant' });
    // By a new order other rows have come near. Those at the top are always there. With the next frame, which lays out
    // the page anyway: messages may come in a rush, and each would do so.
    cancelAnimationFrame(this.frame);
    if (this.isScrolled) this.frame = requestAnimationFrame(this.look);
  }

  override componentWillUnmount() {
    window.removeEventListener('resize', this.look);
    cancelAnimationFrame(this.frame);
  }

  /** Draws what has come near: up to one height of the list before and after it. */
  private readonly look = () => {
    const list = this.list.current;
    if (!list) return;
    const { scrollTop, clientHeight } = list;
    const first = rowAt(list, scrollTop - clientHeight);
    const last = rowAt(list, scrollTop + 2 * clientHeight);
    const { size } = this.near;
    // By the rows themselves: the conversations may have a new order that isn't drawn yet.
    for (const row of rows(list).slice(first, last + 1)) this.near.add(row.dataset.key!);
    if (this.near.size > size) this.forceUpdate();
  };

  /** Lets go of the rows that were passed, but not of one that has the focus. */
  private readonly stopped = () => {
    const focused = document.activeElement as HTMLElement;
    this.near = new Set(focused.parentElement === this.list.current ? [focused.dataset.key!] : []);
    this.look();
  };

  private readonly scrolled = () => {
    // The end of a movement is often told after the menu has opened.
    const scrollTop = this.list.current?.scrollTop ?? 0;
    this.isScrolled = scrollTop > 0;
    if (scrollTop !== this.menuOpenedAt) this.menu?.hide();
    this.look();
  };

  private readonly open = (conversation: ConversationWrap) => this.props.onClick(conversation);

  private readonly showMenu = (conversation: ConversationWrap, event: MouseEvent) => {
    this.setState({ selectConversationWrap: conversation });
    this.menuOpenedAt = this.list.current?.scrollTop;
    this.menu?.show(event);
  };

  /** The list is one stop of the Tab key, which leads to the open conversation; arrows go from row to row. */
  private readonly focused = (event: FocusEvent<HTMLDivElement>) => {
    const list = event.currentTarget;
    if (event.target === list) {
      (list.querySelector<HTMLElement>('[aria-selected="true"]') ?? rows(list)[0])?.focus();
    }
    list.tabIndex = -1;
  };

  private readonly left = (event: FocusEvent<HTMLDivElement>) => {
    if (!event.currentTarget.contains(event.relatedTarget)) event.currentTarget.tabIndex = 0;
  };

  private readonly pressed = (event: KeyboardEvent<HTMLDivElement>) => {
    const row = event.target as HTMLElement;
    const all = rows(event.currentTarget);
    const index = all.indexOf(row);
    if (index < 0) return;
    const next = { ArrowDown: index + 1, ArrowUp: index - 1 }[event.key];
    if (next !== undefined) all[next]?.focus();
    else if (event.key === 'Enter' || event.key === ' ') row.click();
    else return;
    event.preventDefault();
  };

  private async toggleHallFavorite(groupNo: string): Promise<void> {
    const { onToggleHallFavorite } = this.props;
    if (!onToggleHallFavorite || this.state.pendingHallFavoriteGroupNo) return;
    this.setState({ pendingHallFavoriteGroupNo: groupNo });
    try {
      toast.success((await onToggleHallFavorite(groupNo)) ? '已添加到排档收藏' : '已移出排档收藏');
    } catch (failure) {
      toast.error(failureMessage(failure, '排档收藏操作失败'));
    }
    this.setState({ pendingHallFavoriteGroupNo: undefined });
  }

  private menus(conversation: ConversationWrap) {
    const { channel, channelInfo } = conversation;
    const { props } = this;
    // By its name: the menu may have been opened on a neighbouring row.
    const name = channelInfo?.orgData.displayName;
    const content = `是否清空${name ? `“${name}”` : '此会话'}的所有消息？`;
    const askToClear = (title: string, onOk: () => unknown) =>
      dialog.confirm({ title, content, danger: true, onOk });
    const clear = () => props.onClearMessages?.(channel);
    const close = async () => {
      await ZRApp.conversationProvider.deleteConversation(channel);
      ZRApp.endpoints.closeConversation(channel);
    };
    // With the open chat goes what is written beside it.
    const leave = (go: () => unknown) => (channel.isEqual(ZRApp.shared.openChannel) ? leavePage(go) : go());
    return conversationMenus(
      conversation,
      {
        groupNos: props.hallFavoriteGroupNos ?? nothing,
        loading: !!props.hallFavoritesLoading,
        error: props.hallFavoritesError ?? '',
        changing: !!this.state.pendingHallFavoriteGroupNo,
      },
      {
        clearMentions: () => this.setState({ mentionClearTarget: createMentionClearTarget(channel) }),
        close: () => leave(() => close().catch((failure) => logFailure('关闭会话失败', failure))),
        clearMessages: () => askToClear('清空聊天记录', clear),
        // In this order: a closed chat can't be cleared again when that fails.
        clearAndClose: () =>
          leave(() =>
            askToClear('关闭窗口并清空聊天记录', async () => {
              await clear();
              await close();
            }),
          ),
        reloadHallFavorites: props.onReloadHallFavorites,
        toggleHallFavorite: props.onToggleHallFavorite && (() => this.toggleHallFavorite(channel.channelID)),
      },
    );
  }

  /** Each in its slot, those of other tabs left empty. */
  private slottedRows(): ReactNode[] {
    const { conversations, select, filter } = this.props;
    // The top is there from the start, and so is a row in the moment in which it gets there.
    const atTop = Math.ceil((2 * window.innerHeight) / ROW);
    const slotted: ReactNode[] = [];
    for (const [index, conversation] of conversations.entries()) {
      const key = keyOf(conversation);
      const selected = conversation.channel.isEqual(select);
      if (!this.slots.has(key)) this.slots.set(key, this.slots.size);
      slotted[this.slots.get(key)!] =
        selected || index < atTop || this.near.has(key) ? (
          <ConversationRow
            key={key}
            conversation={conversation}
            selected={selected}
            filter={filter}
            onOpen={this.open}
            onMenu={this.showMenu}
          />
        ) : (
          <RowPlace key={key} channelKey={key} />
        );
    }
    return slotted;
  }

  override render() {
    const { selectConversationWrap, mentionClearTarget: target } = this.state;
    return (
      <>
        <div
          ref={this.list}
          id={ElementID.conversationList}
          className="zr-conversationlist"
          role="listbox"
          aria-label="会话"
          tabIndex={0}
          onScroll={this.scrolled}
          onScrollEnd={this.stopped}
          onFocus={this.focused}
          onBlur={this.left}
          onKeyDown={this.pressed}
        >
          {this.slottedRows()}
        </div>
        <ContextMenus
          menus={selectConversationWrap ? this.menus(selectConversationWrap) : []}
          onContext={(menu) => {
            this.menu = menu;
          }}
        />
        {target && (
          <ClearMentionReminderConfirm
            key={`${target.uid}:${target.channel.getChannelKey()}:${target.upToMessageSeq}`}
            target={target}
            onClose={() => this.setState({ mentionClearTarget: undefined })}
          />
        )}
      </>
    );
  }
}

function keyOf({ channel }: ConversationWrap): string {
  return channel.getChannelKey();
}

function rows(list: HTMLElement): HTMLElement[] {
  return [...list.children] as HTMLElement[];
}

/** Index of the row at that height of the list, or the last one above it. */
function rowAt(list: HTMLElement, y: number): number {
  const { children } = list;
  let [low, high] = [0, children.length - 1];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if ((children[middle] as HTMLElement).offsetTop > y) high = middle - 1;
    else low = middle;
  }
  return low;
}
