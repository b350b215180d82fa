import type { IMProvider, ReceiptManager } from './api';
import type { Channel } from './Channel';
import type { Message } from './Message';
import { warn } from './warn';

const COLLECT_MS = 500;

export class Receipts implements ReceiptManager {
  /** By channel, and there by message id: scrolling to and fro reports a message once. */
  private readonly seen = new Map<string, { channel: Channel; messages: Map<string, Message> }>();

  constructor(private readonly provider: IMProvider) {}

  addReceiptMessages(channel: Channel, messages: Message[]): void {
    if (messages.length === 0) return;
    const key = channel.getChannelKey();
    let entry = this.seen.get(key);
    if (!entry) {
      entry = { channel, messages: new Map() };
      this.seen.set(key, entry);
      setTimeout(() => this.report(key), COLLECT_MS);
    }
    for (const message of messages) entry.messages.set(message.messageID, message);
  }

  private async report(key: string): Promise<void> {
    const entry = this.seen.get(key);
    this.seen.delete(key);
    if (!entry) return;
    try {
      await this.provider.messageReadedCallback?.(entry.channel, [...entry.messages.values()]);
    } catch (error) {
      warn('Read messages could not be reported', error);
    }
  }
}
