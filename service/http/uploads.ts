import type { FastifyRequest } from 'fastify';
import { MOST_CHAT_FILE_MEGABYTES, tooLargeText } from '../../src/base/Utils/chatFiles.ts';
import type { Files, StoredFile } from '../files/Files.ts';
import { isPicture } from '../files/fileTypes.ts';
import { pictureSize } from '../files/pictureSize.ts';
import type { Service } from '../Service.ts';
import { Refusal } from './Refusal.ts';

/** One sort of files. */
export interface FileKind {
  /**
   * Where they lie below the folder of files. What lies below "preview/" is read by everybody who knows its
   * address, "file/" and the path; all else only through routes that check who asks.
   */
  folder: string;
  megabytes: number;
  /** Refuses a file for what it holds. */
  check?(file: ReceivedFile): void | Promise<void>;
}

export interface ReceivedFile extends StoredFile {
  /** The other fields of the form. */
  fields: Record<string, string>;
}

/** What stands behind GET file/upload for one `type`. */
export interface Upload extends FileKind {
  /** Refuses whoever may not upload, or not for the path that they name. */
  allow?(service: Service, uid: string, path: string): void;
  received?(service: Service, uid: string, file: ReceivedFile): void | Promise<void>;
}

/** Pictures, voices, films and files of chats, and avatars. */
export const chatFiles: FileKind = { folder: '', megabytes: MOST_CHAT_FILE_MEGABYTES };

/** Keeps the form's field "file". */
export async function receiveFile(
  request: FastifyRequest,
  files: Files,
  kind: FileKind,
): Promise<ReceivedFile> {
  if (!request.isMultipart()) throw new Refusal('没有收到文件');
  const most = kind.megabytes * 1024 * 1024;
  const { uid, headers } = request;
  const bytes = Number(headers['content-length'] ?? most);
  if (!files.received.allows(uid, bytes)) throw new Refusal('今天上传的文件过多，请明天再试');
  // Before it's here, since many may come at once.
  files.received.count(uid, bytes);
  let file: ReceivedFile | undefined;
  const fields: Record<string, string> = {};
  try {
    for await (const part of request.parts({ limits: { fileSize: most } })) {
      if (part.type === 'field') fields[part.fieldname] = String(part.value);
      else if (part.fieldname !== 'file' || file) part.file.resume();
      else {
        file = { ...(await files.save(part.file, kind.folder)), fields };
        if (part.file.truncated) throw new Refusal(tooLargeText(kind.megabytes));
      }
    }
    if (!file) throw new Refusal('没有收到文件');
    await kind.check?.(file);
    return file;
  } catch (error) {
    if (file) await files.remove(file.path);
    // Nothing of it stays, and on a bad line large files take many tries.
    files.received.count(uid, -bytes);
    throw error;
  }
}

/** Four bytes each in the memory of everybody who sees the picture, however small its file is. */
const MOST_PIXELS = 100_000_000;

/** For pictures that others see without asking for them. */
export async function checkPicture({ path, place }: StoredFile): Promise<void> {
  const size = isPicture(path) && (await pictureSize(place));
  if (!size) throw new Refusal('请选择图片文件');
  if (size[0] * size[1] > MOST_PIXELS) throw new Refusal('图片分辨率过大，请压缩后重试');
}

export async function receivePicture(request: FastifyRequest, files: Files): Promise<string> {
  return (await receiveFile(request, files, { ...chatFiles, check: checkPicture })).path;
}
