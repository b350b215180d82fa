/*
 * Drives a whole test service through hours of hall life by moving its clock, then checks who is
 * served, which round can be booked and which facts remain for pay. Each test gets a fresh
 * temporary directory, starts the service on it, reads the serving and booking rounds through
 * requests and moves the clock past the end of an hour to have that hour settled. Facts are read
 * straight from the store, and only after the service has stopped. Two tests start another service
 * on the same directory, to see what becomes of time that was missed or lived too early.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { BenefitSettlement } from '../../src/hall/core/records/finance.ts';
import type { HallGearSchedule } from '../../src/hall/core/records/reports.ts';
import type { HallCycleRuntimeContext } from '../../src/hall/core/records/runtime.ts';
import type { Service } from '../Service.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import { Store } from '../store/Store.ts';
import { startTestService } from '../testing/startTestService.ts';
import { factsOf } from './facts.ts';
import { hallRows, type Schedule } from './rows.ts';
import { EVENING, PRACTICE } from './sampleHalls.ts';

const HOUR = 3_600_000;
let dataDir: string;
beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), 'corvale-test-'));
});
afterEach(() => rmSync(dataDir, { recursive: true, force: true }));

/** What is on disk, as facts of the evening's hall by hour. */
function hoursOnDisk(): Map<string, string[]> {
  // Opens the directory by itself, without a service, so callers stop theirs first.
  const store = new Store(dataDir);
  const hours = new Map<string, string[]>();
  for (const { occurred_at, metric_key, uid } of factsOf(store, EVENING)) {
    // Completed tasks are left out because the tests count entries per hour as places: a second
    // fact for the same person would upset both the counts and the check for duplicates.
    if (metric_key === 'task_completed') continue;
    // The key is the start of the hour as an ISO string in UTC, so a lookup has to go through
    // toISOString: 23:00 at +08:00 is found under 15:00Z.
    hours.set(occurred_at, [...(hours.get(occurred_at) ?? []), `${metric_key} ${uid}`]);
  }
  store.close();
  return hours;
}

it('at midnight the round changes and its hour is settled once; after days off the halls have lived', async () => {
  const midnight = Date.parse('2026-11-03T00:00:00+08:00');
  // Five minutes before midnight, so the hour from 23:00 is being served while the one from 00:00
  // can be booked.
  const first = await startTestService({ dataDir, samples: ['hall'], startAt: midnight - 300_000 });
  const me = await first.connect('知夏');
  const context = async () =>
    (await me.ask<HallCycleRuntimeContext>('GET', `hall/groups/${EVENING}/runtime-context`)).body;
  const before = await context();
  expect(before.serving_binding!.cycle!.memberships).toHaveLength(4);
  // advanceClock takes a distance, not a time. Subtracting the service's own now lands on 00:00:01
  // however far its clock has moved since the start.
  first.control.advanceClock(midnight + 1_000 - first.control.now());
  await me.command('hallRuntimeChanged');
  const after = await context();
  // The round that could be booked before midnight must be the very one that serves after it, not
  // a new one for the same hour.
  expect(after.serving_binding!.cycle!.cycle_id).toBe(before.booking_binding!.cycle!.cycle_id);
  expect(after.serving_binding!.occurrence!.hosts).toMatchObject([{ display_name: '顾北' }]);
  expect(after.booking_binding!.cycle!.state).toBe('collecting');
  await first.stop();
  // The hour that ended at midnight is filed under its start, 23:00.
  const settled = hoursOnDisk().get(new Date(midnight - HOUR).toISOString())!;
  expect(settled.filter((one) => one.startsWith('normal_mic'))).toHaveLength(4);
  // Had the hour been settled twice under the same people, the set would be smaller than the list.
  expect(new Set(settled).size).toBe(settled.length);

  // The extra minute puts the clock past the end of the 72nd hour, so that this one is due as
  // well. With living set, sample people sign up as the missed rounds open.
  const later = await startTestService({ dataDir, startAt: midnight + 72 * HOUR + 60_000, living: true });
  await later.stop();
  const hours = hoursOnDisk();
  for (let hour = 0; hour < 72; hour += 1) {
    const people = hours.get(new Date(midnight + hour * HOUR).toISOString());
    // Nobody had signed up for the first two before the service went off.
    expect(people?.length, `hour ${hour}`).toBeGreaterThan(hour < 2 ? 0 : 4);
  }
  // Settling also deletes rounds that began three days or more before the end of the settled hour.
  // With the last end at midnight + 72 h, the round of the first midnight goes too, and no place
  // may outlive its round.
  const store = new Store(dataDir);
  const { places, cycles } = hallRows(store);
  expect([...places.values()].every(({ cycle_id }) => cycles.get(cycle_id))).toBe(true);
  store.close();
});

