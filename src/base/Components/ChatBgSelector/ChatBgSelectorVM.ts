/*
 * Keeps the state behind the background chooser and carries out its choices. A choice is written
 * through the ChatBg service, and mode and url are read back from there, at construction and on
 * notices to the subscription made in didMount. A file goes through handleFile, readPicture and
 * apply, and so ends in the same store step as a preset. The counter imports ties a read to the
 * moment it began: a newer file, a choice for this chat or leaving the page raises it, and the
 * late result is dropped.
 */
import type { Channel } from '../../../im/Channel';
import {
  type ChatBgMode,
  fetchChatBgList,
  getChatBg,
  getChatBgMode,
  setChatBg,
  setChatBgMode,
  subscribeChatBg,
} from '../../Service/ChatBg';
import { LatestRead } from '../../Service/LatestRead';
import { ProviderListener } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { webAddress } from '../../Utils/openPage';
import { toast } from '../Look/toast';
import { readPicture } from './readPicture';

/** A picture to choose, with addresses that stay right wherever they are used. */
interface Option {
  url: string;
  cover: string;
}

export class ChatBgSelectorVM extends ProviderListener {
  options: Option[] = [];
  readonly reading = new LatestRead(() => this.notifyListener());
  /** A picture from the computer is being read. */
  importing = false;
  mode: ChatBgMode = 'follow_account';
  url = '';
  /** Raised to drop the picture that is being read. */
  private imports = 0;
  private unsubscribe?: () => void;

  constructor(private readonly channel: Channel) {
    super();
    this.readChoice();
  }

  override didMount(): void {
    this.unsubscribe = subscribeChatBg((channel) => {
      // A notice without a channel concerns this chat too: the choice is read again, but a picture
      // still being read goes on.
      if (channel && !channel.isEqual(this.channel)) return;
      // Whoever has chosen for this chat meanwhile was later than the picture that is still being read.
      if (channel) this.cancelUpload();
      this.readChoice();
      this.notifyListener();
    });
    this.loadOptions();
  }

  override didUnMount(): void {
    this.cancelUpload();
    this.reading.drop();
    this.unsubscribe?.();
  }

  isSelected({ url }: Option): boolean {
    return this.mode === 'custom' && this.url === url;
  }

  async loadOptions(): Promise<void> {
    const take = (presets: Awaited<ReturnType<typeof fetchChatBgList>>) => {
      // A preset without a cover shows the picture itself, and one that gets no address is left
      // out, since it could not be applied.
      this.options = presets
        .map(({ url, cover }) => ({ url: addressOf(url), cover: addressOf(cover || url) }))
        .filter(({ url }) => url);
    };
    await this.reading.run(fetchChatBgList, take, () => '预置背景加载失败，仍可使用本地图片。');
  }

  apply(url: string): void {
    this.choose(
      () => setChatBg(this.channel, url),
      '聊天背景已更新',
      '背景保存失败，请检查浏览器存储空间后重试',
    );
  }

  applyMode(mode: 'system_default' | 'follow_account'): void {
    const done = mode === 'follow_account' ? '已跟随账号装扮背景' : '已恢复系统默认背景';
    this.choose(() => setChatBgMode(this.channel, mode), done, '背景设置保存失败');
  }

  async handleFile(file: File): Promise<void> {
    this.cancelUpload();
    if (!file.type.startsWith('image/')) {
      toast.error('请选择图片文件');
      return;
    }
    // Taken after cancelUpload has raised the counter. With two files in a row the first read
    // holds 1 and the second 2, so the first finds 2 when it ends and is ignored.
    const { imports } = this;
    this.importing = true;
    this.notifyListener();
    try {
      const picture = await readPicture(file);
      // Ends the import as well, since apply goes through choose and cancelUpload.
      if (imports === this.imports) this.apply(picture);
    } catch {
      if (imports !== this.imports) return;
      this.cancelUpload();
      toast.error('图片读取失败，请重新选择');
    }
  }

  cancelUpload(): void {
    this.imports += 1;
    if (!this.importing) return;
    this.importing = false;
    this.notifyListener();
  }

  private choose(store: () => void, done: string, failed: string): void {
    // Done before storing, so the import is over even when the store step throws.
    this.cancelUpload();
    try {
      store();
    } catch {
      toast.error(failed);
      return;
    }
    toast.success(done);
  }

  private readChoice(): void {
    this.mode = getChatBgMode(this.channel);
    this.url = getChatBg(this.channel);
  }
}

/** Whole addresses, since a stored one is compared, and used where relative ones would lead elsewhere. */
function addressOf(path: string): string {
  return webAddress(ZRApp.dataSource.commonDataSource.getImageURL(path)) ?? '';
}
