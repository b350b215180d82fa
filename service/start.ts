/** What `npm start` and `npm run dev` run. */
import { randomInt } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { engines } from '../package.json';
import { startService } from './main.ts';
import { pageIsOld } from './pageIsOld.ts';
import { LARGE_ACCOUNT } from './seed/large.ts';
import { people } from './seed/people.ts';
import { writeNew } from './store/writeNew.ts';

/**
 * Taken from this file's own place, so the working directory doesn't matter.
 */
const project = fileURLToPath(new URL('..', import.meta.url));
const develop = process.argv.includes('--dev');
/**
 * An empty PORT also means 3000. Text that is no number becomes NaN and is refused below.
 */
const port = Number(process.env.PORT || 3000);
const dataDir = resolve(project, process.env.DATA_DIR || '.data');
const dist = join(project, 'dist');

const [present, needed] = [process.versions.node, engines.node.replace('>=', '')];
// Numeric comparison puts 9.0.0 before 22.0.0; as plain text it would come after.
if (present.localeCompare(needed, 'en', { numeric: true }) < 0)
  fail(`Corvale needs Node.js ${needed} or newer, and this is ${present}.`);

if (!Number.isInteger(port) || port < 1 || port > 65_535)
  fail(`PORT must be a number up to 65535, not "${process.env.PORT}".`);

// Checked before the build, so that a taken port is reported without waiting for one.
if (!(await isFree(port))) {
  const next = port + 1;
  const command = develop ? 'npm run dev' : 'npm start';
  fail(
    `Port ${port} is taken. Stop what listens there, or choose another: PORT=${next} DATA_DIR=.data-${next} ${command}`,
  );
}

if (!develop && pageIsOld(project)) {
  console.log('Building the page ...');
  try {
    // Loaded only when a build is due, and inside the try, so that a failing import is handled
    // like a failing build.
    const { build } = await import('vite');
    await build({ root: project, logLevel: 'warn' });
  } catch (error) {
    const reason = `The page can't be built: ${(error as Error).message}`;
    // Whoever installed it may not let this user write here. What this build has begun to write is no page yet.
    if (!existsSync(join(dist, 'index.html')) || !pageIsOld(project)) fail(reason);
    // Reached only when an index.html exists and still counts as old, which means the failed build
    // hasn't replaced it.
    console.error(`${reason}\nThe one that was built before is used.`);
  }
}

try {
  mkdirSync(dataDir, { recursive: true });
} catch (error) {
  fail(`The data folder can't be made: ${(error as Error).message}. Choose another with DATA_DIR.`);
}

/**
 * Must come after the folder is made, since a new password is written into it. One from the
 * environment is used as it is and not stored.
 */
const password = process.env.CORVALE_PASSWORD || keptPassword();

const service = await startService({
  dataDir,
  port,
  password,
  large: !!process.env.LARGE,
  samples: 'all',
  living: true,
  page: develop ? { source: project } : { built: dist },
  announceCode: (phone, code) => console.log(`Login code for ${phone}: ${code}`),
}).catch(refuse);

/**
 * Any text that isn't empty switches this on, even "0".
 */
const accounts = process.env.LARGE ? [LARGE_ACCOUNT, ...people] : people;
console.log(`
Corvale is ready: http://localhost:${port}

Log in with the password ${service.password} as any of these:
${accounts.map(({ name, phone }) => `  ${phone}  ${name}`).join('\n')}

${service.errands.map(({ title, address }) => `${title}: ${address}\n`).join('')}
Two people at once: open the second in a private window, or under http://localhost:${port}/?sid=2
Press Ctrl+C to stop. Data: ${dataDir}
`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // The handler goes after its first signal, so a second Ctrl+C ends the process without waiting
  // for the stop.
  process.once(signal, () => void service.stop().then(() => process.exit(0)));
}

/** Browsers take "localhost" for either address, and whatever listens on the other one would answer in our place. */
async function isFree(port: number): Promise<boolean> {
  const taken = await Promise.all(['127.0.0.1', '::1'].map((host) => isTaken(port, host)));
  return !taken.includes(true);
}

function isTaken(port: number, host: string): Promise<boolean> {
  return new Promise((resolve) => {
    // Trying to listen is the test: only EADDRINUSE counts as taken, so a machine without ::1
    // still passes.
    const probe = createServer();
    // Not every machine has both.
    probe.once('error', ({ code }: NodeJS.ErrnoException) => resolve(code === 'EADDRINUSE'));
    // Answers once the probe has closed, so that it doesn't hold the port when the service wants
    // it.
    probe.listen(port, host, () => probe.close(() => resolve(false)));
  });
}

/** The password of the sample accounts: drawn once for each data folder, readable by its owner only. */
function keptPassword(): string {
  const file = join(dataDir, 'password');
  if (existsSync(file)) {
    // Trimmed because the file is written with a line break at its end, which is no part of the
    // password.
    const kept = readFileSync(file, 'utf8').trim();
    if (!kept) fail(`${file} is empty. Delete it to get a new password, or write one of your own into it.`);
    return kept;
  }
  // Without i, l, o, 0 and 1, which are easily mistaken for each other. That leaves 31 characters,
  // and randomInt gives 0 to 30.
  const letters = 'abcdefghjkmnpqrstuvwxyz23456789';
  const password = Array.from({ length: 10 }, () => letters[randomInt(letters.length)]).join('');
  try {
    writeNew(file, `${password}\n`, 0o600);
  } catch (error) {
    // Ends the process, so a password that couldn't be stored is never returned.
    refuse(error as Error);
  }
  return password;
}

/**
 * Serves both the start of the service and the writing of the password. Errors other than a full
 * disk are told in their own words.
 */
function refuse({ code, message }: NodeJS.ErrnoException): never {
  const full = `The disk is full, so nothing can be kept in ${dataDir}. Make room there, or choose another folder with DATA_DIR.`;
  fail(code === 'ENOSPC' ? full : message);
}

/**
 * Callers rely on this not returning: the checks above have no other way to keep the lines after
 * them from running.
 */
function fail(reason: string): never {
  console.error(reason);
  process.exit(1);
}
