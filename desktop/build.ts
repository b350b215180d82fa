import { cp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, type InlineConfig } from 'vite';

const root = import.meta.dirname;
const common = { configFile: false, logLevel: 'warn', publicDir: false } satisfies InlineConfig;

/** One CommonJS file, with everything in it but the named packages. */
function bundle(entry: string, outDir: string, name: string, external: string[]) {
  return build({
    ...common,
    root,
    ssr: { noExternal: true, external },
    build: {
      ssr: entry,
      outDir,
      emptyOutDir: false,
      target: 'node22',
      rollupOptions: { external, output: { format: 'cjs', entryFileNames: `${name}.cjs` } },
    },
  });
}

/** The shell's own files: process, bridges and the page of the capture tool. */
export async function buildShell(outDir = join(root, 'dist/shell')): Promise<string> {
  await rm(outDir, { recursive: true, force: true });
  await Promise.all([
    bundle('main/main.ts', outDir, 'main', ['electron', 'electron-log/main', 'electron-updater']),
    // Bridges run in the sandbox, where nothing but the runtime can be imported.
    bundle('preload/preload.ts', outDir, 'preload', ['electron']),
    bundle('preload/capture.ts', outDir, 'capturePreload', ['electron']),
    build({
      ...common,
      root: join(root, 'capture'),
      base: './',
      build: { outDir: join(outDir, 'capture'), emptyOutDir: false, target: 'chrome140' },
    }),
  ]);
  return outDir;
}

/** Puts the built page beside the shell's files, where the shell looks for it. */
export async function placePage(built = join(root, '../dist')): Promise<void> {
  const place = join(root, 'dist/build');
  await rm(place, { recursive: true, force: true });
  const downloadPage = join(built, 'download');
  await cp(built, place, { recursive: true, filter: (source) => source !== downloadPage });
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await buildShell();
  await placePage();
}
