import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

const sources = ['src', 'public', 'download', 'index.html', 'vite.config.ts', 'package-lock.json'];

/** True when something that the page is built from has changed, or come here, since the last build. */
export function pageIsOld(project: string): boolean {
  const page = join(project, 'dist/index.html');
  if (!existsSync(page)) return true;
  const built = statSync(page).mtimeMs;
  const newer = (path: string): boolean => {
    const entry = statSync(path);
    // What is unpacked from an archive keeps the time at which it was written elsewhere.
    if (!entry.isDirectory()) return Math.max(entry.mtimeMs, entry.ctimeMs) > built;
    return readdirSync(path).some((name) => newer(join(path, name)));
  };
  return sources.some((name) => newer(join(project, name)));
}
