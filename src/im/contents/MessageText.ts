import { MessageContent } from '../MessageContent';
import { ContentType } from '../wire';

export class MessageText extends MessageContent {
  constructor(public text = '') {
    super();
  }

  get contentType(): number {
    return ContentType.text;
  }

  override get conversationDigest(): string {
    return this.text;
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.text = typeof payload.content === 'string' ? payload.content : '';
  }

  override encodeJSON(): Record<string, unknown> {
    return { content: this.text };
  }
}
