/*
 * Runs the service as a child process in a temporary project whose page build must fail, and
 * checks that the page built earlier is served. The port is picked first and handed over through
 * the environment, then the child's output is read until it reports that it is ready. Whatever the
 * outcome, the child is killed before its folder is removed.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, it } from 'vitest';

/**
 * Port 0 lets the system pick a free one. The probe is closed before the number is returned,
 * because the service exits when its port is taken.
 */
async function freePort(): Promise<number> {
  const probe = createServer().listen(0);
  await once(probe, 'listening');
  const { port } = probe.address() as { port: number };
  await new Promise((done) => probe.close(done));
  return port;
}

it('starts with the page that is there when a newer one can’t be built', async () => {
  const project = mkdtempSync(join(tmpdir(), 'corvale-installed-'));
  const at = (name: string) => join(project, name);
  const sources = ['src', 'desktop', 'public', 'download', 'package.json', 'package-lock.json'];
  for (const name of ['node_modules', ...sources]) symlinkSync(resolve(name), at(name));
  // Its own place tells the service where the page is.
  cpSync('service', at('service'), { recursive: true });
  writeFileSync(at('vite.config.ts'), 'throw new Error("EACCES")');
  writeFileSync(at('index.html'), 'newer');
  mkdirSync(at('dist'));
  writeFileSync(at('dist/index.html'), 'built before');
  // Dated 1970, so that it is older than the index.html just written and a build is tried.
  utimesSync(at('dist/index.html'), 0, 0);
  const port = await freePort();
  const env = { ...process.env, PORT: String(port), DATA_DIR: at('data') };
  const child = spawn(process.execPath, ['--import', 'tsx', 'service/start.ts'], { cwd: project, env });
  // Listens from the start, so that an exit before the kill isn't missed and the wait below can't
  // hang.
  const gone = once(child, 'exit');
  try {
    const said: string[] = [];
    // If the child exits early, its output ends and so does this loop; the check of the last line
    // then fails.
    for await (const line of createInterface({ input: child.stdout })) {
      said.push(line);
      if (line.startsWith('Corvale is ready')) break;
    }
    expect(said.at(-1)).toContain(`:${port}`);
    expect(await (await fetch(`http://localhost:${port}/`)).text()).toBe('built before');
  } finally {
    child.kill('SIGKILL');
    await gone;
    rmSync(project, { recursive: true });
  }
});
