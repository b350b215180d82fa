import { afterAll } from 'vitest';

// React draws in steps of its own. What a test's last act set off must end while there still is a document.
afterAll(async () => {
  if (typeof document === 'undefined') return;
  for (let step = 0; step < 5; step++) await new Promise((resolve) => setTimeout(resolve, 10));
});
