import { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { ZRApp } from '../../Service/ZRApp';
import { payloadText } from '../../Utils/jsonValues';

/** A person's contact card. */
export class Card extends MessageContent {
  name = '';
  uid = '';
  /** Lets the receiver add the person. */
  vercode = '';
  private sentAvatar = '';

  get contentType(): number {
    return MessageContentTypeConst.card;
  }

  /** The address that came with the card, else the person's own picture. */
  get avatar(): string {
    return this.sentAvatar || ZRApp.shared.avatarUser(this.uid);
  }
  set avatar(address: string) {
    this.sentAvatar = address;
  }

  override get conversationDigest(): string {
    return '[名片]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.name = payloadText(payload.name);
    this.uid = payloadText(payload.uid);
    this.vercode = payloadText(payload.vercode);
    this.sentAvatar = payloadText(payload.avatar);
  }

  override encodeJSON(): Record<string, unknown> {
    return { name: this.name || '', uid: this.uid, vercode: this.vercode, avatar: this.sentAvatar || '' };
  }
}
