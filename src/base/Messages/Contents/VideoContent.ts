/*
 * Content of a video message: addresses of the clip and its cover, with file size, dimensions and
 * length. Decoding and encoding cover the same six keys, so the values survive being received and
 * sent on.
 */
import { MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { numberOf, payloadText } from '../../Utils/jsonValues';

export class VideoContent extends MessageContent {
  url = '';
  cover = '';
  size = 0;
  width = 0;
  height = 0;
  /** Length in seconds. */
  second = 0;

  get contentType(): number {
    // A type in the payload other than 0 is reported as it came; content built without one counts
    // as a small video.
    return numberOf(this.contentObj.type) || MessageContentTypeConst.smallVideo;
  }

  override get conversationDigest(): string {
    return '[小视频]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.url = payloadText(payload.url);
    this.cover = payloadText(payload.cover);
    this.size = numberOf(payload.size);
    this.width = numberOf(payload.width);
    this.height = numberOf(payload.height);
    this.second = numberOf(payload.second);
  }

  /**
   * Empty values go out as an empty string or 0, so all six keys are present in the payload.
   */
  override encodeJSON(): Record<string, unknown> {
    return {
      url: this.url || '',
      cover: this.cover || '',
      size: this.size || 0,
      width: this.width || 0,
      height: this.height || 0,
      second: this.second || 0,
    };
  }
}
