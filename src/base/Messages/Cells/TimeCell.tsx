import { dateRowText } from '../clockTexts';
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class TimeCell extends MessageCell {
  override render() {
    return (
      <div className={NoticeClass.timeBox}>
        <div className={NoticeClass.time}>{dateRowText(this.props.message.timestamp || 0)}</div>
      </div>
    );
  }
}
