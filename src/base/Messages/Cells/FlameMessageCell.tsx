/*
 * Shows one fixed text in the usual message frame, in place of anything that the message holds.
 */
import { BURNING_TEXT } from '../../../im/contents/MessageText';
import type { MessageWrap } from '../../Service/Model';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class FlameMessageCell extends MessageCell {
  /**
   * Static, so the text can be had without a cell; the message isn't read.
   */
  static tip(_message: MessageWrap): string {
    return BURNING_TEXT;
  }

  override render() {
    const { message, context } = this.props;
    return (
      <MessageBase message={message} context={context}>
        <div className={NoticeClass.text}>{FlameMessageCell.tip(message)}</div>
      </MessageBase>
    );
  }
}
