import { MessageContent } from '../MessageContent';

/** Stands for a payload of a type that nobody registered, or that could not be decoded. */
export class UnknownContent extends MessageContent {
  constructor(
    /** The type number of the payload. */
    readonly realContentType = 0,
  ) {
    super();
  }

  get contentType(): number {
    return this.realContentType;
  }

  override get conversationDigest(): string {
    return '[未知消息]';
  }
}
