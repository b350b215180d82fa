import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const PATIENCE_MS = 3_000;

/**
 * Two services that write into one folder would ruin it. A lock left behind by a killed service counts for
 * nothing; one that is just ending is waited for.
 */
export async function lockFolder(folder: string): Promise<() => void> {
  mkdirSync(folder, { recursive: true });
  const file = join(folder, 'lock');
  const end = Date.now() + PATIENCE_MS;
  for (let owner = ownerOf(file); owner; owner = ownerOf(file)) {
    if (Date.now() > end) {
      throw new Error(
        `The data folder ${folder} is in use by another service (process ${owner}). If that is something else, delete ${file}.`,
      );
    }
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  writeFileSync(file, String(process.pid));
  return () => rmSync(file, { force: true });
}

/** The other living process that holds the folder, or 0. */
function ownerOf(file: string): number {
  try {
    const owner = Number(readFileSync(file, 'utf8'));
    if (!owner || owner === process.pid) return 0;
    process.kill(owner, 0);
    return owner;
  } catch {
    return 0;
  }
}
