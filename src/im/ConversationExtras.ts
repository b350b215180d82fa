import type { IMProvider } from './api';
import type { Channel } from './Channel';
import type { ConversationExtra } from './Conversation';
import { Turns } from './Turns';

interface Kept {
  extra: ConversationExtra;
  /** The newest version that the service has told of; an own change has none until it is saved. */
  version: number;
  saving: number;
  /** When the last save ended, in requests. */
  savedAt: number;
}

/** Drafts and reading positions by channel, also of channels without a conversation. */
export class ConversationExtras {
  private readonly kept = new Map<string, Kept>();
  /** Counts requests, to tell an answer that was under way during a save from a newer one. */
  private requests = 0;
  private readonly turns = new Turns(() => this.requestChanges());
  private cursor = 0;

  constructor(
    private readonly provider: IMProvider,
    private readonly changed: (extra: ConversationExtra) => void,
  ) {}

  get(channel: Channel): ConversationExtra | undefined {
    return this.kept.get(channel.getChannelKey())?.extra;
  }

  set(extra: ConversationExtra, saving?: Promise<unknown>): void {
    const key = extra.channel.getChannelKey();
    const kept = this.kept.get(key) ?? { extra, version: extra.version, saving: 0, savedAt: -1 };
    kept.extra = extra;
    this.kept.set(key, kept);
    if (saving) {
      kept.saving += 1;
      const end = (reply?: unknown) => {
        kept.saving -= 1;
        kept.savedAt = this.requests;
        // A sync that ran meanwhile didn't take it.
        kept.version = Math.max(
          kept.version,
          Number((reply as { version?: number } | undefined)?.version) || 0,
        );
        kept.extra.version = kept.version;
      };
      saving.then(end, () => end());
    }
    this.changed(extra);
  }

  /** To be called before a request whose answer goes to `take`. */
  startRequest(): number {
    this.requests += 1;
    return this.requests;
  }

  /** Takes what the service knows, unless this page knows better. True when it was taken. */
  take(extra: ConversationExtra, request: number): boolean {
    const key = extra.channel.getChannelKey();
    const version = Number(extra.version) || 0;
    const kept = this.kept.get(key);
    // An own change that could not be saved stays until another device has written something newer.
    if (kept && (kept.saving > 0 || request <= kept.savedAt || version <= kept.version)) return false;
    this.kept.set(key, { extra, version, saving: 0, savedAt: -1 });
    return true;
  }

  sync(): Promise<void> {
    return this.turns.run();
  }

  private async requestChanges(): Promise<void> {
    const request = this.startRequest();
    const extras = (await this.provider.syncConversationExtrasCallback?.(this.cursor)) ?? [];
    for (const extra of extras) {
      this.cursor = Math.max(this.cursor, Number(extra.version) || 0);
      if (this.take(extra, request)) this.changed(extra);
    }
  }
}
