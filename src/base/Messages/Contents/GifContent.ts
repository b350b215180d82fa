/*
 * Content of a GIF message: the address and size are read from the payload, and chat lists show a
 * fixed digest.
 */
import { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { numberOf, payloadText } from '../../Utils/jsonValues';

export class GifContent extends MessageContent {
  width = 0;
  height = 0;
  url = '';

  get contentType(): number {
    // The type named in the payload wins; the gif constant stands in when that comes out as 0.
    return numberOf(this.contentObj.type) || MessageContentTypeConst.gif;
  }

  override get conversationDigest(): string {
    return '[动图]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.width = numberOf(payload.width);
    this.height = numberOf(payload.height);
    this.url = payloadText(payload.url);
  }
}
