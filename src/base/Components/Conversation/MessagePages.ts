import type { Channel } from '../../../im/Channel';
import { type Message, MessageStatus } from '../../../im/Message';
import { PullMode } from '../../../im/wire';
import { SyncMessageOptions } from '../../Service/DataSource/DataProvider';
import { MessageWrap } from '../../Service/Model';
import { ZRApp } from '../../Service/ZRApp';
import { hasNewer, type PageRequest, pageAround, pageFor } from './firstPage';
import { addRow, isFailed, mergeRows } from './rowOrder';
import type { SendQueue } from './SendQueue';

interface Sources {
  sendQueue: SendQueue;
  /** Highest sequence known of the channel; 0 for none. */
  newestSeq(): number;
  /** Sees every row before it is taken in. */
  prepare(row: MessageWrap): void;
}

/**
 * The loaded messages of a chat: one stretch without gaps, which grows at both ends. What wasn't sent belongs to it
 * while it holds the messages around. Only while the newest page can't be had, what the user has written last stands
 * below a gap.
 */
export class MessagePages {
  rows: MessageWrap[] = [];
  /** The first page is there. */
  isOpen = false;
  isLoading = false;
  hasNewer = false;
  hasOlder = false;
  private loadedFrom = 0;
  private loadedTo = 0;
  /** Number of the latest request: it makes those before it void. */
  private latest = 0;
  /** The newest sequence when that request was sent: an answer that reaches the end covers it. */
  private knownThen = 0;
  /** What came since then: the answer may lack it. */
  private arrived: MessageWrap[] = [];
  /** What was deleted since then: the answer may still hold it. */
  private deleted = new Set<string>();
  /** What the user has sent while newer pages are missing. */
  private written: MessageWrap[] = [];

  constructor(
    private readonly channel: Channel,
    private readonly sources: Sources,
  ) {}

  /** Replaces all rows by those around this message, or by the newest ones for 0. False when overtaken. */
  async open(seq: number): Promise<boolean> {
    const limit = ZRApp.config.pageSizeOfMessage;
    let wanted = pageFor(seq, this.sources.newestSeq(), limit);
    let page = await this.request(wanted);
    if (page && !wanted.pullMode && page.length >= limit && seq > 0 && seq < page[0]!.messageSeq) {
      wanted = pageAround(seq);
      page = await this.request(wanted);
    }
    if (!page) return false;
    this.isOpen = true;
    this.hasOlder = startsLater(page);
    this.hasNewer = hasNewer(page, wanted, this.sources.newestSeq(), limit);
    this.loadedFrom = page[0]?.messageSeq ?? 0;
    this.loadedTo = 0;
    this.written = [];
    this.take(page, []);
    return true;
  }

  async older(): Promise<boolean> {
    const page = await this.request({ startMessageSeq: this.loadedFrom - 1, pullMode: PullMode.down });
    if (!page) return false;
    this.hasOlder = startsLater(page);
    this.loadedFrom = page[0]?.messageSeq ?? this.loadedFrom;
    this.take(page, this.rows);
    return true;
  }

  async newer(): Promise<boolean> {
    const wanted = { startMessageSeq: this.loadedTo, pullMode: PullMode.up };
    const page = await this.request(wanted);
    if (!page) return false;
    this.hasNewer = hasNewer(page, wanted, this.sources.newestSeq(), ZRApp.config.pageSizeOfMessage);
    this.take(page, this.rows);
    return true;
  }

  /** A message has come, or is on its way out. False when it isn't shown, since newer pages are missing. */
  add(row: MessageWrap): boolean {
    this.sources.prepare(row);
    this.deleted.delete(row.clientMsgNo);
    if (this.isLoading) this.arrived.push(row);
    if (this.hasNewer && row.send) this.written.push(row);
    if (!this.isOpen && row.status === MessageStatus.Wait) {
      // Whoever writes sees it at once, also while the first page is on its way.
      this.rows = addRow(this.rows, row);
      return true;
    }
    if (!this.isOpen || this.hasNewer) return false;
    this.loadedTo = Math.max(this.loadedTo, row.messageSeq);
    this.rows = addRow(this.rows, row);
    return true;
  }

  /** What the user has written last, though the pages before it are missing. False when there is nothing more to show. */
  addWritten(): boolean {
    const { length } = this.rows;
    const isLast = (row: MessageWrap) =>
      !isFailed(row) || row.message.writtenAfter >= this.sources.newestSeq();
    const unsent = this.sources.sendQueue.rows(this.channel).filter(isLast);
    for (const row of unsent) this.sources.prepare(row);
    const sent = this.written.filter(({ messageSeq }) => messageSeq > 0);
    this.rows = mergeRows(this.rows, unsent, sent);
    return this.rows.length > length;
  }

  /** Messages between it and the loaded ones are missing. */
  isBeyond({ messageSeq }: MessageWrap): boolean {
    return this.hasNewer && messageSeq > this.loadedTo;
  }

