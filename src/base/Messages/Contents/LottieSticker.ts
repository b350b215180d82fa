/*
 * Content of an animated sticker, with the address of its file and the details that travel with
 * it. Decoding and encoding use the same four keys, so a received sticker can be sent on with
 * these values intact.
 */
import { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { payloadText } from '../../Utils/jsonValues';

/** Both kinds of animated sticker decode into this class; it always goes out as a plain sticker. */
export class LottieSticker extends MessageContent {
  url = '';
  category = '';
  placeholder = '';
  format = '';

  get contentType(): number {
    return MessageContentTypeConst.lottieSticker;
  }

  override get conversationDigest(): string {
    return '[贴图]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.url = payloadText(payload.url);
    this.category = payloadText(payload.category);
    this.placeholder = payloadText(payload.placeholder);
    this.format = payloadText(payload.format);
  }

  /**
   * A field added to decodeJSON has to be added here as well, or it is lost when the sticker is
   * sent on.
   */
  override encodeJSON(): Record<string, unknown> {
    return {
      url: this.url || '',
      category: this.category || '',
      placeholder: this.placeholder || '',
      format: this.format || '',
    };
  }
}
