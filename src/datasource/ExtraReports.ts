import { ZRApp } from '../base/Service/ZRApp';
import { logFailure } from '../base/Utils/Failure';
import { parseJSON, recordOf } from '../base/Utils/jsonValues';
import { StorageService } from '../base/Utils/StorageService';
import { im } from '../im';
import { ConnectStatus } from '../im/api';
import { Channel } from '../im/Channel';
import { ConversationExtra } from '../im/Conversation';

type Kept = Pick<ConversationExtra, 'keepMessageSeq' | 'draft' | 'version'> & { id: string; type: number };

/**
 * Brings drafts and reading places to the service. Until it has them they are kept on the device, by account: the
 * page may be closed without a network. Those of one chat go out one after another, and only the newest counts.
 */
export class ExtraReports {
  private readonly running = new Map<string, Promise<unknown>>();
  private readonly newest = new Map<string, ConversationExtra>();
  private isLeaving = false;

  constructor(private readonly tell: (extra: ConversationExtra) => Promise<unknown>) {}

  /** To be called once, with a login. What an earlier page could not tell counts from now on. */
  start(): void {
    window.addEventListener('pagehide', () => {
      this.isLeaving = true;
    });
    window.addEventListener('pageshow', () => {
      this.isLeaving = false;
    });
    for (const { id, type, ...fields } of Object.values(this.kept())) {
      const extra = Object.assign(new ConversationExtra(), fields, { channel: new Channel(id, type) });
      im.conversationManager.setExtra(extra);
    }
    im.connectManager.addConnectStatusListener((status) => {
      if (status === ConnectStatus.Connected) this.catchUp();
    });
  }

  async report(extra: ConversationExtra): Promise<unknown> {
    const key = extra.channel.getChannelKey();
    const { channelID: id, channelType: type } = extra.channel;
    const { keepMessageSeq, draft, version } = extra;
    this.keep(key, { id, type, keepMessageSeq, draft, version });
    this.newest.set(key, extra);
    // Nothing waits for anything any more when the page goes.
    if (!this.isLeaving) await this.running.get(key)?.catch(() => {});
    if (this.newest.get(key) !== extra) return undefined;
    const telling = this.tell(extra);
    this.running.set(key, telling);
    const reply = await telling;
    if (this.newest.get(key) === extra) this.keep(key, undefined);
    return reply;
  }

  /** Another device may have written something newer meanwhile: then that counts. */
  private async catchUp(): Promise<void> {
    const kept = Object.entries(this.kept());
    if (kept.length === 0) return;
    try {
      await im.conversationManager.syncExtra();
    } catch {
      return;
    }
    for (const [key, { id, type, draft, version }] of kept) {
      const extra = im.conversationManager.getExtra(new Channel(id, type));
      if (extra?.draft === draft) this.report(extra).catch((failure) => logFailure('草稿保存失败', failure));
      // One that differs without being newer leaves it to the tab that wrote it.
      else if (extra && extra.version > version) this.keep(key, undefined);
    }
  }

  private kept(): Record<string, Kept> {
    const kept = recordOf(parseJSON(StorageService.shared.getItem(this.place))) as Record<string, Kept>;
    return Object.fromEntries(Object.entries(kept).filter(([, one]) => typeof one?.id === 'string'));
  }

  /** Read anew each time, since other tabs write there, too. */
  private keep(key: string, fields: Kept | undefined): void {
    const { [key]: known, ...others } = this.kept();
    if (fields) StorageService.shared.keep(this.place, JSON.stringify({ ...others, [key]: fields }));
    else if (Object.keys(others).length > 0) StorageService.shared.keep(this.place, JSON.stringify(others));
    else if (known) StorageService.shared.removeItem(this.place);
  }

  private get place(): string {
    return `${ZRApp.loginInfo.uid}-unsaved-drafts`;
  }
}
