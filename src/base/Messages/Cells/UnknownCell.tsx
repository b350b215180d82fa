/*
 * Draws a notice in a message bubble that the message has to be viewed on the phone, with its real
 * content type in brackets when the content carries one.
 */
import { UnknownContent } from '../../../im/contents/UnknownContent';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class UnknownCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    const { content } = message;
    // Only UnknownContent is asked for the real type; with content of another class the inner
    // brackets stay empty.
    const type = content instanceof UnknownContent ? content.realContentType : '';
    return (
      <MessageBase message={message} context={context}>
        <div className={NoticeClass.text}>{`[此消息不支持查看，请至手机端查看详情(${type})]`}</div>
      </MessageBase>
    );
  }
}