// The fourth column says whether the schedule still supplies the bookable hour once the clock has
// moved on: a changed one does, a deleted one doesn't. From 23:30 the next hour begins at 00:00,
// from 20:30 at 21:00.
it.each([
  ['at midnight', 'changed', 'PUT', true, '23:30'],
  ['at midnight', 'deleted', 'DELETE', false, '23:30'],
  ['of an evening', 'deleted', 'DELETE', false, '20:30'],
])(
  'the next hour %s keeps its places when its schedule is %s',
  async (_when, _how, method, goesOn, clock) => {
    const startAt = Date.parse(`2026-11-02T${clock}:00+08:00`);
    const service = await startTestService({ dataDir, samples: ['hall'], startAt });
    const manager = await service.login('江晚');
    const path = `hall/groups/${EVENING}`;
    const context = async () =>
      (await manager.ask<HallCycleRuntimeContext>('GET', `${path}/runtime-context`)).body;
    const before = (await context()).booking_binding!;
    const schedules = await manager.ask<{ items: HallGearSchedule[] }>('GET', `${path}/gear-schedules`);
    const { schedule_id } = before.schedule!;
    const night = schedules.body.items.find((one) => one.schedule_id === schedule_id)!;
    // An hour later it would be another hour that people stand in.
    const change = { ...night, base_version: night.version, start_minute: night.start_minute + 60 };
    // DELETE is sent the same body as PUT. The method will do as request id, since each run makes
    // a single write on a service of its own.
    const write = { ...change, schema_version: 1, request_id: method };
    expect((await manager.ask(method, `${path}/gear-schedules/${schedule_id}`, write)).status).toBe(200);
    // The whole cycle is compared, so neither its id nor its places may differ after the write.
    expect((await context()).booking_binding!.cycle).toEqual(before.cycle);
    service.control.advanceClock(HOUR);
    const { serving_binding, booking_binding } = await context();
    expect(serving_binding!.cycle!.memberships).toHaveLength(before.cycle!.memberships.length);
    // After a deletion there may be no booking at all; undefined then differs from the id, which
    // gives the expected false.
    expect(booking_binding?.schedule?.schedule_id === schedule_id).toBe(goesOn);
    await service.stop();
  },
);

it('until midnight a change that nobody has signed up for can be changed again', async () => {
  const at = (clock: string) => Date.parse(`2026-11-02T${clock}:00+08:00`);
  const service = await startTestService({ dataDir, samples: ['hall'], startAt: at('15:00') - 24 * HOUR });
  const owner = await service.login('知夏');
  const path = `hall/groups/${PRACTICE}`;
  // A random request id makes each write a request of its own, even where the same path is written
  // repeatedly.
  const write = (method: string, to: string, body: object) =>
    owner.ask(method, `${path}/${to}`, { schema_version: 1, request_id: `r${Math.random()}`, ...body });
  const schedules = async () =>
    (await owner.ask<{ items: HallGearSchedule[] }>('GET', `${path}/gear-schedules`)).body.items;
  const [plan, other] = (await schedules()) as [HallGearSchedule, HallGearSchedule];
  // With the second schedule gone, the bookable hour found below can only come from the plan that
  // is being moved.
  await write('DELETE', `gear-schedules/${other.schedule_id}`, { base_version: other.version });
  service.control.advanceClock(24 * HOUR);
  const { queue_mode } = (await owner.ask('GET', `${path}/settings`)).body;
  await write('PUT', 'mode', { base_version: queue_mode.version, changes: { enabled: true } });

  /** When the next hour begins after the schedule was moved there. */
  const move = async (clock: string, from: number, to: number) => {
    service.control.advanceClock(at(clock) - service.control.now());
    // The version is read anew for each move because the write before has raised it; the other
    // fields still come from the plan as first read.
    const { version } = (await schedules())[0]!;
    // Hours become minutes of the day: 20 and 4 give 1200 and 240. An end that isn't after the
    // start lies on the next day.
    const times = { start_minute: from * 60, end_minute: to * 60 };
    await write('PUT', `gear-schedules/${plan.schedule_id}`, { ...plan, base_version: version, ...times });
    const context = (await owner.ask<HallCycleRuntimeContext>('GET', `${path}/runtime-context`)).body;
    return context.booking_binding!.segment!.planned_start_at;
  };
  // The hours after this midnight would have the numbers of those that were served today, and never be paid.
  expect(await move('22:00', 20, 4)).toBe(new Date(at('20:00') + 24 * HOUR).toISOString());
  // Nobody has signed up for the plan made at 22:00, so it gives way to one that begins at the
  // coming midnight, which is 00:00 of this date plus 24 hours.
  expect(await move('23:10', 0, 4)).toBe(new Date(at('00:00') + 24 * HOUR).toISOString());
  expect(await move('23:20', 20, 0)).toBe(new Date(at('20:00') + 24 * HOUR).toISOString());
  await service.stop();
});

