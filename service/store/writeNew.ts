import { rmSync, writeFileSync } from 'node:fs';

/** A file that is there whole or not at all: a full disk would leave an empty one behind. */
export function writeNew(path: string, text: string, mode?: number): void {
  try {
    writeFileSync(path, text, { mode });
  } catch (error) {
    rmSync(path, { force: true });
    throw error;
  }
}
