/*
 * Runs real services on sample data and talks to them as clients do. The first case takes one data
 * folder through three services in turn: one without halls, one that is killed after a write, and
 * one that must still know that write. The second starts at a fixed time just after New Year and
 * looks at what two people find first.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import type { HallCycleRuntimeContext } from '../../src/hall/core/records/runtime.ts';
import { logIn } from '../testing/logIn.ts';
import { Peer } from '../testing/Peer.ts';
import { startKillable } from '../testing/startKillable.ts';
import { startTestService, TEST_PASSWORD } from '../testing/startTestService.ts';
import { EVENING } from './sampleHalls.ts';

it('a data folder that has no halls yet gets them; a write outlives a killed service and is not repeated', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'corvale-test-'));
  const old = await startTestService({ dataDir });
  const before = await old.connect('阿鹿');
  // A change made before the halls arrive, to show at the end that adding them doesn't overwrite
  // the group.
  await before.ask('PUT', `groups/${EVENING}`, { name: '晚风' });
  await old.stop();

  const options = { dataDir, password: TEST_PASSWORD, samples: ['hall'] };
  const killed = await startKillable(options);
  const { uid, token } = await logIn(killed.address, '知夏', TEST_PASSWORD);
  // Replaced later: the restarted service has another address, while uid and token stay in use.
  let me = new Peer(killed.address, uid, token);
  const context = async () =>
    (await me.ask<HallCycleRuntimeContext>('GET', `hall/groups/${EVENING}/runtime-context`)).body;
  const { cycle_id, queue_version } = (await context()).booking_binding!.cycle!;
  // The request id and version are the same in both calls, so the second is a repetition and not a
  // new sign-up.
  const signUp = () =>
    me.ask('POST', `hall/groups/${EVENING}/queue-cycles/${cycle_id}/memberships`, {
      schema_version: 1,
      request_id: 'once',
      expected_version: queue_version,
    });
  const first = await signUp();
  expect(first.status).toBe(200);
  await killed.stop();

  const service = await startTestService(options);
  me = new Peer(service.address, uid, token);
  // Status and body must equal the first answer, although another process gives it.
  expect(await signUp()).toEqual(first);
  const cycle = (await context()).booking_binding!.cycle!;
  expect(cycle.memberships.filter((place) => place.uid === uid)).toHaveLength(1);
  expect((await me.ask('GET', `channels/${EVENING}/2`)).body.name).toBe('晚风');
  await service.stop();
  rmSync(dataDir, { recursive: true });
});

it('whoever looks around first finds an open hall with rules and numbers of their own, at the turn of a year too', async () => {
  const startAt = Date.parse('2027-01-01T00:20:00+08:00');
  const service = await startTestService({ samples: 'all', startAt });
  // January in Beijing time: 16:00 UTC is midnight at +08:00. The start at 00:20 is still 31
  // December in UTC, so months cut by UTC would miss it.
  const month = 'start_at=2026-12-31T16:00:00Z&end_at=2027-01-31T16:00:00Z';
  for (const name of ['知夏', '沈星野'] as const) {
    const me = await service.login(name);
    const get = async (path: string) => (await me.ask('GET', `hall/${path}`)).body;
    const [first] = (await get('data-center/groups')).items;
    const shown = await Promise.all([
      get(`groups/${first.group_no}/overview`),
      get(`groups/${first.group_no}/benefit-rules`),
      get(`data-center/groups/${first.group_no}/summaries?${month}`),
    ]);
    // The name is the message of a failure, to tell which of the two people it was.
    expect(shown, name).toMatchObject([
      { hall_enabled: true },
      { rules: expect.arrayContaining([expect.anything()]) },
      { items: [{ uid: me.uid }] },
    ]);
  }
  await service.stop();
});
