/*
 * Drives the hall's routes for tasks, top cards, schedules and thanks against one test service
 * filled with the hall sample. The tests share that service and its clock, so they must run in the
 * order written: later ones find the cards, schedules and memberships that earlier ones left.
 * `post` and `get` wrap the requests of the peers, and results are read back through the routes.
 * Several cases send one version twice to see the second write refused with 409.
 */
import { isDeepStrictEqual } from 'node:util';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { HallGearSchedule } from '../../src/hall/core/records/reports.ts';
import type {
  HallCycleRuntimeContext,
  HallMyTasks,
  HallTopCard,
} from '../../src/hall/core/records/runtime.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { builtInTypeID } from './defaults.ts';
import { EVENING, PRACTICE } from './sampleHalls.ts';

const DAY = 86_400_000;
/**
 * The offset is written out, so the zone of the machine doesn't matter. At this time the evening
 * hall must have one round being served and another open for booking: the tests read both bindings
 * without a check.
 */
const START = Date.parse('2026-11-02T20:08:00+08:00');

let service: TestService;
let me: Peer;
let manager: Peer;
beforeAll(async () => {
  service = await startTestService({ samples: ['hall'], startAt: START });
  // Messages and commands are read from this peer alone; the others just send requests.
  me = await service.connect('知夏');
  manager = await service.login('江晚');
});
afterAll(() => service.stop());

/**
 * Gives repeated calls ids of their own, so that they count as new requests and not as the same
 * one sent again.
 */
let requests = 0;
/**
 * `body` is spread last, so a test can set its own `request_id`, as the one for thanks does.
 */
const post = (peer: Peer, path: string, body: object = {}, method = 'POST', no = EVENING) =>
  peer.ask(method, `hall/groups/${no}/${path}`, {
    schema_version: 1,
    request_id: `r${++requests}`,
    ...body,
  });
const get = async <Body>(peer: Peer, path: string, no = EVENING) =>
  (await peer.ask<Body>('GET', `hall/groups/${no}/${path}`)).body;

// Passing 4.5 takes the remaining 14.5 down to 10 and lifts today's 2.5 to 7. Taking it back must
// restore the whole summary.
it('value passed at one’s tasks counts at once, and can be taken back', async () => {
  const tasks = () => get<HallMyTasks>(me, 'tasks/mine');
  const before = await tasks();
  expect(before.summary).toEqual({ remaining_total: '14.5', today_total: '2.5', week_total: '2.5' });
  const pass = (task_value: string, tasks_version: string) =>
    post(me, 'tasks/mine/actions/progress', { task_value, tasks_version });
  // This is 0.01 more than what remains. The refusal must leave the version as it was, since the
  // next line passes with the same one.
  expect((await pass('14.51', before.tasks_version)).body.msg).toBe('任务值不能超过剩余任务');
  expect((await pass('4.5', before.tasks_version)).status).toBe(200);
  // The value would fit, but the pass before has used up this version.
  expect((await pass('1', before.tasks_version)).status).toBe(409);

  const { summary, progress_records } = await tasks();
  expect(summary).toMatchObject({ remaining_total: '10', today_total: '7' });
  const [{ progress_id, version }] = progress_records as [(typeof progress_records)[0]];
  const revoke = () =>
    post(me, `tasks/mine/progress-records/${progress_id}/actions/revoke`, { progress_version: version });
  // The array awaits the calls in turn, and both send the version read before the first, so the
  // second finds the record changed.
  expect([(await revoke()).status, (await revoke()).status]).toEqual([200, 409]);
  expect((await tasks()).summary).toEqual(before.summary);
});

it('whoever runs the hall passes value for others, and leaves a record with them', async () => {
  const context = await get<HallCycleRuntimeContext>(manager, 'runtime-context');
  const helped = context.serving_binding!.cycle!.memberships.find(({ task }) => task)!;
  const { task_id, version, task_value } = helped.task!;
  const help = (peer: Peer) =>
    post(peer, `tasks/${task_id}/actions/help`, { task_version: version, task_value });
  // Refused because of who asks, not because of the version: the manager succeeds with the same
  // one next.
  expect((await help(me)).status).toBe(403);
  expect((await help(manager)).status).toBe(200);
  expect((await help(manager)).status).toBe(409);
  // The cast holds only while the hall shows this member under a name from the seed.
  const owner = await service.login(helped.display_name as SeedName);
  const { progress_records } = await get<HallMyTasks>(owner, 'tasks/mine');
  expect(progress_records[0]).toMatchObject({ record_kind: 'task_help', task_value, removable: false });
  // The route raises a limit of 0 to 1, so one record comes back instead of an empty page.
  const { items } = await get<{ items: object[] }>(owner, 'tasks/mine/progress-records?limit=0');
  expect(items).toHaveLength(1);
});

