import { cpSync } from 'node:fs';
import { join, resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

/** The download page is plain files and needs no build: it goes beside the app as it is. */
function withDownloadPage(): Plugin {
  let outDir = '';
  return {
    name: 'download-page',
    apply: 'build',
    configResolved: (config) => {
      outDir = resolve(config.root, config.build.outDir);
    },
    closeBundle: () => {
      cpSync('download', join(outDir, 'download'), {
        recursive: true,
        filter: (file) => !file.endsWith('.test.ts'),
      });
    },
  };
}

export default defineConfig({
  // The same build is opened from a web server and, in the desktop shell, as a local file.
  base: './',
  plugins: [react(), withDownloadPage()],
  build: { target: 'chrome120', chunkSizeWarningLimit: 1200 },
});
