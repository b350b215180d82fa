import { type AnimationEvent, createRef, PureComponent } from 'react';
import { FlameMessageCell } from '../../Messages/Cells/FlameMessageCell';
import { RevokeCell } from '../../Messages/Cells/RevokeCell';
import { RowClass, rowElementID } from '../../Messages/styleNames';
import { MessageContentTypeConst } from '../../Service/Const';
import type { ConversationContext } from '../../Service/ConversationContext';
import type { MessageCellKind } from '../../Service/MessageManager';
import type { MessageWrap } from '../../Service/Model';
import { ZRApp } from '../../Service/ZRApp';

/** The list, as its rows see it. */
export interface RowHost {
  readonly conversation: ConversationContext;
  rowMounted(row: MessageRow): void;
  rowUnmounted(row: MessageRow): void;
}

interface MessageRowProps {
  host: RowHost;
  message: MessageWrap;
  /** The neighbours, whose change draws this row again. */
  previous?: MessageWrap;
  next?: MessageWrap;
  selecting: boolean;
}

/** One row of the message list. Draws again when its message or a neighbour is another one, or when told to. */
export class MessageRow extends PureComponent<MessageRowProps, { isBroken: boolean }> {
  override state = { isBroken: false };
  readonly element = createRef<HTMLDivElement>();

  /** A message that can't be drawn must not take the whole chat with it. */
  static getDerivedStateFromError() {
    return { isBroken: true };
  }

  override componentDidMount() {
    this.props.host.rowMounted(this);
  }

  override componentWillUnmount() {
    this.props.host.rowUnmounted(this);
  }

  get id(): string {
    return elementIDOf(this.props.message);
  }

  override render() {
    const { host, message, next } = this.props;
    const Cell = this.state.isBroken ? undefined : cellOf(message);
    let className: string = RowClass.item;
    if (!next) className += ` ${RowClass.last}`;
    if (message.locateRemind) className += ` ${RowClass.reminder}`;
    return (
      <div
        ref={this.element}
        id={this.id}
        className={className}
        onAnimationEnd={message.locateRemind ? this.endReminder : undefined}
      >
        {Cell && <Cell message={message} context={host.conversation} />}
      </div>
    );
  }

  private readonly endReminder = (event: AnimationEvent) => {
    if (event.target !== event.currentTarget) return;
    this.props.message.locateRemind = false;
    this.forceUpdate();
  };
}

/** A date that has come to stand above another message is another row: the list holds its place by rows. */
export function keyOf(row: MessageWrap): string {
  const isDate = row.contentType === MessageContentTypeConst.time;
  return isDate ? `${elementIDOf(row)}-${row.nextMessage?.clientMsgNo}` : elementIDOf(row);
}

export function elementIDOf({ clientMsgNo, contentType }: MessageWrap): string {
  return rowElementID(clientMsgNo, contentType === MessageContentTypeConst.time);
}

function cellOf(message: MessageWrap): MessageCellKind | undefined {
  if (message.revoke) return RevokeCell;
  if (message.flame) return FlameMessageCell;
  return ZRApp.messageManager.getCell(message.contentType);
}
