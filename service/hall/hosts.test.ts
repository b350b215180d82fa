/*
 * Checks who is paid as host or fixed member when plans change shortly before or during an hour.
 * Each test starts a service at a chosen time in Beijing, changes plans by requests as the
 * manager, then moves the clock on and reads the facts that settling has left in the store. The
 * helpers share service and manager, which start fills in, so it must run before them.
 */
import { afterEach, expect, it } from 'vitest';
import type { ItemList } from '../../src/hall/core/records/common.ts';
import type { HallGearPlan, HallGearSchedule } from '../../src/hall/core/records/reports.ts';
import type { HallCycleRuntimeContext, HallTopCard } from '../../src/hall/core/records/runtime.ts';
import type { HallGroupSettings } from '../../src/hall/core/records/settings.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import { groupKey } from '../store/channels.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { factsOf } from './facts.ts';
import { hallRows } from './rows.ts';
import { EVENING } from './sampleHalls.ts';

/** From 18:00 江晚 and 顾北 host, from 00:00 顾北; four people have signed up for each next hour. */
const HOUR = 3_600_000;
/**
 * The offset is written out, so the machine's own time zone doesn't matter: 20:30 here is 12:30
 * UTC. 00:00 is the beginning of this day, not the midnight after the evening.
 */
const at = (clock: string) => Date.parse(`2026-11-02T${clock}:00+08:00`);
const hall = `hall/groups/${EVENING}`;

let service: TestService;
let manager: Peer;
afterEach(() => service.stop());

async function start(clock: string) {
  service = await startTestService({ samples: ['hall'], startAt: at(clock) });
  manager = await service.login('阿鹿');
}

let requests = 0;
/**
 * A refused write fails the test right here, with its method and path, and not later as a wrong
 * list of hosts.
 */
async function write(method: string, path: string, fields: object, peer = manager) {
  const body = { schema_version: 1, request_id: `host-${++requests}`, ...fields };
  const reply = await peer.ask(method, `${hall}/${path}`, body);
  expect(reply, `${method} ${path}`).toMatchObject({ status: 200 });
}

interface People {
  hosts: SeedName[];
  fixed?: SeedName[];
}
/**
 * Hours become minutes of the day: [18, 0] gives 1080 and 0, where the end at 0 is the midnight
 * after the start.
 */
const planOf = ({ hosts, fixed = [] }: People, [from, to]: [number, number]): HallGearPlan => ({
  gear_type: 'normal',
  start_minute: from * 60,
  end_minute: to * 60,
  host_uids: hosts.map(uidOf),
  fixed_member_uids: fixed.map(uidOf),
});

/** The plan that begins at this hour. */
async function planAt(hour: number) {
  // The version is read right before the write that is based on it. A plan is found by its start
  // alone, so one that was moved must be asked for by its new hour.
  const { body } = await manager.ask<{ items: HallGearSchedule[] }>('GET', `${hall}/gear-schedules`);
  const { schedule_id, version } = body.items.find(({ start_minute }) => start_minute === hour * 60)!;
  return { path: `gear-schedules/${schedule_id}`, base_version: version };
}

/**
 * Edits the plan in place under its schedule_id. The new hours may begin elsewhere than the hour
 * by which it is found.
 */
async function change(hour: number, people: People, hours: [number, number]) {
  const { path, base_version } = await planAt(hour);
  await write('PUT', path, { ...planOf(people, hours), base_version });
}

/**
 * Between the two writes no plan covers these hours, and the new one isn't linked to the deleted
 * one by anything sent here.
 */
async function replace(hour: number, people: People, hours: [number, number]) {
  const { path, base_version } = await planAt(hour);
  await write('DELETE', path, { base_version });
  await write('POST', 'gears', planOf(people, hours));
}

const leave = async (name: SeedName) => (await service.login(name)).ask('POST', `groups/${EVENING}/exit`);

/**
 * Ids in the order of the list, so comparing them also notices people who were moved or signed up
 * anew.
 */
async function nextPlaces() {
  const { body } = await manager.ask<HallCycleRuntimeContext>('GET', `${hall}/runtime-context`);
  return body.booking_binding!.cycle!.memberships.map(({ membership_id }) => membership_id);
}

/** Who is paid for the hours from this one on. */
function paidFrom(hour: number, count: number, metric = 'host_mic'): string[] {
  // One second past the end of the last hour asked for, so that all of them are settled: hour 20
  // and count 3 lead to 23:00:01. Hours simply count on after midnight, so 23 and 3 lead to
  // 02:00:01 of the next day.
  service.control.advanceClock(at('00:00') + (hour + count) * HOUR + 1_000 - service.control.now());
  const { store } = service.control.service;
  return Array.from({ length: count }, (_, index) => {
    const start = new Date(at('00:00') + (hour + index) * HOUR).toISOString();
    // settleHour dates a fact by the start of its hour, which is why an exact comparison finds it.
    return factsOf(store, EVENING)
      .filter(({ occurred_at, metric_key }) => occurred_at === start && metric_key === metric)
      .map(({ display_name }) => display_name)
      .join('、');
  });
}

const old = '江晚、顾北';
const someoneNew: People = { hosts: ['知夏'] };
/**
 * The new host has to be named before the old ones leave. Then even the hour that already runs is
 * paid to the new one.
 */
