/*
 * Draws a notice line with the message's text and a button for the approval. A press asks the API
 * for the page's address, by the message's channel and invite number, and opens what comes back.
 */
import type { SystemContent } from '../../../im/contents/SystemContent';
import { ZRApp } from '../../Service/ZRApp';
import { logFailure } from '../../Utils/Failure';
import { payloadText } from '../../Utils/jsonValues';
import { openPage } from '../../Utils/openPage';
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

/** Somebody was invited into a group, and a manager must agree. */
export class ApproveGroupMemberCell extends MessageCell {
  override render() {
    const { displayText } = this.props.message.content as SystemContent;
    return (
      <div className={NoticeClass.line}>
        {displayText}{' '}
        <button type="button" className={NoticeClass.approve} onClick={this.openApproval}>
          去审核
        </button>
      </div>
    );
  }

  /**
   * Being an arrow function, it keeps `this` when the button calls it. Failures are caught here,
   * since nobody awaits the promise.
   */
  private readonly openApproval = async () => {
    const { channel, content } = this.props.message;
    try {
      const reply = await ZRApp.apiClient.get<{ url?: string } | undefined>(
        `groups/${encodeURIComponent(channel.channelID)}/member/h5confirm`,
        { param: { invite_no: payloadText(content.contentObj.invite_no) } },
      );
      // A reply without an address opens nothing.
      if (reply?.url) openPage(reply.url);
    } catch (failure) {
      logFailure('获取审核页面失败', failure);
    }
  };
}