it('hours that were missed after a failure are served by their fixed members, whatever is changed meanwhile', async () => {
  const start = Date.parse('2026-11-02T18:30:00+08:00');
  const running = await startTestService({ dataDir, samples: ['hall'], startAt: start });
  // Takes the store out of the running service, so that the patch and the spy below work on the
  // very tables it uses.
  const { store } = Reflect.get(running.control, 'service') as Service;
  const { schedules, hours } = hallRows(store);
  const [{ schedule_id }] = [...schedules.values()].filter(
    ({ group_no, start_minute }) => group_no === EVENING && start_minute === 18 * 60,
  ) as [Schedule];
  schedules.patch(schedule_id, { fixed_member_uids: [uidOf('知夏')] });
  const manager = await running.login('江晚');
  const path = `hall/groups/${EVENING}/settings`;
  const change = async (report_return_minutes: number) => {
    const { version } = (await manager.ask('GET', path)).body.queue;
    const changes = { other: { report_return_minutes } };
    const body = { schema_version: 1, request_id: `r${version}`, base_version: version, changes };
    return (await manager.ask('PUT', `${path}/queue`, body)).status;
  };

  // From here on writing an hour throws, so the hall can't get past the end of one until the mock
  // is restored.
  const broken = vi.spyOn(hours, 'put').mockImplementation(() => {
    throw new Error('broken');
  });
  // The clock goes to 22:30, with several hours due and failing. A change of the rules must be
  // accepted all the same, both now and after the repair.
  running.control.advanceClock(4 * HOUR);
  expect(await change(20)).toBe(200);
  broken.mockRestore();
  expect(await change(25)).toBe(200);
  running.control.advanceClock(HOUR);
  await running.stop();
  const served = hoursOnDisk();
  // The last hour checked ends at 23:00, before the clock's final 23:30. Taking 18.5 from the hour
  // turns it into a distance from 18:30: 20 gives 1.5 hours, thus 20:00.
  for (const hour of [20, 21, 22]) {
    const at = new Date(start + (hour - 18.5) * HOUR).toISOString();
    expect(served.get(at), `${hour}:00`).toContain(`normal_mic ${uidOf('知夏')}`);
  }
});

it('whoever has left the group is counted as its host no longer', async () => {
  const start = Date.parse('2026-11-02T20:00:00+08:00');
  // It is 20:55: the host leaves while the hour runs, and the settling at 21:00 has to know of it.
  const service = await startTestService({ dataDir, samples: ['hall'], startAt: start + HOUR - 300_000 });
  const me = await service.login('知夏');
  const path = `hall/groups/${EVENING}/runtime-context`;
  const { serving_binding } = (await me.ask<HallCycleRuntimeContext>('GET', path)).body;
  const hosts = serving_binding!.occurrence!.hosts;
  const left = await service.login(hosts[0]!.display_name as SeedName);
  expect((await left.ask('POST', `groups/${EVENING}/exit`)).status).toBe(200);
  const now = (await me.ask<HallCycleRuntimeContext>('GET', path)).body.serving_binding!;
  expect(now.occurrence!.hosts).toEqual(hosts.slice(1));
  service.control.advanceClock(start + HOUR + 1_000 - service.control.now());
  await service.stop();
  const settled = hoursOnDisk().get(new Date(start).toISOString())!;
  expect(settled.filter((one) => one.startsWith('host_mic'))).toEqual(
    hosts.slice(1).map(({ uid }) => `host_mic ${uid}`),
  );
});