it('a card brings its owner to the top once; others can’t be used', async () => {
  const cards = async () => (await get<{ items: HallTopCard[] }>(me, 'top-cards/mine')).items;
  // Read before any card is used; the calls below take their cards and versions from this list.
  const mine = await cards();
  expect(mine.map(({ status, usable }) => [status, usable])).toEqual([
    ['available', true],
    ['available', true],
    ['used', false],
    ['expired', false],
    ['available', true],
  ]);
  const use = (card: HallTopCard) =>
    post(me, `top-cards/${card.card_id}/actions/use`, { card_version: card.version });
  expect((await use(mine[3]!)).body.details.reason).toBe('card_expired');
  expect((await use(mine[1]!)).status).toBe(200);
  const context = await get<{ booking_binding: { cycle: { memberships: object[] } } }>(me, 'runtime-context');
  const { memberships } = context.booking_binding.cycle;
  expect(memberships[0]).toMatchObject({ uid: me.uid, source_kind: 'top_card', top_card_type: 'newcomer' });
  // This card is unused and its version is current, so what refuses it is the limit of one card
  // per round.
  expect((await use(mine[0]!)).body.msg).toBe('你已在本轮使用过置顶卡');
  const used = me.commands('hallRuntimeChanged').find(({ payload }) => {
    return (payload.param as { event_type?: string }).event_type === 'hall.top-card.used';
  });
  expect(used?.payload.param).toMatchObject({
    payload: { top_card_type: 'newcomer', effect_skin_id: 'builtin_newcomer_light_1' },
  });
});

it('gives a card back whose round is called off before it begins', async () => {
  // Needs the test before, which used the second card in this same booking round.
  const { cycle_id, queue_version } = (await get<HallCycleRuntimeContext>(manager, 'runtime-context'))
    .booking_binding!.cycle!;
  const path = `queue-cycles/${cycle_id}/actions/clear`;
  expect((await post(manager, path, { expected_version: queue_version })).status).toBe(200);
  const { items } = await get<{ items: HallTopCard[] }>(me, 'top-cards/mine');
  expect(items[1]).toMatchObject({ top_type_name: '新人置顶', status: 'available', usable: true });
});

it('grants cards that are still good, and one to whoever comes into a hall for the first time', async () => {
  const grant = (expires_at: number) =>
    post(manager, 'top-cards/grants', {
      owner_uid: uidOf('小满'),
      top_type_id: builtInTypeID(EVENING, 'charm'),
      count: 2,
      permanent: false,
      expires_at: new Date(expires_at).toISOString(),
    });
  // Both times are set against the service's clock, which started at START, so the real date plays
  // no part.
  expect((await grant(START - DAY)).status).toBe(422);
  expect((await grant(START + DAY)).status).toBe(200);

  const newcomer = await service.login('南栖');
  // Each entry reads the settings' version anew, because the write before has changed it.
  const enter = async (changes: object) => {
    const { version } = await get<{ version: string }>(manager, 'settings/public');
    await post(manager, 'settings/public', { base_version: version, changes }, 'PUT');
    await manager.ask('POST', `groups/${EVENING}/members`, { members: [newcomer.uid] });
    // Must match the text that `greet` falls back to when none is set.
    const name = (changes as { welcome_text?: string }).welcome_text ?? '欢迎加入本群';
    const extra = [
      { uid: newcomer.uid, name: '南栖' },
      { uid: '', name },
    ];
    // Waits for a notice whose extras equal these exactly, the person first and the text second.
    await me.message(({ payload }) => isDeepStrictEqual(payload.extra, extra));
  };
  await enter({ member_join_notice_enabled: true });
  await newcomer.ask('POST', `groups/${EVENING}/exit`);
  // The notice is still enabled from the first entry. `{0}` has to arrive as it stands, not be
  // filled in.
  await enter({ welcome_text: '欢迎来到{0}晚风' });
  const { items } = await get<{ items: HallTopCard[] }>(newcomer, 'top-cards/mine');
  // Two entries, but one card: coming back doesn't count as a first time.
  expect(items.map(({ top_type_name }) => top_type_name)).toEqual(['新人置顶']);
});

