import { resolve } from 'node:path';

/**
 * For `test.use`: the page with the halls, which not everybody gets yet, and sample halls to open in it. Build it
 * with `VITE_HALLS=1 npx vite build --outDir dist-halls`.
 */
export const withHalls = {
  serviceOptions: { page: { built: resolve('dist-halls') }, samples: ['hall'] },
};
