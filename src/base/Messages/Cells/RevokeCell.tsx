/*
 * Shows the one-line notice for a revoked message. The wording comes from revokeTip, for the row
 * as for the static tip, and the row redraws whenever the avatar signal of the revoker fires.
 */
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { subscribeAvatar } from '../../Components/Avatar/avatarSignals';
import type { MessageWrap } from '../../Service/Model';
import { MessageCell } from '../MessageCell';
import { revokeTip } from '../revokeTip';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class RevokeCell extends MessageCell {
  /**
   * Does nothing until mounting puts the real unsubscribe function here, so unmounting can call it
   * unchecked.
   */
  private stopRevoker = () => {};

  static tip(message: MessageWrap): string {
    return revokeTip(message);
  }

  override componentDidMount() {
    const revoker = new Channel(this.props.message.revoker, ChannelTypePerson);
    this.stopRevoker = subscribeAvatar(revoker, () => this.forceUpdate());
  }

  override componentWillUnmount() {
    this.stopRevoker();
  }

  override render() {
    return <div className={NoticeClass.line}>{revokeTip(this.props.message)}</div>;
  }
}
