/*
 * Plays one long morning at the sample hall through its HTTP interface, with a clock that the
 * tests move by hand. All tests share one service, so each begins with the members, settings and
 * time that the one before left, and they must run in this order. The helpers read the current
 * versions just before they write, and `places` turns a lineup into short strings that the
 * expectations compare in order.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { HallCycleRuntimeContext } from '../../src/hall/core/records/runtime.ts';
import type { HallGroupSettings } from '../../src/hall/core/records/settings.ts';
import { uidOf } from '../seed/people.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { taskValuesOf } from './defaults.ts';
import { PRACTICE } from './sampleHalls.ts';

const MINUTE = 60_000;

/**
 * Started once for all tests: nothing resets the lineup or the clock between them.
 */
let service: TestService;
let owner: Peer;
beforeAll(async () => {
  // Half an hour before the three hours of the morning that nobody hosts yet.
  const startAt = Date.parse('2026-11-02T05:30:00+08:00');
  service = await startTestService({ samples: ['hall'], startAt });
  owner = await service.login('知夏');
});
afterAll(() => service.stop());

/**
 * Makes each write a request of its own: `r1`, `r2` and so on. With a repeated id, a write could
 * be taken for the one before.
 */
let requests = 0;
const write = (peer: Peer, method: string, path: string, body: object = {}) =>
  peer.ask(method, `hall/groups/${PRACTICE}/${path}`, {
    schema_version: 1,
    request_id: `r${++requests}`,
    ...body,
  });
const settings = async () =>
  (await owner.ask<HallGroupSettings>('GET', `hall/groups/${PRACTICE}/settings`)).body;
/**
 * Reads the settings first, because an update must name the version that it is based on, and
 * earlier changes have moved it.
 */
const change = async (changes: object) =>
  write(owner, 'PUT', 'settings/queue', { base_version: (await settings()).queue.version, changes });
const context = async () =>
  (await owner.ask<HallCycleRuntimeContext>('GET', `hall/groups/${PRACTICE}/runtime-context`)).body;
/**
 * Gives each place as name and kind, in lineup order. `source_kind` wins where it is set, so
 * somebody who signed up as normal can show as `speed`. Without a binding or a cycle it throws,
 * which fails the test.
 */
async function places(which: 'serving' | 'booking') {
  const { memberships } = (await context())[`${which}_binding`]!.cycle!;
  return memberships.map((place) => `${place.display_name} ${place.source_kind || place.entry_kind}`);
}
/**
 * Signs up for the cycle that is open for booking and expects success. Without a task value the
 * entry is `normal`; with one, such as `2.00`, it is a `task`. The queue version is read anew each
 * time, so several people can join one after another.
 */
async function join(peer: Peer, task_value = '') {
  const { cycle_id, queue_version } = (await context()).booking_binding!.cycle!;
  const entry_kind = task_value ? 'task' : 'normal';
  const body = { expected_version: queue_version, entry_kind, task_value };
  expect((await write(peer, 'POST', `queue-cycles/${cycle_id}/memberships`, body)).status).toBe(200);
}

// Minutes count from midnight, so 360 to 540 is 06:00 to 09:00, and the clock stands at 05:30.
// What is open for booking is therefore the first hour of that slip.
it('holds places for fixed members, goes on with those who serve, and puts the quick ones first', async () => {
  const { version } = (await settings()).queue_mode;
  await write(owner, 'PUT', 'mode', { base_version: version, changes: { enabled: true } });
  const hours = { start_minute: 360, end_minute: 540 };
  const people = { host_uids: [owner.uid], fixed_member_uids: [uidOf('小满')] };
  const { body } = await write(owner, 'POST', 'gears', { ...hours, ...people });
  expect(await places('booking')).toEqual(['小满 fixed']);
  // A slip that is deleted at once leaves nothing for which fixed members would be paid.
  await write(owner, 'DELETE', `gear-schedules/${body.schedule_id}`, { base_version: body.version });
  expect((await context()).booking_binding?.schedule?.schedule_id).not.toBe(body.schedule_id);
  // The same hours can be given out again, which shows that the deleted slip no longer occupies
  // them.
  expect((await write(owner, 'POST', 'gears', { ...hours, ...people })).status).toBe(200);
  expect(await places('booking')).toEqual(['小满 fixed']);
  await join(await service.login('糯米'));
  // Comes after 糯米 has joined and before 半夏 does, so the single quick place is still free for 半夏,
  // who then stands even before the fixed member.
  await change({ repair_queue: { speed_priority_enabled: true, speed_priority_count: 1 } });
  const quick = await service.login('半夏');
  await join(quick);
  expect(await places('booking')).toEqual(['半夏 speed', '小满 fixed', '糯米 normal']);
  // Who was quick owes 5, and stands as if that had been chosen.
  const { cycle_id, queue_version, memberships } = (await context()).booking_binding!.cycle!;
  const first = memberships[0]!;
  expect([first.task_key, first.task_value]).toEqual(['score_5_00', '5.00']);
  const upgrade = `queue-cycles/${cycle_id}/memberships/${first.membership_id}/actions/upgrade-task`;
  // Tries to go down from 5.00 to 2.00. Both versions sent are current, so the 422 is about the
  // lower task and not about stale data.
  const lower = { task_key: 'score_2_00', membership_version: first.version };
  const refused = await write(quick, 'POST', upgrade, { ...lower, expected_version: queue_version });
  expect(refused.status).toBe(422);

  await change({ other: { continuous_queue_enabled: true, normal_continuous_enabled: true } });
  // Goes from 05:30 to about 06:01: the lineup that was booked now serves, and the next one opens.
  // There the fixed place comes first, and the other two follow as `continuous`, the quick one
  // included.
  service.control.advanceClock(31 * MINUTE);
  expect(await places('serving')).toEqual(['半夏 speed', '小满 fixed', '糯米 normal']);
  expect(await places('booking')).toEqual(['小满 fixed', '半夏 continuous', '糯米 continuous']);
});

