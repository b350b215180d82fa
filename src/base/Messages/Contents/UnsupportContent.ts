import { MessageContent } from '../../../im/MessageContent';
import { ContentType } from '../../../im/wire';
import { numberOf } from '../../Utils/jsonValues';

/** A kind of message that this client knows of and leaves to the phone. */
export class UnsupportContent extends MessageContent {
  get contentType(): number {
    return numberOf(this.contentObj.type) || ContentType.unknown;
  }

  override get conversationDigest(): string {
    return '[收到一条网页版暂不支持的消息类型，请在手机上查看]';
  }
}