const standIn = async (plan: typeof change) => {
  await plan(18, someoneNew, [18, 0]);
  await leave('江晚');
  await leave('顾北');
};
// The hosts are those of three hours, beginning with the one that runs: 23, 0 and 1 from 23:30, or
// 20, 21 and 22 from 20:30. Other hours given to an existing plan don't move the coming night yet:
// with [0, 1] the hour from 01:00 is still paid, and with [1, 6] the old host keeps it.
it.each<[string, string, () => Promise<void>, hosts: string[]]>([
  [
    'named before midnight for the night',
    '23:30',
    () => change(0, someoneNew, [0, 6]),
    [old, '知夏', '知夏'],
  ],
  [
    'whose night ends earlier from now on',
    '23:30',
    () => change(0, someoneNew, [0, 1]),
    [old, '知夏', '知夏'],
  ],
  [
    'whose plan begins later from now on',
    '23:30',
    () => change(0, someoneNew, [1, 6]),
    [old, '顾北', '顾北'],
  ],
  ['of a night that is planned anew', '23:30', () => replace(0, someoneNew, [0, 6]), [old, '知夏', '知夏']],
  ['named for tomorrow', '20:30', () => change(18, someoneNew, [18, 0]), [old, old, old]],
  [
    'of an evening that is planned anew',
    '20:30',
    () => replace(18, someoneNew, [18, 0]),
    [old, '知夏', '知夏'],
  ],
  ['of one with other hours', '20:30', () => replace(18, someoneNew, [20, 23]), [old, '知夏', '知夏']],
  ['who comes an hour later', '20:30', () => replace(18, someoneNew, [22, 0]), [old, old, '知夏']],
  [
    'whose plan was there before the old one went',
    '20:30',
    async () => {
      await change(18, { hosts: ['顾北'] }, [18, 20]);
      await write('POST', 'gears', planOf(someoneNew, [20, 0]));
      // The delete must be based on the version that the change above has made.
      const { path, base_version } = await planAt(18);
      await write('DELETE', path, { base_version });
    },
    [old, '知夏', '知夏'],
  ],
  [
    'who was replaced, too',
    '20:30',
    async () => {
      await replace(18, { hosts: ['顾北'] }, [18, 0]);
      // This deletes the plan made one line before, whose host must not be paid for any hour.
      await replace(18, someoneNew, [18, 0]);
    },
    [old, '知夏', '知夏'],
  ],
  ['for people who leave afterwards', '20:30', () => standIn(change), ['知夏', '知夏', '知夏']],
  ['of a new plan, for people who leave', '20:30', () => standIn(replace), ['知夏', '知夏', '知夏']],
])('pays the host %s', async (_, clock, act, hosts) => {
  await start(clock);
  const places = await nextPlaces();
  expect(places).toHaveLength(4);
  await act();
  // Whoever has signed up keeps the same place, even if the plan behind it was deleted meanwhile.
  expect(await nextPlaces()).toEqual(places);
  expect(paidFrom(Number(clock.slice(0, 2)), 3)).toEqual(hosts);
});

it('a fixed member who is named before midnight serves from then on', async () => {
  await start('23:30');
  await change(0, { hosts: ['顾北'], fixed: ['知夏'] }, [0, 6]);
  // The hour from 23:00 is skipped. In the next one the fixed member comes after those who signed
  // up; in the one after that nobody else has.
  const [, first, second] = paidFrom(23, 3, 'normal_mic');
  expect([first, second]).toEqual([expect.stringMatching(/、知夏$/), '知夏']);
});

async function switchMode(enabled: boolean) {
  const { body } = await manager.ask<HallGroupSettings>('GET', `${hall}/settings`);
  await write('PUT', 'mode', { base_version: body.queue_mode.version, changes: { enabled } });
}

it('an hour that a deleted plan has left for its people ends when lineup mode sends them away', async () => {
  await start('20:30');
  const { path, base_version } = await planAt(18);
  await write('DELETE', path, { base_version });
  // The new plan is made while the mode is off, so nothing of the deleted one is left to go on
  // when it is switched on again.
  await switchMode(false);
  await write('POST', 'gears', planOf(someoneNew, [18, 0]));
  await switchMode(true);
  expect(paidFrom(20, 3)).toEqual([old, '知夏', '知夏']);
});

it('a fixed member who has played a top card has signed up, too: the card goes on to the new plan', async () => {
  await start('20:30');
  // Off and on again empties the next list, so the single place found below is that of the card.
  await switchMode(false);
  await switchMode(true);
  await replace(18, { hosts: ['知夏'], fixed: ['小满'] }, [18, 0]);
  const [type] = hallRows(service.control.service.store).by.topTypes.of(EVENING);
  const card = { owner_uid: uidOf('小满'), top_type_id: type!.type_id, count: 1, permanent: true };
  await write('POST', 'top-cards/grants', card);
  const owner = await service.login('小满');
  const cards = await owner.ask<ItemList<HallTopCard>>('GET', `${hall}/top-cards/mine`);
  const { card_id, version } = cards.body.items.find(({ status }) => status === 'available')!;
  await write('POST', `top-cards/${card_id}/actions/use`, { card_version: version }, owner);
  const places = await nextPlaces();
  expect(places).toHaveLength(1);
  // The new plan no longer names a fixed member; the place stays because of the card.
  await replace(18, { hosts: ['顾北'] }, [18, 0]);
  expect(await nextPlaces()).toEqual(places);
});

it('whoever has signed up for an hour and comes to host it leaves the place to others', async () => {
  await start('20:30');
  const places = await nextPlaces();
  await replace(18, { hosts: ['小满'] }, [18, 0]);
  // The new host held the first place, so just that one goes.
  expect(await nextPlaces()).toEqual(places.slice(1));
});

it('an evening that is planned anew isn’t said to be over', async () => {
  await start('20:30');
  await replace(18, someoneNew, [18, 0]);
  // Called for its clock alone, which it moves to 21:00:01, past the hour in which the plan was
  // replaced.
  paidFrom(20, 1);
  const said = service.control.service.store.messagesOf(groupKey(EVENING)).slice(-3);
  expect(JSON.stringify(said)).not.toContain('hall.gear.closed');
});
