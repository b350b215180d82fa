/*
 * Content of an invitation to join an organization: an invitation code, who invites, and which
 * organization. The class only defines how these are read from a payload.
 */
import { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { numberOf, payloadText } from '../../Utils/jsonValues';

export class JoinOrganizationContent extends MessageContent {
  code = '';
  inviter = '';
  inviterName = '';
  orgId = '';
  orgName = '';

  get contentType(): number {
    // A type other than 0 in the payload goes before the constant.
    return numberOf(this.contentObj.type) || MessageContentTypeConst.joinOrganization;
  }

  override get conversationDigest(): string {
    return '[邀请加入组织]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.code = payloadText(payload.code);
    this.inviter = payloadText(payload.inviter);
    // The payload spells its keys with underscores, so they must not be renamed along with the
    // fields.
    this.inviterName = payloadText(payload.inviter_name);
    this.orgId = payloadText(payload.org_id);
    this.orgName = payloadText(payload.org_name);
  }
}
