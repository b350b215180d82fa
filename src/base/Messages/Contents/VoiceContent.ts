/*
 * Carries a recorded voice message between its file or received payload and the wire. The address
 * isn't kept twice: `url` reads and writes the inherited `remoteUrl`, so what is set there is what
 * `encodeJSON` sends.
 */
import { MediaMessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { numberOf, payloadText } from '../../Utils/jsonValues';

export class VoiceContent extends MediaMessageContent {
  /** Length in seconds. */
  timeTrad: number;
  /** Base64 of one byte for each sample of the sound level. */
  waveform: string;

  /**
   * Without arguments this makes the blank content that decoding fills. `super()` has to run
   * before the fields are set.
   */
  constructor(file?: File | Blob, seconds = 0, waveform = '') {
    super();
    this.file = file;
    this.timeTrad = seconds;
    this.waveform = waveform;
    this.extension = '.amr';
  }

  get contentType(): number {
    return MessageContentTypeConst.voice;
  }

  get url(): string {
    return this.remoteUrl;
  }
  set url(path: string) {
    this.remoteUrl = path;
  }

  override get conversationDigest(): string {
    return '[语音]';
  }

  /**
   * Missing or unusable values are meant to end as '' or 0, the same defaults that `encodeJSON`
   * sends.
   */
  override decodeJSON(payload: Record<string, unknown>): void {
    this.url = payloadText(payload.url);
    this.timeTrad = numberOf(payload.timeTrad);
    this.waveform = payloadText(payload.waveform);
  }

  override encodeJSON(): Record<string, unknown> {
    return { url: this.url || '', timeTrad: this.timeTrad || 0, waveform: this.waveform || '' };
  }
}
