import { logFailure } from '../base/Service/Failure';
import { im } from '../im';
import type { Channel } from '../im/Channel';

const AGAIN_AFTER_MS = 5000;

/**
 * Tells the service how much of a chat is unread. What it doesn't hear is told again, or what was read would come
 * back as unread with the next list.
 */
export class UnreadReports {
  private readonly unheard = new Map<string, Channel>();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly tell: (channel: Channel, unread: number) => Promise<unknown>) {}

  /** Never rejects: a failure is the outcome. */
  async report(channel: Channel, unread: number): Promise<unknown> {
    const key = channel.getChannelKey();
    this.unheard.delete(key);
    try {
      return await this.tell(channel, Math.max(unread, 0));
    } catch (failure) {
      logFailure('更新未读数失败！', failure);
      const { status = 500 } = failure as { status?: number };
      if (status >= 500) {
        this.unheard.set(key, channel);
        this.timer ??= setTimeout(this.reportAgain, AGAIN_AFTER_MS);
      }
      return failure;
    }
  }

  /** More may have come or been read meanwhile. */
  private readonly reportAgain = () => {
    this.timer = undefined;
    for (const channel of this.unheard.values()) {
      this.report(channel, im.conversationManager.findConversation(channel)?.unread ?? 0);
    }
  };
}
