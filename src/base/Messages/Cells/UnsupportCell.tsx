/*
 * Draws a fixed notice in a message bubble, saying that this kind of message is not supported on
 * the web yet.
 */
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class UnsupportCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    return (
      <MessageBase message={message} context={context}>
        <div className={NoticeClass.text}>[收到一条网页版暂不支持的消息类型，请在手机上查看]</div>
      </MessageBase>
    );
  }
}
