import { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { numberOf, textOf } from './payloadValues';

export class JoinOrganizationContent extends MessageContent {
  code = '';
  inviter = '';
  inviterName = '';
  orgId = '';
  orgName = '';

  get contentType(): number {
    return numberOf(this.contentObj.type) || MessageContentTypeConst.joinOrganization;
  }

  override get conversationDigest(): string {
    return '[邀请加入组织]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.code = textOf(payload.code);
    this.inviter = textOf(payload.inviter);
    this.inviterName = textOf(payload.inviter_name);
    this.orgId = textOf(payload.org_id);
    this.orgName = textOf(payload.org_name);
  }
}