  /** An own message has got its sequence, or has failed. True when its row has moved. */
  settle(row: MessageWrap): boolean {
    if (this.isLoading && row.messageSeq > 0) this.arrived.push(row);
    if (!this.hasNewer) this.loadedTo = Math.max(this.loadedTo, row.messageSeq);
    const before = this.rows;
    this.rows = mergeRows(before);
    return this.rows.some((one, index) => one !== before[index]);
  }

  /** These messages were deleted. */
  remove(clientMsgNos: Set<string>): void {
    for (const clientMsgNo of clientMsgNos) this.deleted.add(clientMsgNo);
    const isLeft = ({ clientMsgNo }: MessageWrap) => !clientMsgNos.has(clientMsgNo);
    this.rows = this.rows.filter(isLeft);
    this.arrived = this.arrived.filter(isLeft);
    this.written = this.written.filter(isLeft);
  }

  /** What the service has from there on, whatever is shown. */
  after(seq: number): Promise<Message[]> {
    return this.read({ startMessageSeq: seq, pullMode: PullMode.up });
  }

  /** These were not deleted after all. */
  bringBack(rows: MessageWrap[]): void {
    for (const row of rows) {
      this.sources.prepare(row);
      this.deleted.delete(row.clientMsgNo);
    }
    const isLoaded = ({ messageSeq }: MessageWrap) =>
      messageSeq >= this.loadedFrom && messageSeq <= this.loadedTo;
    this.rows = mergeRows(this.rows, rows.filter(isLoaded));
  }

  /** Lets go of all but the newest rows. The others can be loaded again like any older page. */
  keepNewest(count: number): void {
    this.rows = this.rows.slice(-count);
    const first = this.rows.find(({ messageSeq }) => messageSeq > 0);
    if (!first) return;
    this.loadedFrom = first.messageSeq;
    this.hasOlder = first.messageSeq > 1;
    this.rows = this.within(this.rows);
  }

  /** What comes from now on belongs to a newer page, and so does what is on its way out. */
  leaveEnd(): void {
    this.hasNewer = true;
    this.rows = this.within(this.rows.filter(({ status }) => status !== MessageStatus.Wait));
  }

  /** All messages but the newest unsent ones were cleared; an answer on its way still holds them. */
  clear(): void {
    this.latest += 1;
    this.isLoading = false;
    this.isOpen = true;
    this.hasOlder = false;
    this.hasNewer = false;
    this.loadedTo = this.sources.newestSeq();
    this.rows = this.sources.sendQueue.rows(this.channel);
    this.written = [];
  }

  /** True when the service has told of a newer message than has ever come here: events were lost for good. */
  missesNewest(): boolean {
    if (!this.isOpen || this.isLoading || this.hasNewer) return false;
    this.hasNewer = this.sources.newestSeq() > this.loadedTo;
    return this.hasNewer;
  }

  private take(page: Message[], known: MessageWrap[]): void {
    const held = new Set(page.map(({ clientMsgNo }) => clientMsgNo));
    this.sources.sendQueue.remove(held);
    const rows = page
      .filter(({ isDeleted, clientMsgNo }) => !isDeleted && !this.deleted.has(clientMsgNo))
      .map((message) => new MessageWrap(message));
    for (const row of rows) this.sources.prepare(row);
    this.loadedTo = Math.max(this.loadedTo, page.at(-1)?.messageSeq ?? 0);
    const unsent = this.sources.sendQueue.rows(this.channel);
    if (this.hasNewer) {
      this.rows = this.within(mergeRows(known, rows, unsent.filter(isFailed)));
      return;
    }
    const arrived = this.arrived.filter(({ clientMsgNo }) => !held.has(clientMsgNo));
    this.rows = this.within(mergeRows(known, rows, arrived, unsent));
    this.loadedTo = Math.max(this.loadedTo, this.knownThen, ...arrived.map(({ messageSeq }) => messageSeq));
  }

  /** Without what failed before or after the loaded messages: its neighbours aren't here. */
  private within(rows: MessageWrap[]): MessageWrap[] {
    const isNumbered = ({ messageSeq }: MessageWrap) => messageSeq > 0;
    const first = this.hasOlder ? rows.findIndex(isNumbered) : 0;
    const last = this.hasNewer ? rows.findLastIndex(isNumbered) : rows.length - 1;
    return first < 0 ? rows : rows.slice(first, last + 1);
  }

  private read(wanted: PageRequest): Promise<Message[]> {
    const options = Object.assign(new SyncMessageOptions(), wanted, {
      limit: ZRApp.config.pageSizeOfMessage,
    });
    return ZRApp.conversationProvider.syncMessages(this.channel, options);
  }

  /** Nothing when a later request has made this one void. */
  private async request(wanted: PageRequest): Promise<Message[] | undefined> {
    this.latest += 1;
    const { latest } = this;
    this.isLoading = true;
    this.knownThen = this.sources.newestSeq();
    this.arrived = [];
    this.deleted.clear();
    try {
      const page = await this.read(wanted);
      return latest === this.latest ? page : undefined;
    } catch (failure) {
      if (latest === this.latest) throw failure;
      return undefined;
    } finally {
      if (latest === this.latest) this.isLoading = false;
    }
  }
}

function startsLater(page: Message[]): boolean {
  return page.length > 0 && page[0]!.messageSeq > 1;
}
