/*
 * Draws a fixed divider below the older messages; it reads nothing from its message and goes
 * without the `MessageBase` frame.
 */
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class HistorySplitCell extends MessageCell {
  override render() {
    return (
      <div className={NoticeClass.splitBox}>
        <div className={NoticeClass.splitLine1} />
        <div className={NoticeClass.splitContent}>以上为历史消息</div>
        <div className={NoticeClass.splitLine2} />
      </div>
    );
  }
}
