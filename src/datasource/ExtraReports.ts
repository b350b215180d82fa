import { ZRApp } from '../base/Service/ZRApp';
import { logFailure } from '../base/Utils/Failure';
import { KeptRecords } from '../base/Utils/KeptRecords';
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
  private readonly kept = new KeptRecords<Kept>(
    () => `${ZRApp.loginInfo.uid}-unsaved-drafts`,
    ({ id, type }) => new Channel(id, type).getChannelKey(),
  );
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
    for (const { id, type, ...fields } of this.unsaved()) {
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
    this.kept.keep({ id, type, keepMessageSeq, draft, version });
    this.newest.set(key, extra);
    // Nothing waits for anything any more when the page goes.
    if (!this.isLeaving) await this.running.get(key)?.catch(() => {});
    if (this.newest.get(key) !== extra) return undefined;
    const telling = this.tell(extra);
    this.running.set(key, telling);
    const reply = await telling;
    if (this.newest.get(key) === extra) this.kept.drop(key);
    return reply;
  }

  /** Another device may have written something newer meanwhile: then that counts. */
  private async catchUp(): Promise<void> {
    const kept = this.unsaved();
    if (kept.length === 0) return;
    try {
      await im.conversationManager.syncExtra();
    } catch {
      return;
    }
    for (const { id, type, draft, version } of kept) {
      const channel = new Channel(id, type);
      const extra = im.conversationManager.getExtra(channel);
      if (extra?.draft === draft) this.report(extra).catch((failure) => logFailure('草稿保存失败', failure));
      // One that differs without being newer leaves it to the tab that wrote it.
      else if (extra && extra.version > version) this.kept.drop(channel.getChannelKey());
    }
  }

  private unsaved(): Kept[] {
    return this.kept.all().filter(({ id }) => typeof id === 'string');
  }
}
