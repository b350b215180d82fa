import { randomBytes } from 'node:crypto';
import { createWriteStream, mkdirSync } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { extensionOf, HEAD_BYTES } from './fileTypes.ts';

/** Uploaded files. The service names each one itself, unguessably, since files are read without a login. */
export class Files {
  constructor(readonly folder: string) {
    mkdirSync(folder, { recursive: true });
  }

  /** Keeps what the stream brings and gives the name under which it can be read. */
  async save(source: Readable): Promise<string> {
    const id = randomBytes(16).toString('hex');
    const draft = join(this.folder, `${id}.part`);
    try {
      await pipeline(source, createWriteStream(draft, { flags: 'wx', mode: 0o600 }));
      const name = `${id}.${extensionOf(await headOf(draft))}`;
      await rename(draft, join(this.folder, name));
      return name;
    } catch (error) {
      await rm(draft, { force: true });
      throw error;
    }
  }

  remove(name: string): Promise<void> {
    return rm(join(this.folder, name), { force: true });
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