it('an evening whose hosts have all left takes the new ones at once, and pays them as hosts only', async () => {
  const start = Date.parse('2026-11-02T20:00:00+08:00');
  const service = await startTestService({ dataDir, samples: ['hall'], startAt: start + HOUR / 2 });
  const owner = await service.login('阿鹿');
  const path = `hall/groups/${EVENING}`;
  const serving = async () =>
    (await owner.ask<HallCycleRuntimeContext>('GET', `${path}/runtime-context`)).body.serving_binding!;
  const { occurrence, schedule, cycle } = await serving();
  // Somebody who already holds a place in this round, so that being made host could get them two
  // facts for one hour.
  const { uid } = cycle!.memberships.find((place) => place.uid !== owner.uid)!;
  const change = async () => {
    const { body } = await owner.ask<{ items: HallGearSchedule[] }>('GET', `${path}/gear-schedules`);
    const plan = body.items.find(({ schedule_id }) => schedule_id === schedule!.schedule_id)!;
    // Names the same new host both times; what differs between the two calls is who of the old
    // hosts is still there.
    const write = { ...plan, base_version: plan.version, host_uids: [uid], schema_version: 1 };
    await owner.ask('PUT', `${path}/gear-schedules/${plan.schedule_id}`, {
      ...write,
      request_id: plan.version,
    });
    return (await serving()).occurrence!.hosts.map((host) => host.uid);
  };
  const names = occurrence!.hosts.map(({ display_name }) => display_name as SeedName);
  const [first, second] = names as [SeedName, SeedName];
  const leave = async (name: SeedName) => (await service.login(name)).ask('POST', `groups/${EVENING}/exit`);
  await leave(first);
  // As long as one old host remains, the running evening keeps to its own hosts and ignores the
  // new one.
  expect(await change()).toEqual([uidOf(second)]);
  await leave(second);
  expect(await change()).toEqual([uid]);
  service.control.advanceClock(HOUR / 2 + 1_000);
  await service.stop();
  const settled = hoursOnDisk().get(new Date(start).toISOString())!;
  // Looks at all the facts of the new host for the hour: the place held in the queue must not add
  // a normal_mic.
  expect(settled.filter((one) => one.endsWith(uid))).toEqual([`host_mic ${uid}`]);
});

it('once started with a clock that is ahead, the hours to come are served and paid all the same', async () => {
  const now = Date.parse('2026-11-02T20:35:00+08:00');
  const samples = ['hall', 'hallHistory', 'finance'];
  const run = (startAt: number) => startTestService({ dataDir, samples, startAt });
  await (await run(now)).stop();
  // Three days too far: the halls live through hours that haven't come yet, and their rounds and
  // facts stay on disk.
  const ahead = await run(now + 72 * HOUR);
  // Whatever has become due is done.
  await ahead.login('知夏');
  await ahead.stop();

  const service = await run(now + 60_000);
  const me = await service.login('知夏');
  const path = `hall/groups/${EVENING}`;
  const context = async () =>
    (await me.ask<HallCycleRuntimeContext>('GET', `${path}/runtime-context`)).body.booking_binding!.cycle!;
  // The hour from 21:00 was already settled by the run ahead. It has to be open again and empty,
  // or nobody could join it.
  const { cycle_id, state, memberships, queue_version } = await context();
  expect([state, memberships]).toEqual(['collecting', []]);
  const joined = await me.ask('POST', `${path}/queue-cycles/${cycle_id}/memberships`, {
    schema_version: 1,
    request_id: 'join',
    expected_version: queue_version,
  });
  expect(joined.status).toBe(200);
  const settlement = `hall/finance/groups/${EVENING}/settlements?cycle=daily&at=${new Date(now).toISOString()}`;
  const before = (await me.ask<BenefitSettlement>('GET', settlement)).body;
  expect(before.status).toBe('preview');
  // From 20:36 to 00:36, past the end of the day, which turns the daily settlement from a preview
  // into an issued one.
  service.control.advanceClock(4 * HOUR);
  const after = (await me.ask<BenefitSettlement>('GET', settlement)).body;
  const hoursIn = ({ members }: BenefitSettlement) => Number(members[0]?.lines[0]?.inputs?.X ?? 0);
  // Exactly one hour is added, the one joined above.
  expect([after.status, hoursIn(after)]).toEqual(['issued', hoursIn(before) + 1]);
  await service.stop();

  const hours = hoursOnDisk();
  expect(hours.get(new Date(now + 25 * 60_000).toISOString())).toContain(`normal_mic ${me.uid}`);
  // Facts of hours that start after 00:35 could only be left over from the run ahead.
  expect([...hours.keys()].filter((start) => Date.parse(start) > now + 4 * HOUR)).toEqual([]);
});
