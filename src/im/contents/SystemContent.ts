import { MessageContent } from '../MessageContent';
import { ContentType } from '../wire';

/** What a notice tells about people: "{0}" in its text stands for the first name, and so on. */
interface NamedPerson {
  uid?: unknown;
  name?: unknown;
}

/** A notice that only the service writes, such as who joined a group. */
export class SystemContent extends MessageContent {
  /** The notice as `reader` sees it; a reader who is named reads "你". */
  displayText = '';

  constructor(
    private readonly type: number = ContentType.systemFirst,
    private readonly reader?: { readonly uid: string },
  ) {
    super();
  }

  get contentType(): number {
    return this.type;
  }

  override get conversationDigest(): string {
    return this.displayText;
  }

  override get showSenderInConversationDigest(): boolean {
    return false;
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    const text = typeof payload.content === 'string' ? payload.content : '';
    const people: NamedPerson[] = Array.isArray(payload.extra) ? payload.extra : [];
    const uid = this.reader?.uid;
    this.displayText = text.replace(/\{(\d+)\}/g, (placeholder, index) => {
      const person = people[Number(index)];
      if (!person) return placeholder;
      return uid && person.uid === uid ? '你' : String(person.name ?? '');
    });
  }
}

export function isSystemContentType(contentType: number): boolean {
  return contentType >= ContentType.systemFirst && contentType <= ContentType.systemLast;
}
