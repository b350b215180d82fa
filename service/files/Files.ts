import { randomBytes } from 'node:crypto';
import { createWriteStream, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { open, rename, rm, stat } from 'node:fs/promises';
import { dirname, join, posix } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { DailyLimit } from '../DailyLimit.ts';
import { extensionOf, HEAD_BYTES } from './fileTypes.ts';

export interface StoredFile {
  /** Below the folder of files, with "/" between its parts. */
  path: string;
  /** On this disk. */
  place: string;
  bytes: number;
}

/** Uploaded files. The service names each one itself, unguessably, since files are read without a login. */
export class Files {
  constructor(
    readonly folder: string,
    readonly received: DailyLimit,
  ) {
    mkdirSync(folder, { recursive: true });
    // Of uploads that ended with an earlier service.
    const drafts = readdirSync(folder, { recursive: true }).filter((path) =>
      path.toString().endsWith('.part'),
    );
    for (const path of drafts) rmSync(join(folder, path.toString()), { force: true });
  }

  /** Keeps what the stream brings. */
  async save(source: Readable, folder = ''): Promise<StoredFile> {
    const id = randomBytes(16).toString('hex');
    mkdirSync(join(this.folder, folder), { recursive: true });
    const draft = join(this.folder, folder, `${id}.part`);
    try {
      await pipeline(source, createWriteStream(draft, { flags: 'wx', mode: 0o600 }));
      const path = posix.join(folder, `${id}.${extensionOf(await headOf(draft))}`);
      const place = join(this.folder, path);
      await rename(draft, place);
      return { path, place, bytes: (await stat(place)).size };
    } catch (error) {
      await rm(draft, { force: true });
      throw error;
    }
  }

  /** A file that the service makes itself, such as its sample pictures. */
  write(path: string, content: string | Uint8Array): void {
    mkdirSync(dirname(join(this.folder, path)), { recursive: true });
    writeFileSync(join(this.folder, path), content);
  }

  remove(path: string): Promise<void> {
    return rm(join(this.folder, path), { force: true });
  }
}

async function headOf(path: string): Promise<Buffer> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
