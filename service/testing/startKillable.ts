import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import type { RunningService, ServiceOptions } from '../main.ts';

const script = fileURLToPath(new URL('./killable.ts', import.meta.url));

/** A service in a process of its own, which `stop` kills: it gets no time to close or write anything. */
export async function startKillable(options: ServiceOptions): Promise<RunningService> {
  const child = spawn(process.execPath, ['--import', 'tsx', script, JSON.stringify(options)], {
    stdio: 'pipe',
  });
  createInterface({ input: child.stderr }).on('line', (line) => console.error(line));
  const [address] = (await once(createInterface({ input: child.stdout }), 'line')) as [string];
  return {
    address,
    port: Number(new URL(address).port),
    password: options.password,
    errands: [],
    async stop() {
      const gone = once(child, 'exit');
      child.kill('SIGKILL');
      await gone;
    },
  };
}
