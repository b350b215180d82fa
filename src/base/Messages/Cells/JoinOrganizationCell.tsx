/*
 * Draws an invitation to an organization as one large button with the organization's avatar, the
 * inviter's name and the message's tail. A press doesn't join: it hands the invitation to the
 * app's base context, which is asked to show it.
 */
import { ZRAvatar } from '../../Components/Avatar/ZRAvatar';
import { ZRApp } from '../../Service/ZRApp';
import type { JoinOrganizationContent } from '../Contents/JoinOrganizationContent';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { MessageTail } from '../MessageTail';
import './cardCells.css';

export class JoinOrganizationCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    const { orgId, orgName, inviterName } = message.content as JoinOrganizationContent;
    // The wrappers inside the button are spans, since HTML allows no block elements such as div
    // there.
    return (
      <MessageBase message={message} context={context}>
        <button type="button" className="zr-join-oraganization" onClick={this.showInvitation}>
          <span className="zr-join-oraganization-content">
            <ZRAvatar src={ZRApp.shared.avatarOrg(orgId)} />
            <span className="zr-join-oraganization-content-name">{`${inviterName} 邀请加入 ${orgName}`}</span>
          </span>
          <span className="zr-join-oraganization-bottom">
            <span className="zr-join-oraganization-bottom-flag">加入组织</span>
            <span className="zr-join-oraganization-bottom-time">
              <MessageTail message={message} />
            </span>
          </span>
        </button>
      </MessageBase>
    );
  }

  /**
   * The card shows `inviterName`, but what is passed on is `inviter`, together with the
   * organization's id and the code. Without a base context nothing happens.
   */
  private readonly showInvitation = () => {
    const { orgId, inviter, code } = this.props.message.content as JoinOrganizationContent;
    ZRApp.shared.baseContext?.showJoinOrgInfo(orgId, inviter, code);
  };
}
