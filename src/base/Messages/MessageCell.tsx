import { Component } from 'react';
import type { MessageCellProps } from '../Service/MessageManager';

export type { MessageCellProps };

/** Base of the views that draw a message. */
export class MessageBaseCell<Props = object, State = object> extends Component<Props, State> {}

/**
 * Draws one row of the message list. The wrap is changed in place, so a cell reads it on every drawing and
 * keeps nothing of it; the list draws a row again when its message or a neighbour has changed.
 */
export class MessageCell<State = object> extends MessageBaseCell<MessageCellProps, State> {
  override render() {
    return <div>MessageCell</div>;
  }
}
