/** `npm test`: everything that must hold before a change lands, in the order that fails fastest. */
import { spawnSync } from 'node:child_process';
import { ensureChromium } from './chromium.ts';

const steps: [name: string, command: string][] = [
  ['types', 'npx tsc --noEmit'],
  ['types of the desktop shell', 'npm --prefix desktop install && npm --prefix desktop run types'],
  ['lint and format', 'npm run -s lint'],
  ['unit tests', 'npx vitest run'],
  ['build', 'npx vite build'],
  ['browser tests', 'npx playwright test'],
];

const chromium = ensureChromium();
const env = { ...process.env, CHROMIUM: chromium };
for (const [name, command] of steps) {
  const start = Date.now();
  console.log(`\n== ${name}`);
  const { status } = spawnSync(command, { shell: true, stdio: 'inherit', env });
  const seconds = ((Date.now() - start) / 1000).toFixed(1);
  if (status !== 0) {
    console.error(`\n== ${name}: failed after ${seconds} s`);
    process.exit(status ?? 1);
  }
  console.log(`== ${name}: ${seconds} s`);
}
