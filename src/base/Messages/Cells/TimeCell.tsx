import { everyMinute } from '../../Utils/everyMinute';
import { dateRowText } from '../clockTexts';
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class TimeCell extends MessageCell {
  private stop = () => {};

  /** A chat may stay open over midnight, after which a time alone would be taken for one of the new day. */
  override componentDidMount() {
    this.stop = everyMinute(() => this.forceUpdate());
  }

  override componentWillUnmount() {
    this.stop();
  }

  override render() {
    return (
      <div className={NoticeClass.timeBox}>
        <div className={NoticeClass.time}>{dateRowText(this.props.message.timestamp || 0)}</div>
      </div>
    );
  }
}