it('takes the place of somebody who doesn’t come back in time, if the hall wants that', async () => {
  // 半夏 leaves with one minute to return, then the rule is switched off before that minute is over.
  // Two minutes later all three places are still there, so the rule must also hold when the time
  // runs out, not just at leaving.
  await change({ other: { report_auto_cancel_enabled: true, report_return_minutes: 1 } });
  expect((await write(await service.login('半夏'), 'POST', 'away-sessions')).status).toBe(200);
  await change({ other: { report_auto_cancel_enabled: false } });
  service.control.advanceClock(2 * MINUTE);
  expect(await places('serving')).toHaveLength(3);

  await change({ other: { report_auto_cancel_enabled: true, report_return_minutes: 15 } });
  const away = await service.login('糯米');
  expect((await write(away, 'POST', 'away-sessions')).status).toBe(200);
  // With 15 minutes to return, 14 change nothing and 16 are too many. Only 糯米 loses the place: 半夏,
  // whose time ran out while the rule was off, keeps it although the rule is on again.
  service.control.advanceClock(14 * MINUTE);
  expect(await places('serving')).toHaveLength(3);
  service.control.advanceClock(2 * MINUTE);
  expect(await places('serving')).toEqual(['半夏 speed', '小满 fixed']);
});

it('ends a running lineup with its mode, and knows nothing of the hours in between', async () => {
  const toggle = async (enabled: boolean) => {
    const { version } = (await settings()).queue_mode;
    return write(owner, 'PUT', 'mode', { base_version: version, changes: { enabled } });
  };
  await toggle(false);
  expect(await context()).toMatchObject({ serving_binding: null, booking_binding: null });
  // Moves from about 06:19 to 07:49, still within the slip's hours, so that switching on again
  // finds a round to serve. It holds the fixed member alone; nobody is carried over from the
  // lineup that was ended.
  service.control.advanceClock(90 * MINUTE);
  expect((await owner.ask('GET', `hall/groups/${PRACTICE}/thanks`)).body).toMatchObject({
    can_configure: false,
  });
  await toggle(true);
  expect(await places('serving')).toEqual(['小满 fixed']);
});

it('draws those who stand first among the quick ones, and again when sign-up begins anew', async () => {
  const quick = [await service.login('糯米'), await service.login('半夏')];
  const rules = { speed_priority_enabled: true, speed_priority_count: 2, random_speed_pick_enabled: true };
  await change({ repair_queue: rules });
  const { server_time, serving_binding } = await context();
  const hour = Date.parse(serving_binding!.segment!.planned_end_at);
  // Jumps exactly to the planned end of the running segment, by the server's own time. 小满 now goes
  // on from the lineup that served and no longer shows as `fixed`.
  service.control.advanceClock(hour - Date.parse(server_time));
  expect(await places('booking')).toEqual(['小满 continuous']);
  for (const peer of quick) await join(peer);
  service.control.advanceClock(11_000);
  // Compares the kinds only, since chance decides which of the two quick ones stands first.
  expect((await places('booking')).map((place) => place.split(' ')[1])).toEqual([
    'speed',
    'speed',
    'continuous',
  ]);

  const { cycle_id, queue_version } = (await context()).booking_binding!.cycle!;
  const body = { expected_version: queue_version };
  // Requeue empties the lineup, 小满 included. The next draw then has a single candidate for two
  // quick places, and still makes 糯米 quick.
  expect((await write(owner, 'POST', `queue-cycles/${cycle_id}/actions/requeue`, body)).status).toBe(200);
  await join(quick[0]!);
  service.control.advanceClock(11_000);
  expect(await places('booking')).toEqual(['糯米 speed']);
});

it('whoever goes on owes the task that they chose, and nothing that they never did', async () => {
  const rules = { speed_priority_enabled: true, speed_priority_count: 2, random_speed_pick_enabled: false };
  await change({ repair_queue: rules });
  const people = ['糯米', '半夏', '白榆', '小满'] as const;
  const hour = Date.parse((await context()).serving_binding!.segment!.planned_end_at);
  const chosen = ['', '1.00', '2.00', '10.00'];
  const { cycle_id, queue_version } = (await context()).booking_binding!.cycle!;
  const body = { expected_version: queue_version };
  expect((await write(owner, 'POST', `queue-cycles/${cycle_id}/actions/requeue`, body)).status).toBe(200);
  // One after another, because with the draw off the first two to join get the two quick places.
  for (const [index, name] of people.entries()) await join(await service.login(name), chosen[index]);
  const owed = async () =>
    (await context()).booking_binding!.cycle!.memberships.map(
      ({ display_name, task_value }) => `${display_name} ${task_value}`,
    );
  // The quick places owe 5.00, whether nothing or 1.00 had been chosen; the other two owe what
  // they chose.
  expect(await owed()).toEqual(['糯米 5.00', '半夏 5.00', '白榆 2.00', '小满 10.00']);
  // Takes 2 out of the task values before the next lineup is formed. 糯米 then owes nothing, having
  // chosen nothing, 半夏 goes back to the chosen 1.00, 白榆 loses the 2.00 that is no longer offered,
  // and 小满 keeps 10.00.
  await change({ publish_insert: { task_assignment: taskValuesOf([1, 5, 10]) } });
  service.control.advanceClock(hour - service.control.now());
  expect(await owed()).toEqual(['糯米 ', '半夏 1.00', '白榆 ', '小满 10.00']);
});
