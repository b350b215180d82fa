import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Control } from '../control/Control.ts';
import { type RunningService, type ServiceOptions, startService } from '../main.ts';
import type { SeedName } from '../seed/people.ts';
import { logIn } from './logIn.ts';
import { Peer } from './Peer.ts';

export const TEST_PASSWORD = 'test-password-1';

export interface TestService extends RunningService {
  control: Control;
  dataDir: string;
  /** The last code "sent" to a phone, without its zone. */
  codeOf(phone: string): string;
  /** Logs one of the sample people in; an earlier login of theirs ends. */
  login(name: SeedName): Promise<Peer>;
  /** The same with an open connection. */
  connect(name: SeedName): Promise<Peer>;
}

/** A fresh service on a free port with a folder of its own, which `stop` removes. */
export async function startTestService(options: Partial<ServiceOptions> = {}): Promise<TestService> {
  const dataDir = options.dataDir ?? mkdtempSync(join(tmpdir(), 'corvale-test-'));
  const codes = new Map<string, string>();
  const running = await startService({
    password: TEST_PASSWORD,
    controlled: true,
    announceCode: (phone, code) => codes.set(phone.slice(4), code),
    ...options,
    dataDir,
  });
  const login = async (name: SeedName) => {
    const { uid, token } = await logIn(running.address, name, running.password);
    return new Peer(running.address, uid, token);
  };
  return {
    ...running,
    control: running.control!,
    dataDir,
    codeOf: (phone) => codes.get(phone) ?? '',
    login,
    async connect(name) {
      const peer = await login(name);
      await peer.connect();
      return peer;
    },
    async stop() {
      await running.stop();
      if (!options.dataDir) rmSync(dataDir, { recursive: true, force: true });
    },
  };
}
