import { cpus } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';

const STEP_MS = 300;
const LONGEST_MS = 60_000;

function times(): { idle: number; all: number } {
  let [idle, all] = [0, 0];
  for (const { times } of cpus()) {
    idle += times.idle;
    all += times.idle + times.user + times.nice + times.sys + times.irq;
  }
  return { idle, all };
}

/** Waits until the machine is nearly idle: other work slows a page by half or more. False when it never was. */
export async function quiet(): Promise<boolean> {
  for (let waited = 0; waited < LONGEST_MS; waited += STEP_MS) {
    const before = times();
    await wait(STEP_MS);
    const after = times();
    if ((after.idle - before.idle) / (after.all - before.all) >= 0.95) return true;
  }
  return false;
}
