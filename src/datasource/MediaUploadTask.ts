import { http } from '../base/Service/APIClient';
import { ZRApp } from '../base/Service/ZRApp';
import { logFailure } from '../base/Utils/Failure';
import { MessageTask, TaskStatus } from '../im/api';
import type { MediaMessageContent } from '../im/MessageContent';

/** Brings a media message's file to the service and writes its path into the content. */
export class MediaUploadTask extends MessageTask {
  private readonly name = randomName();
  private readonly aborter = new AbortController();
  private sent = 0;

  async start(): Promise<void> {
    const content = this.message.content as MediaMessageContent;
    const { file, extension, remoteUrl } = content;
    if (!file) {
      console.warn('多媒体消息不存在附件！');
      this.end(remoteUrl ? TaskStatus.success : TaskStatus.fail);
      return;
    }
    const address = await this.requestAddress(extension || '');
    if (!address) {
      this.end(TaskStatus.fail);
      return;
    }
    // Cancelled while the address was on its way.
    if (this.isCancelled()) return;
    const path = await this.sendFile(address, file);
    if (path && !this.isCancelled()) content.remoteUrl = path;
    this.end(path ? TaskStatus.success : TaskStatus.fail);
  }

  suspend(): void {}

  resume(): void {}

  cancel(): void {
    this.status = TaskStatus.cancel;
    this.aborter.abort();
    this.update();
  }

  /** The part of the file that has been sent, from 0 to 1. */
  progress(): number {
    return this.sent;
  }

  getUUID(): string {
    return this.name;
  }

  private async requestAddress(extension: string): Promise<string | undefined> {
    const { channelID, channelType } = this.message.channel;
    const path = `/${channelType}/${channelID}/${this.name}${extension}`;
    try {
      const reply = await ZRApp.apiClient.get<{ url?: string } | undefined>('file/upload', {
        param: { path, type: 'chat' },
        signal: this.aborter.signal,
      });
      if (reply?.url) return reply.url;
      console.warn('获取上传地址失败！');
    } catch (failure) {
      if (!this.isCancelled()) logFailure('获取上传地址失败！', failure);
    }
    return undefined;
  }

  private async sendFile(address: string, file: Blob): Promise<string | undefined> {
    const form = new FormData();
    form.append('file', file);
    try {
      // The HTTP client names the content type itself, since the form's boundary belongs to it.
      const { data } = await http.post<{ path?: string } | undefined>(address, form, {
        signal: this.aborter.signal,
        onUploadProgress: ({ loaded, total }) => {
          if (this.isCancelled()) return;
          this.sent = total ? loaded / total : 0;
          this.update();
        },
      });
      if (data?.path) return data.path;
      console.warn('文件上传失败！->', '没有返回文件路径');
    } catch (failure) {
      if (!this.isCancelled()) logFailure('文件上传失败！->', failure);
    }
    return undefined;
  }

  private isCancelled(): boolean {
    return this.status === TaskStatus.cancel;
  }

  private end(status: TaskStatus): void {
    if (this.isCancelled()) return;
    this.status = status;
    this.update();
  }
}

function randomName(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  return Array.from(bytes, (byte) => '0123456789ABCDEF'[byte % 16]).join('');
}
