import { toast } from '../base/Components/Look/toast';
import { http } from '../base/Service/APIClient';
import { ZRApp } from '../base/Service/ZRApp';
import { logFailure, type RequestFailure } from '../base/Utils/Failure';
import { im } from '../im';
import { ConnectStatus, MessageTask, TaskStatus } from '../im/api';
import type { MediaMessageContent } from '../im/MessageContent';
import { LEAVES_WITHIN_MS } from '../im/Outbox';
import { AGAIN_AFTER_MS } from './untilHeard';

/** With a connection: then it is something else that keeps the file back. */
const PATIENCE_MS = 120_000;
/** Of a large file a single one may take longer than that. */
const LEAST_TRIES = 3;
/** What has left the page may wait so long in front of a slow line that several files share. */
const FILE_SILENCE_MS = 90_000;
/** Browsers keep six connections to a service, and everything else that the user does needs some, too. */
const MOST_AT_ONCE = 3;
/** Of a gateway whose service is away for a moment. */
const GATEWAY_ERRORS = [502, 503, 504];

/**
 * Brings a media message's file to the service and writes its path into the content. Without an answer it is tried
 * again, once there is a connection; like a text it doesn't wait for that forever.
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
    let path: string | undefined;
    let spent = 0;
    for (let tries = 1; ; tries += 1) {
      // Between two tries it lets others go ahead: it may wait for the line.
      path = await whenThereIsRoom(async () => {
        const began = performance.now();
        const path = await this.bring(file, extension || '');
        spent += performance.now() - began + AGAIN_AFTER_MS;
        return path;
      });
      const isOver = tries >= LEAST_TRIES && spent >= PATIENCE_MS;
      if (path || !this.isUnheard || isOver || !(await this.untilNextTry(file))) break;
    }
    if (path && !this.isCancelled()) content.remoteUrl = path;
    this.end(path ? TaskStatus.success : TaskStatus.fail);
  }

  /** Waits for the connection, too. Resolves with whether another try makes sense. */
  private async untilNextTry(file: Blob): Promise<boolean> {
    const began = Date.now();
    do {
      // The browser gives up on one that was changed or deleted since it was chosen, as if the line were broken.
      if (!(await isReadable(file))) {
        if (!this.isCancelled()) toast.error(`${nameOf(file)}已被修改或删除，请重新选择后发送`);
        return false;
      }
      await new Promise((resolve) => setTimeout(resolve, AGAIN_AFTER_MS));
      if (this.isCancelled() || Date.now() - began > LEAVES_WITHIN_MS) return false;
    } while (im.connectManager.status !== ConnectStatus.Connected);
    return true;
  }

  /** An address is good for one try. */
  private async bring(file: Blob, extension: string): Promise<string | undefined> {
    this.isUnheard = false;
    // While it waited for its turn.
    if (this.isCancelled()) return undefined;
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
        timeout: FILE_SILENCE_MS,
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

let leaving = 0;
const waiting: (() => void)[] = [];

/** Runs at once if there is room, else after those that came before. */
async function whenThereIsRoom<T>(work: () => Promise<T>): Promise<T> {
  if (leaving < MOST_AT_ONCE) leaving += 1;
  else await new Promise<void>((begin) => waiting.push(begin));
  try {
    return await work();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else leaving -= 1;
  }
}

async function isReadable(file: Blob): Promise<boolean> {
  try {
    await file.slice(0, 1).arrayBuffer();
    return true;
  } catch {
    return false;
  }
}

const nameOf = (file: Blob) => (file instanceof File ? `“${file.name}”` : '文件');

function randomName(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  return Array.from(bytes, (byte) => '0123456789ABCDEF'[byte % 16]).join('');
}
