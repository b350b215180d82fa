import { people, type SeedName } from '../seed/people.ts';
import { Peer } from './Peer.ts';

/** The service's reply to a login. */
export interface Login {
  uid: string;
  token: string;
  [field: string]: unknown;
}

/** Logs one of the sample people in, as a device of theirs would; an earlier login of theirs ends. */
export async function logIn(address: string, name: SeedName, password: string): Promise<Login> {
  const { phone } = people.find((person) => person.name === name)!;
  const { status, body } = await new Peer(address, '', '').ask<Login>('POST', 'user/login', {
    username: `0086${phone}`,
    password,
    flag: 1,
    device: { device_id: `test-${phone}`, device_name: 'test', device_model: 'test' },
  });
  if (status !== 200) throw new Error(`Login of ${name} failed: ${body.msg}`);
  return body;
}
