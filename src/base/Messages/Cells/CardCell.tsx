/*
 * Draws a contact card: the person's avatar and name on a button, with a label and the message's
 * tail below. The avatar is found through a person channel made from the card's `uid`. A press
 * asks the app's base context to show that person.
 */
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { ZRAvatar } from '../../Components/Avatar/ZRAvatar';
import { ZRApp } from '../../Service/ZRApp';
import type { Card } from '../Contents/Card';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { MessageTail } from '../MessageTail';
import './cardCells.css';

export class CardCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    // Nothing checks this cast: the cell must be used only for messages whose content is a `Card`.
    const card = message.content as Card;
    return (
      <MessageBase message={message} context={context} hiddeBubble>
        <div className="zr-message-card">
          <button type="button" className="zr-message-card-content" onClick={this.showPerson}>
            <ZRAvatar channel={new Channel(card.uid, ChannelTypePerson)} />
            <span className="zr-message-card-content-name">{card.name}</span>
          </button>
          <div className="zr-message-card-bottom">
            <span className="zr-message-card-bottom-flag">个人名片</span>
            <span className="zr-message-card-bottom-time">
              <MessageTail message={message} />
            </span>
          </div>
        </div>
      </MessageBase>
    );
  }

  private readonly showPerson = () => {
    const { message, context } = this.props;
    const { uid, vercode } = message.content as Card;
    // The conversation's channel and the card's `vercode` go along with the `uid`. Without a base
    // context the press does nothing.
    ZRApp.shared.baseContext?.showUserInfo(uid, context.channel(), vercode);
  };
}
