import { MessageContent } from '../MessageContent';
import { ContentType } from '../wire';

/** Stands for a text that burns after reading, which only phones show. */
export const BURNING_TEXT = '[此消息为阅后即焚消息，请在手机端查看]';

/** Far more than anybody writes, and little enough to be laid out at once. */
const LONGEST_DIGEST = 10_000;

export class MessageText extends MessageContent {
  constructor(public text = '') {
    super();
  }

  get contentType(): number {
    return ContentType.text;
  }

  override get conversationDigest(): string {
    return this.flame ? BURNING_TEXT : this.text.slice(0, LONGEST_DIGEST);
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.text = typeof payload.content === 'string' ? payload.content : '';
  }

  override encodeJSON(): Record<string, unknown> {
    return { content: this.text };
  }
}
