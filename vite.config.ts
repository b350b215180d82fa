import { cpSync, readFileSync } from 'node:fs';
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

/**
 * The animation runtime is big and seldom needed: the page loads it when the first animation plays, from
 * files that stay as their package has them.
 */
function withAnimationRuntime(): Plugin {
  const files = ['libpag.min.js', 'libpag.wasm'];
  const source = resolve('node_modules/libpag/lib');
  let outDir = '';
  return {
    name: 'animation-runtime',
    configResolved: (config) => {
      outDir = resolve(config.root, config.build.outDir);
    },
    configureServer: (server) => {
      server.middlewares.use('/vendor', (request, response, next) => {
        const file = files.find((name) => request.url === `/${name}`);
        if (!file) return next();
        response.setHeader('content-type', file.endsWith('.wasm') ? 'application/wasm' : 'text/javascript');
        response.end(readFileSync(join(source, file)));
      });
    },
    writeBundle: () => {
      for (const file of files) cpSync(join(source, file), join(outDir, 'vendor', file));
      cpSync(join(source, '../LICENSE.txt'), join(outDir, 'vendor/LICENSE.txt'));
    },
  };
}

export default defineConfig({
  // The same build is opened from a web server and, in the desktop shell, from a scheme of its own.
  base: './',
  plugins: [react(), withDownloadPage(), withAnimationRuntime()],
  build: {
    target: 'chrome120',
    cssTarget: ['chrome120', 'safari17.5'],
    chunkSizeWarningLimit: 750,
    license: { fileName: 'licenses.md' },
  },
});
