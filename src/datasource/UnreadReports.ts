import { logFailure, wasUnheard } from '../base/Utils/Failure';
import { im } from '../im';
import type { Channel } from '../im/Channel';
import { AGAIN_AFTER_MS } from './untilHeard';

interface Report {
  count: number;
  /** What has come into the chat since. */
  missed: number;
  isOver: boolean;
}

/**
 * Tells the service how much of a chat is unread. What it doesn't hear is told again, or what was read would come
 * back as unread with the next list.
 */
export class UnreadReports {
  private readonly unheard = new Map<string, Channel>();
  /** By channel. */
  private readonly newest = new Map<string, Report>();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly tell: (channel: Channel, unread: number) => Promise<unknown>) {
    im.chatManager.addMessageListener(({ header, fromUID, channel }) => {
      const newest = this.newest.get(channel.getChannelKey());
      if (newest && header.reddot && fromUID !== im.config.uid) newest.missed += 1;
    });
  }

  /** Never rejects: a failure is the outcome. */
  async report(channel: Channel, unread: number): Promise<unknown> {
    const key = channel.getChannelKey();
    this.unheard.delete(key);
    const report: Report = { count: Math.max(unread, 0), missed: 0, isOver: false };
    this.newest.set(key, report);
    try {
      const reply = await this.tell(channel, report.count);
      report.isOver = true;
      this.check(channel, report);
      return reply;
    } catch (failure) {
      report.isOver = true;
      logFailure('更新未读数失败！', failure);
      if (wasUnheard(failure) && this.newest.get(key) !== report) this.check(channel, report);
      else if (wasUnheard(failure)) {
        this.unheard.set(key, channel);
        this.timer ??= setTimeout(this.reportAgain, AGAIN_AFTER_MS);
      }
      return failure;
    }
  }

  /** The service has taken this report, which may not be what holds. */
  private check(channel: Channel, report: Report): void {
    const newest = this.newest.get(channel.getChannelKey());
    if (!newest?.isOver) return;
    // Whoever is in the chat tells of what has come since.
    const isOpen = im.conversationManager.openConversation?.channel.isEqual(channel);
    const missed = isOpen ? 0 : newest.missed;
    // It took what came on the way for read as well, and one that was overtaken for the newest.
    if (missed > 0 || newest !== report) this.report(channel, newest.count + missed);
  }

  /** More may have come or been read meanwhile. */
  private readonly reportAgain = () => {
    this.timer = undefined;
    for (const channel of this.unheard.values()) {
      this.report(channel, im.conversationManager.findConversation(channel)?.unread ?? 0);
    }
  };
}
