import { http } from '../base/Service/APIClient';
import { ZRApp } from '../base/Service/ZRApp';
import { logFailure, type RequestFailure } from '../base/Utils/Failure';
import { im } from '../im';
import { ConnectStatus, MessageTask, TaskStatus } from '../im/api';
import type { MediaMessageContent } from '../im/MessageContent';
import { AGAIN_AFTER_MS } from './untilHeard';

/** Two minutes with a connection: then it is something else, such as a file that was deleted meanwhile. */
const MOST_TRIES = 120_000 / AGAIN_AFTER_MS;
/** Of a gateway whose service is away for a moment. */
const GATEWAY_ERRORS = [502, 503, 504];

/**
 * Brings a media message's file to the service and writes its path into the content. Without an answer it is tried
 * again, once there is a connection.
 */
export class MediaUploadTask extends MessageTask {
  private readonly name = randomName();
  private readonly aborter = new AbortController();
  private sent = 0;
  private isUnheard = false;

  async start(): Promise<void> {
    const content = this.message.content as MediaMessageContent;
    const { file, extension, remoteUrl } = content;
    if (!file) {
      console.warn('多媒体消息不存在附件！');
      this.end(remoteUrl ? TaskStatus.success : TaskStatus.fail);
      return;
    }
    let path = await this.bring(file, extension || '');
    for (let tries = 1; !path && this.isUnheard && tries < MOST_TRIES; ) {
      await new Promise((resolve) => setTimeout(resolve, AGAIN_AFTER_MS));
      if (this.isCancelled()) return;
      if (im.connectManager.status !== ConnectStatus.Connected) continue;
      tries += 1;
      path = await this.bring(file, extension || '');
    }
    if (path && !this.isCancelled()) content.remoteUrl = path;
    this.end(path ? TaskStatus.success : TaskStatus.fail);
  }

  /** An address is good for one try. */
  private async bring(file: Blob, extension: string): Promise<string | undefined> {
    this.isUnheard = false;
    const address = await this.requestAddress(extension);
    // Cancelled while the address was on its way.
    return address && !this.isCancelled() ? this.sendFile(address, file) : undefined;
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
      this.failed('获取上传地址失败！', failure);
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
      this.failed('文件上传失败！->', failure);
    }
    return undefined;
  }

  private failed(text: string, failure: unknown): void {
    if (this.isCancelled()) return;
    const { status } = failure as RequestFailure;
    this.isUnheard = status === undefined || GATEWAY_ERRORS.includes(status);
    logFailure(text, failure);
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
