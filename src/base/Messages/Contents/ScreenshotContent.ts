/*
 * Content of a screenshot notice, whose sentence also serves as the digest in chat lists. The name
 * in it is looked up at each read, so it follows channel info that arrives after the message was
 * decoded.
 */
import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { MessageContent } from '../../../im/MessageContent';
import { ChannelTypePerson } from '../../../im/wire';
import { MessageContentTypeConst } from '../../Service/Const';
import { payloadText } from '../../Utils/jsonValues';

/** Tells a chat that a member took a screenshot of it. */
export class ScreenshotContent extends MessageContent {
  fromUID = '';
  fromName = '';

  get contentType(): number {
    return MessageContentTypeConst.screenshot;
  }

  get tip(): string {
    return `${this.who}在聊天中截屏了`;
  }

  override get conversationDigest(): string {
    return this.tip;
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.fromUID = payloadText(payload.from_uid);
    this.fromName = payloadText(payload.from_name);
  }

  private get who(): string {
    // The first test keeps a notice without a uid from matching a config uid that is empty too.
    if (this.fromUID && this.fromUID === im.config.uid) return '你';
    const info = im.channelManager.getChannelInfo(new Channel(this.fromUID, ChannelTypePerson));
    // The display name goes first, then the title; the name sent with the notice counts only when
    // no info is held.
    return info ? payloadText(info.orgData.displayName) || info.title : this.fromName;
  }
}