it('a schedule fills free hours only, and changes from the next day on', async () => {
  const plan = { host_uids: [uidOf('知夏')], fixed_member_uids: [uidOf('小满')] };
  const create = (start: number, end: number) =>
    post(me, 'gears', { ...plan, start_minute: start * 60, end_minute: end * 60 }, 'POST', PRACTICE);
  // 06:00 to 10:00 runs an hour into the existing schedule, while 06:00 to 09:00 merely touches it
  // and is accepted.
  expect((await create(6, 10)).body.msg).toBe('时间段与已有的 09:00-21:00 固定排档重叠');
  expect((await create(6, 9)).status).toBe(200);

  const { items } = await get<{ items: HallGearSchedule[] }>(manager, 'gear-schedules');
  const evening = items.at(-1)!;
  const hosts = async () => {
    const { current_gear } = await get<{ current_gear: { hosts: { uid: string }[] } }>(me, 'overview');
    return current_gear.hosts.map(({ uid }) => uid);
  };
  const before = await hosts();
  const change = { ...evening, base_version: evening.version, host_uids: [uidOf('小满')] };
  const path = `gear-schedules/${evening.schedule_id}`;
  expect((await post(manager, path, change, 'PUT')).status).toBe(200);
  expect((await post(manager, path, change, 'PUT')).status).toBe(409);
  // Pages read the list again after such an answer, so a schedule that is gone gives it, too.
  expect((await post(manager, 'gear-schedules/gone', change, 'PUT')).status).toBe(409);
  // The change was accepted, yet today's hours keep their hosts; the same query shows the new one
  // a day later.
  expect(await hosts()).toEqual(before);
  // The clock is shared, so the tests below run a day later, too.
  service.control.advanceClock(DAY);
  expect(await hosts()).toEqual([uidOf('小满')]);
});

it('a schedule can be changed while somebody whom it names has left the group', async () => {
  const { items } = await get<{ items: HallGearSchedule[] }>(me, 'gear-schedules', PRACTICE);
  // The schedule that the test before created, found by its fixed member, who leaves the group
  // next.
  const morning = items.find(({ fixed_member_uids }) => fixed_member_uids.includes(uidOf('小满')))!;
  await (await service.login('小满')).ask('POST', `groups/${PRACTICE}/exit`);
  const change = (host: string) => {
    // The copied fields still name the member who left. That must not block the change; a newly
    // named host, however, has to be in the group.
    const fields = { ...morning, base_version: morning.version, host_uids: [uidOf('知夏'), host] };
    return post(me, `gear-schedules/${morning.schedule_id}`, fields, 'PUT', PRACTICE);
  };
  expect((await change(uidOf('南栖'))).body.msg).toBe('所选成员已不在群聊中');
  expect((await change(uidOf('白榆'))).status).toBe(200);
});

it('thanks go to the chat once, from the service’s account', async () => {
  const card = { title: '收光', today_waves: '3', week_waves: '8.5', remarks: '' };
  const thank = () => post(manager, 'thanks', { ...card, target_uids: [me.uid] });
  expect((await thank()).status).toBe(200);
  // A new request id, but the same thanks: just one may be pending afterwards.
  await thank();
  const { pending, system_uid } = await get<{ pending: { id: string }[]; system_uid: string }>(me, 'thanks');
  expect(pending).toHaveLength(1);
  // Here the id is fixed, so the second activation repeats the first request: it gets 200 again,
  // and the chat still gets one message.
  const body = { request_id: 'activate' };
  for (const _again of [1, 2]) {
    expect((await post(me, `thanks/${pending[0]!.id}/activate`, body)).status).toBe(200);
  }
  const sent = await me.message(({ payload }) => payload.type === 10_200);
  expect([sent.from_uid, sent.payload.event_type]).toEqual([system_uid, 'hall.thanks.sent']);
  expect(me.messages.filter(({ payload }) => payload.type === 10_200)).toHaveLength(1);
});
