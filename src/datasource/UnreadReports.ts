import { onConnected } from '../base/Service/onConnected';
import { logFailure, wasUnheard } from '../base/Utils/Failure';
import { im } from '../im';
import { ConnectStatus } from '../im/api';
import { Channel } from '../im/Channel';
import type { Conversation } from '../im/Conversation';
import type { CMDContent } from '../im/contents/CMDContent';
import type { Message } from '../im/Message';
import { AGAIN_AFTER_MS } from './untilHeard';

/** Times of messages and commands are whole seconds. */
const SECOND_MS = 1000;
const MOST_TELLINGS = 20;

/** A count on its way to the service, or there. Times are the service's. */
interface Telling {
  count: number;
  from: number;
  until: number;
}

interface Report {
  count: number;
  /** What has come into the chat since. */
  missed: number;
  /** Of both together, as far as another device has told. */
  most: number;
  isOver: boolean;
  isHeard: boolean;
  at: number;
  /** The newest message of the chat then. */
  seq: number;
  /** How often events had been lost by then. */
  gaps: number;
  /** Of the whole chat, the latest that haven't come back as a command. Not every service sends one. */
  tellings: Telling[];
}

/**
 * Tells the service how much of a chat is unread. What it doesn't hear is told again, or what was read would come
 * back as unread with the next list. It takes all that it has by then for read, also what this page doesn't know of:
 * a report waits until the page has caught up, and what was on its way nevertheless is reported as unread.
 */
export class UnreadReports {
  /** By channel. */
  private readonly newest = new Map<string, Report>();

  constructor(private readonly tell: (channel: Channel, unread: number) => Promise<unknown>) {
    im.chatManager.addMessageListener((message) => this.arrived(message));
    im.chatManager.addCMDListener((command) => this.commanded(command));
  }

  /** Never rejects: a failure is the outcome. */
  report(channel: Channel, unread: number): Promise<unknown> {
    const key = channel.getChannelKey();
    const report: Report = {
      count: Math.max(unread, 0),
      missed: 0,
      most: Number.POSITIVE_INFINITY,
      isOver: false,
      isHeard: false,
      at: im.connectManager.now(),
      seq: im.conversationManager.findConversation(channel)?.newestSeq ?? 0,
      gaps: im.connectManager.gaps,
      tellings: this.newest.get(key)?.tellings ?? [],
    };
    this.newest.set(key, report);
    return this.bring(channel, report);
  }

  /** A list that was asked for before the service had heard a report counts what was read. */
  async correct(ask: () => Promise<Conversation[]>): Promise<Conversation[]> {
    const unheard = new Map([...this.newest].filter(([, { isHeard }]) => !isHeard));
    const conversations = await ask();
    for (const conversation of conversations) {
      const report = unheard.get(conversation.channel.getChannelKey());
      if (!report) continue;
      const since = Math.max(0, conversation.newestSeq - report.seq);
      conversation.unread = Math.min(conversation.unread, report.count + since);
    }
    return conversations;
  }

  private async bring(channel: Channel, report: Report): Promise<unknown> {
    const isNewest = () => this.newest.get(channel.getChannelKey()) === report;
    // Else at once: the page may be going.
    if (!im.connectManager.isCaughtUp) await caughtUp();
    if (!isNewest()) return undefined;
    let telling: Telling | undefined;
    try {
      // Then only the list knows what has come.
      const isBehind = report.gaps !== im.connectManager.gaps;
      if (isBehind) await im.conversationManager.sync();
      if (!isNewest()) return undefined;
      countAgain(channel, report, isBehind);
      telling = { count: report.count, from: im.connectManager.now(), until: Number.POSITIVE_INFINITY };
      report.tellings = [...report.tellings.slice(-MOST_TELLINGS), telling];
      const reply = await this.tell(channel, report.count);
      telling.until = im.connectManager.now();
      Object.assign(report, { isOver: true, isHeard: true });
      this.check(channel, report);
      return reply;
    } catch (failure) {
      if (telling) telling.until = im.connectManager.now();
      report.isOver = true;
      logFailure('更新未读数失败！', failure);
      if (!wasUnheard(failure)) report.isHeard = true;
      else if (!isNewest()) this.check(channel, report);
      else setTimeout(() => this.bring(channel, report), AGAIN_AFTER_MS);
      return failure;
    }
  }

  /** The service has taken this report, which may not be what holds. */
  private check(channel: Channel, report: Report): void {
    const newest = this.newest.get(channel.getChannelKey());
    if (!newest?.isOver) return;
    // Whoever is in the chat tells of what has come since.
    const missed = isOpen(channel) ? 0 : newest.missed;
    // It took what came on the way for read as well, and one that was overtaken for the newest.
    if (missed > 0 || newest !== report) this.report(channel, newest.count + missed);
  }

  private arrived({ header, fromUID, channel, messageSeq }: Message): void {
    const newest = this.newest.get(channel.getChannelKey());
    if (!newest || !header.reddot || fromUID === im.config.uid) return;
    // It may have been read before it came this way.
    const browseTo = im.conversationManager.getExtra(channel)?.browseTo ?? 0;
    if (messageSeq <= browseTo) return;
    newest.missed += 1;
    newest.most += 1;
  }

  private commanded({ content, timestamp }: Message): void {
    const cleared = (content as CMDContent).read('unreadClear');
    if (!cleared) return;
    const channel = new Channel(cleared.channel_id, cleared.channel_type);
    const newest = this.newest.get(channel.getChannelKey());
    if (!newest) return;
    const unread = Math.max(0, cleared.unread || 0);
    const at = timestamp * SECOND_MS;
    const { tellings } = newest;
    const own = tellings.findIndex(
      ({ count, from, until }) => count === unread && at > from - SECOND_MS && at <= until + SECOND_MS,
    );
    if (own >= 0) {
      tellings.splice(0, own + 1);
      // Whatever has come before this command was there when the service took the report.
      if (tellings.length === 0) this.check(channel, newest);
    } else {
      // Read on another device, maybe before it was here: a report that waits must not bring it back as unread.
      newest.most = unread;
      const isSince = at > newest.at && tellings.every(({ until }) => until < at);
      if (isSince) Object.assign(newest, { count: unread, missed: 0 });
    }
  }
}

const isOpen = (channel: Channel): boolean =>
  im.conversationManager.openConversation?.channel.isEqual(channel) ?? false;

/** More may have come while the report waited. */
function countAgain(channel: Channel, report: Report, isBehind: boolean): void {
  const conversation = im.conversationManager.findConversation(channel);
  const isGone = report.isOver && !conversation;
  if (isBehind || isGone || (report.missed > 0 && isOpen(channel))) report.count = conversation?.unread ?? 0;
  else report.count = Math.min(report.count + report.missed, report.most);
  const seq = Math.max(report.seq, conversation?.newestSeq ?? 0);
  Object.assign(report, {
    missed: 0,
    most: Number.POSITIVE_INFINITY,
    isOver: false,
    seq,
    gaps: im.connectManager.gaps,
  });
}

/** Resolves once the page is connected and knows all that it has missed. */
async function caughtUp(): Promise<void> {
  while (!im.connectManager.isCaughtUp) {
    if (im.connectManager.status !== ConnectStatus.Connected) await connected();
    await im.connectManager.caughtUp();
  }
}

function connected(): Promise<void> {
  return new Promise((resolve) => {
    const stop = onConnected(() => {
      stop();
      resolve();
    });
  });
}
