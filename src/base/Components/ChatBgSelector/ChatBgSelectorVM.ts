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
  loading = true;
  loadFailed = false;
  /** A picture from the computer is being read. */
  importing = false;
  mode: ChatBgMode = 'follow_account';
  url = '';
  private loads = 0;
  /** Raised to drop the picture that is being read. */
  private imports = 0;
  private unsubscribe?: () => void;

  constructor(private readonly channel: Channel) {
    super();
    this.readChoice();
  }

  override didMount(): void {
    this.unsubscribe = subscribeChatBg((channel) => {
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
    this.loads += 1;
    this.unsubscribe?.();
  }

  isSelected({ url }: Option): boolean {
    return this.mode === 'custom' && this.url === url;
  }

  async loadOptions(): Promise<void> {
    this.loads += 1;
    const load = this.loads;
    this.loading = true;
    this.loadFailed = false;
    this.notifyListener();
    let options: Option[] = [];
    let failed = false;
    try {
      const presets = await fetchChatBgList();
      options = presets
        .map(({ url, cover }) => ({ url: addressOf(url), cover: addressOf(cover || url) }))
        .filter(({ url }) => url);
    } catch {
      failed = true;
    }
    if (load !== this.loads) return;
    this.options = options;
    this.loadFailed = failed;
    this.loading = false;
    this.notifyListener();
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
    const { imports } = this;
    this.importing = true;
    this.notifyListener();
    try {
      const picture = await readPicture(file);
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
