import { logFailure } from '../base/Utils/Failure';
import { im } from '../im';
import type { Channel } from '../im/Channel';
import type { Message } from '../im/Message';
import { AGAIN_AFTER_MS, wasUnheard } from './untilHeard';

/**
 * Tells the service how much of a chat is unread. What it doesn't hear is told again, or what was read would come
 * back as unread with the next list.
 */
export class UnreadReports {
  private readonly unheard = new Map<string, Channel>();
  /** By channel, what its last report listens with. */
  private readonly newest = new Map<string, object>();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly tell: (channel: Channel, unread: number) => Promise<unknown>) {}

  /** Never rejects: a failure is the outcome. */
  async report(channel: Channel, unread: number): Promise<unknown> {
    const key = channel.getChannelKey();
    this.unheard.delete(key);
    const count = Math.max(unread, 0);
    let missed = 0;
    const notice = (message: Message) => {
      const counts = message.header.reddot && message.fromUID !== im.config.uid;
      if (counts && message.channel.isEqual(channel)) missed += 1;
    };
    im.chatManager.addMessageListener(notice);
    this.newest.set(key, notice);
    try {
      const reply = await this.tell(channel, count);
      // The service took what came on the way for read as well. Whoever has been in the chat since knows better.
      const isOpen = im.conversationManager.openConversation?.channel.isEqual(channel);
      if (missed > 0 && !isOpen && this.newest.get(key) === notice) this.report(channel, count + missed);
      return reply;
    } catch (failure) {
      logFailure('更新未读数失败！', failure);
      if (wasUnheard(failure)) {
        this.unheard.set(key, channel);
        this.timer ??= setTimeout(this.reportAgain, AGAIN_AFTER_MS);
      }
      return failure;
    } finally {
      im.chatManager.removeMessageListener(notice);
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
