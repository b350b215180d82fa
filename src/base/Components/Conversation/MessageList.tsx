import { createRef, type KeyboardEvent, type MouseEvent, PureComponent } from 'react';
import { ConversationClass, ElementID, RowClass } from '../../Messages/styleNames';
import type { ConversationContext } from '../../Service/ConversationContext';
import { ViewportWatch } from '../../Service/MessageAppearanceViewport';
import type { MessageWrap } from '../../Service/Model';
import { askForMenu } from '../ContextMenus/askForMenu';
import type { MessageListHandle } from './ConversationVM';
import { type Beyond, ListScroll, type Places } from './ListScroll';
import { elementIDOf, keyOf, MessageRow, type RowHost } from './MessageRow';
import { Sight } from './Sight';
import './messageList.css';

/** Height of a short text within a run, in px. */
const SMALL_ROW = 48;

interface MessageListProps {
  context: ConversationContext;
  messages: MessageWrap[];
  selecting: boolean;
  /** What comes is read out to those who can't see it. */
  announces: boolean;
  onScroll(beyond: Beyond): void;
  /** Other rows are in sight than before. */
  onSight(): void;
}

/** The scrolling rows. All that are loaded stay in the document, since features find and measure them there. */
export class MessageList extends PureComponent<MessageListProps> implements MessageListHandle, RowHost {
  readonly conversation = this.props.context;
  private readonly list = createRef<HTMLDivElement>();
  private readonly rows = createRef<HTMLDivElement>();
  private readonly views = new Map<string, MessageRow>();
  private scroll!: ListScroll;
  private readonly sight = new Sight(() => this.props.onSight());
  /** Where the Tab key comes in: always the newest row. */
  private entry?: HTMLElement;

  override componentDidMount() {
    this.scroll = new ListScroll(this.list.current!, this.rows.current!, this.sight.look);
    this.sight.start(this.list.current!, this.scroll);
    this.moveEntry();
  }

  override getSnapshotBeforeUpdate(): Places {
    return this.scroll.places();
  }

  override componentDidUpdate(_props: MessageListProps, _state: object, places: Places) {
    this.scroll.hold(places);
    this.scroll.watchSizes();
    this.moveEntry();
  }

  override componentWillUnmount() {
    this.scroll.dispose();
    this.sight.dispose();
  }

  scrollToRow(row: MessageWrap): void {
    const element = document.getElementById(elementIDOf(row));
    if (element) this.scroll.toRow(element);
  }

  scrollToEnd(animated: boolean): void {
    this.scroll.toEnd(animated);
  }

  keepEnd(): void {
    this.scroll.keepEnd();
  }

  redraw(row: MessageWrap): void {
    this.views.get(elementIDOf(row))?.forceUpdate();
  }

  redrawAll(): void {
    for (const view of this.views.values()) view.forceUpdate();
  }

  rowMounted(row: MessageRow): void {
    this.views.set(row.id, row);
    this.sight.add(row.element.current!);
  }

  rowUnmounted(row: MessageRow): void {
    this.views.delete(row.id);
    this.sight.remove(row.element.current!);
  }

  inSight(): MessageWrap[] {
    const { first, end } = this.scroll.inSight();
    return this.props.messages.slice(first, end);
  }

  capacity(): number {
    return Math.ceil(this.list.current!.clientHeight / SMALL_ROW);
  }

  /** Those and all below them. */
  fromSight(): MessageWrap[] {
    return this.props.messages.slice(this.scroll.inSight().first);
  }

  beyond(): Beyond {
    return this.scroll.scrolled();
  }

  isAtEnd(): boolean {
    return this.scroll.isAtEnd;
  }

  private readonly scrolled = () => {
    this.props.onScroll(this.beyond());
    this.sight.look();
  };

  // By keyboard

  private moveEntry(): void {
    const newest = this.rows.current!.lastElementChild as HTMLElement | null;
    if (!newest || newest === this.entry) return;
    if (this.entry) this.entry.tabIndex = -1;
    newest.tabIndex = 0;
    this.entry = newest;
  }

  /** Arrows lead from message to message, Enter opens the menu of one or chooses it. */
  private readonly pressed = (event: KeyboardEvent) => {
    const { key, currentTarget } = event;
    const target = event.target as Element;
    // With these, keys extend what is selected or break the line that is being written.
    if (event.shiftKey || event.ctrlKey || event.altKey || event.metaKey) return;
    const row = target.closest(`.${RowClass.item}`);
    // Films have keys of their own, and dialogs of the cells are here only in the tree of views.
    if (!row || !currentTarget.contains(row) || target.matches('video, input, textarea')) return;
    if (key === 'Enter' && target === row) {
      if (this.props.selecting) row.querySelector<HTMLElement>('[role="checkbox"]')?.click();
      else openMenu(row);
    } else if (key === 'ArrowUp') focusRow(row.previousElementSibling);
    else if (key === 'ArrowDown') focusRow(row.nextElementSibling);
    else return;
    event.preventDefault();
  };

  /** The menu key, which asks for the menu of what has the focus. */
  private readonly asked = (event: MouseEvent) => {
    const row = event.target as Element;
    if (row !== document.activeElement || !row.matches(`.${RowClass.item}`)) return;
    event.preventDefault();
    openMenu(row);
  };

  override render() {
    const { messages, selecting, announces } = this.props;
    return (
      <div
        ref={this.list}
        id={ElementID.messages}
        className={ConversationClass.messages}
        role="log"
        aria-label="聊天记录"
        aria-live={announces ? 'polite' : 'off'}
        onScroll={this.scrolled}
        onKeyDown={this.pressed}
        onContextMenu={this.asked}
      >
        <div ref={this.rows} className={ConversationClass.rows}>
          <ViewportWatch value={this.sight.watch}>
            {messages.map((message) => (
              <MessageRow
                key={keyOf(message)}
                host={this}
                message={message}
                previous={message.preMessage}
                next={message.nextMessage}
                selecting={selecting}
              />
            ))}
          </ViewportWatch>
        </div>
      </div>
    );
  }
}

function focusRow(row: Element | null): void {
  if (!(row instanceof HTMLElement)) return;
  if (!row.hasAttribute('tabindex')) row.tabIndex = -1;
  row.focus();
}

/** As a right click on its bubble would. */
function openMenu(row: Element): void {
  const bubble = row.querySelector('.zr-message-base-bubble');
  if (bubble) askForMenu(bubble);
}
