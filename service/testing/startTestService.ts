import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Control } from '../control/Control.ts';
import { type RunningService, type ServiceOptions, startService } from '../main.ts';
import { people, type SeedName } from '../seed/people.ts';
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
    const username = `0086${people.find((person) => person.name === name)!.phone}`;
    const guest = new Peer(running.address, '', '');
    const reply = await guest.ask('POST', 'user/login', {
      username,
      password: running.password,
      flag: 1,
      device: { device_id: 'peer', device_name: '', device_model: '' },
    });
    if (reply.status !== 200) throw new Error(`${name}: ${reply.body.msg}`);
    return new Peer(running.address, reply.body.uid, reply.body.token);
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
