import { MediaMessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { numberOf, payloadText } from '../../Utils/jsonValues';

export class ImageContent extends MediaMessageContent {
  width: number;
  height: number;
  /** Set only by decoding: an image sent from this page keeps showing its local preview. */
  url = '';
  /** A data URL that stands in for the picture until it has an address. */
  imgData?: string;

  constructor(file?: File | Blob, preview?: string, width = 0, height = 0) {
    super();
    this.file = file;
    this.imgData = preview;
    this.width = width;
    this.height = height;
  }

  get contentType(): number {
    return MessageContentTypeConst.image;
  }

  override get conversationDigest(): string {
    return '[图片]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.width = numberOf(payload.width);
    this.height = numberOf(payload.height);
    this.url = payloadText(payload.url);
    this.remoteUrl = this.url;
  }

  override encodeJSON(): Record<string, unknown> {
    return { width: this.width || 0, height: this.height || 0, url: this.remoteUrl || '' };
  }
}
