/*
 * Draws a system message as one notice line, with the content's displayText taken as it is.
 */
import type { SystemContent } from '../../../im/contents/SystemContent';
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class SystemCell extends MessageCell {
  override render() {
    const { displayText } = this.props.message.content as SystemContent;
    return <div className={NoticeClass.line}>{displayText}</div>;
  }
}
