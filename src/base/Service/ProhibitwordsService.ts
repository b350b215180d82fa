import { parseJSON, recordsOf } from '../Utils/jsonValues';
import { StorageService } from '../Utils/StorageService';
import { APIClient } from './APIClient';
import { WordMatcher } from './WordMatcher';

const STORAGE_KEY = 'prohibitwords';

/** A record as the service sends it. */
export interface Prohibitword {
  content: string;
  /** Grows with every change on the service. */
  version: number;
}

/** The words that the service wants masked. The list only grows, and all accounts of the machine share it. */
export class ProhibitwordsService {
  static readonly shared = new ProhibitwordsService();

  prohibitwords: Prohibitword[] = [];
  private readonly matcher = new WordMatcher();

  /** Masks from the stored list at once, then asks for what is new. */
  async sync(): Promise<void> {
    this.load();
    this.refresh();
    const version = this.prohibitwords.at(-1)?.version ?? 0;
    const reply = await APIClient.shared.get<Prohibitword[] | undefined>('message/prohibit_words/sync', {
      param: { version },
    });
    if (!Array.isArray(reply) || reply.length === 0) return;
    this.prohibitwords.push(...reply.filter((word) => word.version > version));
    this.refresh();
    this.save();
  }

  load(): void {
    // A damaged list counts as none: the next sync brings it anew.
    const stored = recordsOf(parseJSON(StorageService.shared.getItem(STORAGE_KEY)));
    this.prohibitwords = stored.filter(
      ({ content }) => typeof content === 'string',
    ) as unknown as Prohibitword[];
  }

  save(): void {
    StorageService.shared.keep(STORAGE_KEY, JSON.stringify(this.prohibitwords));
  }

  refresh(): void {
    for (const { content } of this.prohibitwords) if (content) this.matcher.add(content);
  }

  filter(text: string): string {
    return this.matcher.mask(text);
  }
}
