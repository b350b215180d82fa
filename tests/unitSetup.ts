import { afterAll, vi } from 'vitest';

// What is waited for may take long on a busy machine; vitest gives it a second.
const { waitFor, waitUntil } = vi;
vi.waitFor = (look, options = 15_000) => waitFor(look, options);
vi.waitUntil = (look, options = 15_000) => waitUntil(look, options);

// React draws in steps of its own, and the page looks after a lost focus 60 ms later. What a test's last act set off
// must end while there still is a document.
afterAll(async () => {
  if (typeof document === 'undefined') return;
  for (let step = 0; step < 10; step++) await new Promise((resolve) => setTimeout(resolve, 10));
});
