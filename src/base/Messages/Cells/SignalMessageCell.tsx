/*
 * Draws a fixed notice in a message bubble, saying that the message is end-to-end encrypted and
 * must be read on the phone.
 */
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class SignalMessageCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    return (
      <MessageBase message={message} context={context}>
        <pre className={NoticeClass.text}>此消息已采用端对端加密，web端无法解密，请在手机端查看</pre>
      </MessageBase>
    );
  }
}
