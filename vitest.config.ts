import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{src,service,desktop,download,tools}/**/*.test.{ts,tsx}'],
    environment: 'node',
    setupFiles: ['tests/unitSetup.ts'],
    // Some start a whole service, on machines that may be busy.
    testTimeout: 20_000,
    hookTimeout: 30_000,
  },
});
