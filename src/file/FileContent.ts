/*
 * Carries a file message between a local `File` and its JSON form. The constructor takes name,
 * size and extension from the file, `encodeJSON` writes size, name and url, and `decodeJSON` reads
 * those three back. Without a file it starts with an empty name and size 0, ready to be decoded
 * into.
 */
import { MessageContentTypeConst } from '../base/Service/Const';
import { FileHelper } from '../base/Utils/FileHelper';
import { numberOf, payloadText } from '../base/Utils/jsonValues';
import { plainLine } from '../base/Utils/plainLine';
import { MediaMessageContent } from '../im/MessageContent';

/** A file of any kind. */
export class FileContent extends MediaMessageContent {
  name: string;
  /** In bytes. */
  size: number;

  constructor(file?: File) {
    super();
    this.file = file;
    this.name = file?.name ?? '';
    this.size = file?.size ?? 0;
    this.extension = FileHelper.getFileExt(this.name);
  }

  get contentType(): number {
    return MessageContentTypeConst.file;
  }

  /**
   * Another name for `remoteUrl`, so a value set through either is what `encodeJSON` sends.
   */
  get url(): string {
    return this.remoteUrl;
  }
  set url(path: string) {
    this.remoteUrl = path;
  }

  override get conversationDigest(): string {
    return '[文件]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.url = payloadText(payload.url);
    this.name = plainLine(payloadText(payload.name));
    this.size = numberOf(payload.size);
  }

  override encodeJSON(): Record<string, unknown> {
    return { size: this.size, name: this.name, url: this.url };
  }
}
