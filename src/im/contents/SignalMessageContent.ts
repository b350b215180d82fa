import { MessageContent } from '../MessageContent';
import { ContentType } from '../wire';

/** An end-to-end encrypted message, which only the phone that it is meant for can read. */
export class SignalMessageContent extends MessageContent {
  get contentType(): number {
    return ContentType.signal;
  }

  override get conversationDigest(): string {
    return '[加密消息]';
  }
}
