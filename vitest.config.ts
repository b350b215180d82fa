import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{src,service,desktop,download}/**/*.test.{ts,tsx}'],
    environment: 'node',
  },
});
