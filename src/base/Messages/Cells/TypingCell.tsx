/*
 * Draws the typing sign in a message bubble. The three marks hold no text, so the role and label
 * give screen readers something to announce.
 */
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import './noticeCells.css';

export class TypingCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    return (
      <MessageBase message={message} context={context}>
        <div className="zr-message-typing" role="img" aria-label="正在输入">
          <i />
          <i />
          <i />
        </div>
      </MessageBase>
    );
  }
}
