import { constants, copyFileSync, linkSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { writeNew } from './writeNew.ts';

const PATIENCE_MS = 3_000;

/**
 * Two services that write into one folder would ruin it. A lock left behind by a killed service counts for
 * nothing; one that is just ending is waited for.
 */
export async function lockFolder(folder: string): Promise<() => void> {
  mkdirSync(folder, { recursive: true });
  const file = join(folder, 'lock');
  const own = join(folder, `lock-${process.pid}-${Math.random().toString(36).slice(2)}`);
  writeNew(own, `${process.pid} ${startOf(process.pid)}`);
  try {
    const end = Date.now() + PATIENCE_MS;
    while (!place(own, file)) {
      const owner = ownerOf(file);
      if (!owner) removeDead(file, `${own}-dead`);
      else if (Date.now() < end) await new Promise((resolve) => setTimeout(resolve, 100));
      else {
        throw new Error(
          `The data folder ${folder} is in use by another service (process ${owner}). If that is something else, delete ${file}.`,
        );
      }
    }
  } finally {
    rmSync(own);
  }
  return () => rmSync(file, { force: true });
}

/** Of several that start at once, only one can give its file that name. */
function place(own: string, file: string): boolean {
  try {
    linkSync(own, file);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
  }
  // Not every disk knows links.
  copyFileSync(own, file, constants.COPYFILE_EXCL);
  return true;
}

/** The living process that holds the folder, or 0. */
function ownerOf(file: string): number {
  let text = '';
  tryTo(() => {
    text = readFileSync(file, 'utf8');
  });
  const [owner = 0, start] = text.split(' ').map(Number);
  if (!owner) return 0;
  if (start) return startOf(owner) === start ? owner : 0;
  return owner !== process.pid && tryTo(() => process.kill(owner, 0)) ? owner : 0;
}

/** Another service may have done so a moment ago, and have put its own lock there. */
function removeDead(file: string, aside: string): void {
  if (!tryTo(() => renameSync(file, aside))) return;
  if (ownerOf(aside)) tryTo(() => place(aside, file));
  rmSync(aside);
}

/**
 * When a process has started, since after a reboot its number belongs to another. 0 where the system doesn't
 * tell: then the number has to do.
 */
function startOf(pid: number): number {
  let stat = '';
  tryTo(() => {
    stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
  });
  // The name before it may hold anything.
  return Number(stat.slice(stat.lastIndexOf(')') + 2).split(' ')[19] ?? 0);
}

function tryTo(step: () => void): boolean {
  try {
    step();
    return true;
  } catch {
    return false;
  }
}
