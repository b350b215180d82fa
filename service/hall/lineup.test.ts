/*
 * Plays through what people do with a lineup: sign up, bring tasks and cards, jump the queue,
 * fight, go away and hand places on. Every test has a fresh service at 20:08 with sample halls,
 * where one round serves and the next collects. Most writes go through act, which bases them on
 * the version of the next round as it stands, because a write based on an older list is refused.
 * Afterwards the test reads the round again, since a cycle read earlier doesn't follow later
 * writes.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type {
  HallCycleRuntimeContext,
  HallQueueCycle,
  HallQueueMembership,
  HallRuntimeBinding,
} from '../../src/hall/core/records/runtime.ts';
import type { HallGroupSettings } from '../../src/hall/core/records/settings.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { taskValuesOf } from './defaults.ts';
import { EVENING, SONGS } from './sampleHalls.ts';

const MINUTE = 60_000;
/** Shortly after eight in the evening in Beijing: a round serves, the next one collects. */
const START = Date.parse('2026-11-02T20:08:00+08:00');

let service: TestService;
let me: Peer;
beforeEach(async () => {
  service = await startTestService({ samples: ['hall', 'decorations'], startAt: START });
  // Connected and not only logged in, because some tests wait for commands that are pushed to this
  // person.
  me = await service.connect('知夏');
});
afterEach(() => service.stop());

let requests = 0;
/**
 * Each call takes a new number, so two writes share a request_id only when a test sends the same
 * object twice.
 */
const write = (body: object) => ({ schema_version: 1, request_id: `r${++requests}`, ...body });

async function contextOf(no: string, peer = me): Promise<HallCycleRuntimeContext> {
  return (await peer.ask('GET', `hall/groups/${no}/runtime-context`)).body;
}
/**
 * The round that people sign up for, not the one on the mic. Versions and states in it are those
 * of the moment of reading.
 */
async function booking(no = EVENING, peer = me): Promise<HallQueueCycle> {
  return (await contextOf(no, peer)).booking_binding!.cycle!;
}
const serving = async (no = EVENING) =>
  (await contextOf(no)).serving_binding as HallRuntimeBinding & { cycle: HallQueueCycle };

/** A write on the next round, based on how it stands now. */
async function act(peer: Peer, method: string, path: string, body: object = {}, no = EVENING) {
  // Reading the version first lets writes follow each other without a conflict. The answer is
  // returned unchecked, as many tests expect a refusal.
  const { cycle_id, queue_version } = await booking(no, peer);
  const address = `hall/groups/${no}/queue-cycles/${cycle_id}/${path}`;
  return peer.ask(method, address, write({ expected_version: queue_version, ...body }));
}
const join = (peer: Peer, body: object = {}, no = EVENING) => act(peer, 'POST', 'memberships', body, no);
/**
 * Looks through both lists, so a person is found with a place as well as standing by; the state
 * tells which it is. Anything with a uid will do, be it a peer or an older reading of the same
 * place.
 */
const placeOf = (cycle: HallQueueCycle, { uid }: { uid: string }) =>
  [...cycle.memberships, ...cycle.standby_memberships].find((place) => place.uid === uid)!;
const names = (places: HallQueueMembership[]) => places.map(({ display_name }) => display_name);

it('a member signs up once, is seen by all, and gives the place up again', async () => {
  const other = await service.connect('小满');
  const joined = await join(me);
  // Four sample people are on the list already, hence position 5.
  expect(joined.body.membership).toMatchObject({ uid: me.uid, entry_kind: 'normal', position: 5 });
  // The other one reads the list only after being told of the change, so the push itself is
  // tested, too.
  await other.command('hallRuntimeChanged');
  expect(names((await booking(EVENING, other)).memberships)).toContain('知夏');
  expect((await join(me)).body.msg).toBe('你已在本轮麦序中');

  const place = placeOf(await booking(), me);
  // Both versions are up to date. Only the person is wrong, so the answer is 403 and not a
  // conflict.
  const foreign = await act(other, 'DELETE', `memberships/${place.membership_id}`, {
    membership_version: place.version,
  });
  expect(foreign.status).toBe(403);
  // The refused attempt has changed nothing, so the version read before it still holds.
  const body = { membership_version: place.version };
  const cancelled = await act(me, 'DELETE', `memberships/${place.membership_id}`, body);
  expect(cancelled.body.membership.state).toBe('cancelled');
  // Whoever leaves the group leaves the lineup, too.
  await other.ask('POST', `groups/${EVENING}/exit`);
  // Of the five, one has cancelled and one has left the group.
  expect(names((await booking()).memberships)).toEqual(['白榆', '糯米', '阿鹿']);
});

it('carries out a write whose answer got lost once, and refuses one that is based on an older list', async () => {
  const { cycle_id, queue_version } = await booking();
  const path = `hall/groups/${EVENING}/queue-cycles/${cycle_id}/memberships`;
  // Kept in a variable because the second try must carry the same request_id. Only by that can it
  // be known as the first one again, though its expected_version is out of date by then.
  const request = write({ expected_version: queue_version });
  service.control.next('POST hall/groups', 'lose');
  await expect(me.ask('POST', path, request)).rejects.toThrow();
  const again = await me.ask('POST', path, request);
  expect(again.body.membership.uid).toBe(me.uid);
  // The four sample people and one new place: the repeated write has added nothing.
  expect((await booking()).memberships).toHaveLength(5);
  // The version of the place is current and only that of the list is old, so the conflict can come
  // from nothing else.
  const cancel = write({
    expected_version: queue_version,
    membership_version: again.body.membership.version,
  });
  const left = await me.ask('DELETE', `${path}/${again.body.membership.membership_id}`, cancel);
  // No write was built since the cancellation, so the counter still holds its number.
  expect(left.body).toMatchObject({ code: 'HALL_RUNTIME_VERSION_CONFLICT', request_id: `r${requests}` });
});

it('in a full round a stronger task takes the place of the weakest, who moves up when there is room', async () => {
  const before = await booking(SONGS);
  // Four places are taken and two people stand by, so an ordinary sign-up finds no room.
  expect([before.memberships.length, before.standby_memberships.length]).toEqual([4, 2]);
  expect((await join(me, {}, SONGS)).body.msg).toBe('本轮麦序已满');
  const joined = await join(me, { entry_kind: 'task', task_value: '20.00' }, SONGS);
  // The value is sent with two decimals, while the task gives it back without trailing zeros.
  expect(joined.body.membership.task).toMatchObject({ status: 'pending', task_value: '20' });
  const after = await booking(SONGS);
  const lowest = Math.min(...before.memberships.map(({ task_priority }) => task_priority!));
  // Among several with the lowest priority the last in the list has to go, hence findLast.
  const out = before.memberships.findLast(({ task_priority }) => task_priority === lowest)!;
  expect([after.memberships.length, placeOf(after, out).state]).toEqual([4, 'standby']);

  const { membership_id, version } = placeOf(after, me);
  await act(me, 'DELETE', `memberships/${membership_id}`, { membership_version: version }, SONGS);
  const first = before.standby_memberships[0]!;
  // One place is free and three people stand by. It goes to the one who was first among them
  // before, not to the one who was just pushed out.
  expect(placeOf(await booking(SONGS), first).state).toBe('eligible');
});

it('new task values decide at once who is stronger in a list that is being signed up for', async () => {
  const manager = await service.login('沈星野');
  // Sets the values on offer, then tries to sign up with one of them, and returns the status of
  // the sign-up alone. The settings are read on each call, since the first call has made a new
  // version of them.
  const offer = async (values: number[], task_value: string) => {
    const settings = `hall/groups/${SONGS}/settings`;
    const { queue } = (await manager.ask<HallGroupSettings>('GET', settings)).body;
    const changes = { publish_insert: { task_assignment: taskValuesOf(values) } };
    await manager.ask('PUT', `${settings}/queue`, write({ base_version: queue.version, changes }));
    return (await join(me, { entry_kind: 'task', task_value }, SONGS)).status;
  };
  // Picked before any change, while a value of 2.00 is still on offer.
  const weakest = (await booking(SONGS)).memberships.find(({ task_value }) => task_value === '2.00')!;
  // The value 1 is on offer here, yet it doesn't get anybody into the full list.
  expect(await offer([0.5, 0.7, 1, 2, 5, 10], '1.00')).toBe(422);
  // Now 2 is no longer on offer. The newcomer with 20 gets in, and the one with 2.00 has to stand
  // by.
  expect(await offer([1, 20], '20.00')).toBe(200);
  expect(placeOf(await booking(SONGS), weakest).state).toBe('standby');
});

it('whoever stands by gets in with a top card, or when the round gets more places', async () => {
  const before = await booking(SONGS);
  const [first, second] = before.standby_memberships;
  // The second in the row gets the card, so that it visibly passes the first, who goes on waiting.
  const owner = await service.login(second!.display_name as SeedName);
  const manager = await service.login('沈星野');
  const hall = `hall/groups/${SONGS}`;
  const { top_card, queue } = (await manager.ask('GET', `${hall}/settings`)).body as HallGroupSettings;
  const card = { owner_uid: owner.uid, top_type_id: top_card.types[0]!.type_id, count: 1, permanent: true };
  expect((await manager.ask('POST', `${hall}/top-cards/grants`, write(card))).status).toBe(200);
  // Using a card takes its id and version, which are read from the owner's own list.
  const [given] = (await owner.ask('GET', `${hall}/top-cards/mine`)).body.items;
  const used = { card_version: given.version };
  expect(
    (await owner.ask('POST', `${hall}/top-cards/${given.card_id}/actions/use`, write(used))).status,
  ).toBe(200);
  const lifted = await booking(SONGS);
  // The owner goes to the very front. The round still has four places, so somebody else has to
  // stand by instead, and the number of those waiting remains two.
  expect([lifted.memberships.length, lifted.memberships[0]!.uid]).toEqual([4, owner.uid]);
  expect(lifted.standby_memberships).toHaveLength(2);

  const changes = { repair_queue: { queue_size: 5 } };
  const rules = write({ base_version: queue.version, changes });
  expect((await manager.ask('PUT', `${hall}/settings/queue`, rules)).status).toBe(200);
  const larger = await booking(SONGS);
  // The fifth place goes to the one who was first in the row from the beginning.
  expect([larger.memberships.length, placeOf(larger, first!).state]).toEqual([5, 'eligible']);

  // Emptying the list gives the card back also where unused ones are lost.
  const section = (await manager.ask('GET', `${hall}/settings`)).body.top_card;
  const loses = write({ base_version: section.version, changes: { refund_unused: false } });
  expect((await manager.ask('PUT', `${hall}/settings/top-card`, loses)).status).toBe(200);
  expect((await act(manager, 'POST', 'actions/clear', {}, SONGS)).status).toBe(200);
  expect((await owner.ask('GET', `${hall}/top-cards/mine`)).body.items[0].status).toBe('available');
});

it('shows what people wear in the lineup', async () => {
  const { public_appearances } = await contextOf(SONGS);
  // Compared as a whole, so it also fails when anybody else is listed.
  expect(public_appearances).toEqual([
    {
      subject_uid: uidOf('江晚'),
      category: 'normal_queue',
      appearance: expect.objectContaining({ renderer: 'static_image' }),
    },
  ]);
});

it('fights for the place of one person, and not with a weaker task', async () => {
  const target = (await booking(SONGS)).memberships[0]!;
  // The version of the target is read once for both attempts, which works because the first one is
  // refused and leaves the place as it was.
  const fight = (task_key: string) =>
    act(
      me,
      'POST',
      `memberships/${target.membership_id}/actions/fight`,
      {
        target_membership_version: target.version,
        task_key,
      },
      SONGS,
    );
  expect((await fight('score_1_00')).status).toBe(422);
  // The loser isn't thrown out but stands by.
  expect((await fight('score_20_00')).body).toMatchObject({
    outcome: 'replaced',
    target_membership: { uid: target.uid, state: 'standby' },
  });
  const { payload } = await me.command('hallRuntimeChanged');
  // The effect that everybody sees belongs to the one who fought, not to the one who lost the
  // place.
  expect(payload.param).toMatchObject({
    event_type: 'hall.queue-cycle.membership.fought',
    payload: { public_appearance_event: { event_type: 'replace_effect', subject_uid: me.uid } },
  });
});

it('lets people jump the queue once sign-up has closed, for enough value', async () => {
  const insert = (task_key: string) => act(me, 'POST', 'actions/insert', { task_key }, SONGS);
  // At 20:08 people can still sign up in the usual way, so even the highest value can't jump the
  // queue.
  expect((await insert('score_20_00')).body.details.reason).toBe('collection_still_open');
  // It is 20:33 now, and sign-up for the next round has closed.
  service.control.advanceClock(25 * MINUTE);
  expect((await insert('score_1_00')).body.details.reason).toBe('insert_below_min_task_value');
  // Each attempt gets past the check that stopped the one before: 2 is enough for the minimum but
  // not more than what the others have, and 20 is more. The last one fails because the place is
  // already won.
  expect((await insert('score_2_00')).body.details.reason).toBe('insert_priority_not_higher');
  expect((await insert('score_20_00')).body).toMatchObject({ outcome: 'replaced' });
  expect((await insert('score_20_00')).body.details.reason).toBe('target_already_queued');
});

it('sells two more places on top, each to the strongest', async () => {
  const buy = (peer: Peer, slot: string, task_key: string) =>
    act(peer, 'POST', 'actions/buy-slot', { slot, task_key, target_uid: '' });
  // The value 5 is below the minimum of 10 for this place; exactly 10 is enough.
  expect((await buy(me, 'buy8', 'score_5_00')).body.msg).toContain('低于买8最低值 10.0');
  expect((await buy(me, 'buy8', 'score_10_00')).status).toBe(200);
  expect(placeOf(await booking(), me)).toMatchObject({ bought_slot: 'buy8', task: { task_value: '10' } });

  const other = await service.login('小满');
  const place = placeOf(await booking(), other);
  // The ordinary place is given up first, so the purchase starts from outside the list.
  await act(other, 'DELETE', `memberships/${place.membership_id}`, { membership_version: place.version });
  // An equal value doesn't drive out the holder: 10 against 10 is refused, 20 against 10 wins.
  expect((await buy(other, 'buy8', 'score_10_00')).status).toBe(422);
  expect((await buy(other, 'buy8', 'score_20_00')).status).toBe(200);
  const after = await booking();
  expect(placeOf(after, other).bought_slot).toBe('buy8');
  // There was still an ordinary place for the one who had it before.
  expect(placeOf(after, me)).toMatchObject({ state: 'eligible', bought_slot: '' });
});

it('hands a place on with its task, of which nothing is taken back later', async () => {
  await join(me, { entry_kind: 'task', task_value: '5.00' });
  const mine = `hall/groups/${EVENING}/tasks/mine`;
  const { tasks_version, summary } = (await me.ask('GET', mine)).body;
  // Everything that remains is passed in one go, so the task is complete when the place is handed
  // on.
  const all = write({ task_value: summary.remaining_total, tasks_version });
  await me.ask('POST', `${mine}/actions/progress`, all);
  // Read after the progress was written, so that the transfer is based on the place as it is now.
  const place = placeOf(await booking(), me);
  const body = { source_membership_version: place.version, target_uid: 'u_1003' };
  // The target isn't a member of this group, which must be found out before the place changes
  // hands. The same version serves for the next try.
  const stranger = await act(me, 'POST', `memberships/${place.membership_id}/actions/transfer`, body);
  expect(stranger.body.msg).toBe('该成员已不在群聊中');
  const host = await service.login('江晚');
  const taken = (await booking()).memberships[0]!;
  // A host may take others off the list. The first person loses the place here so as to be free to
  // receive another one.
  await act(host, 'DELETE', `memberships/${taken.membership_id}`, { membership_version: taken.version });
  const target = { ...body, target_uid: taken.uid };
  expect((await act(me, 'POST', `memberships/${place.membership_id}/actions/transfer`, target)).status).toBe(
    200,
  );
  // Everybody behind the removed person has moved up by one, hence the position. The task keeps
  // its id and the 5 that were passed, so the new holder has nothing left to do.
  expect(placeOf(await booking(), taken)).toMatchObject({
    position: place.position - 1,
    source_kind: 'transfer',
    task: { task_id: place.task!.task_id, completed_value: '5' },
  });
  const [record] = (await me.ask('GET', mine)).body.progress_records;
  // Once a place was handed on, the progress behind it is fixed: the record says so, and the
  // attempt to revoke it is refused as well.
  expect(record.removable).toBe(false);
  const revoke = `${mine}/progress-records/${record.progress_id}/actions/revoke`;
  expect((await me.ask('POST', revoke, write({ progress_version: record.version }))).status).toBe(403);
  // Nor is it passed anew once the other one has left.
  const handedOn = placeOf(await booking(), taken);
  await act(host, 'DELETE', `memberships/${handedOn.membership_id}`, {
    membership_version: handedOn.version,
  });
  await join(me, { entry_kind: 'task', task_value: '5.00' });
  // No progress was written after this sign-up, so the task can only be complete through what was
  // passed before.
  expect(placeOf(await booking(), me).task?.status).toBe('completed');
});

it('what was passed for a place given up counts when one comes back, unless it is taken back', async () => {
  const path = `hall/groups/${SONGS}/tasks/mine`;
  // Returns the place as the list shows it, with the version that giving it up requires.
  const signUp = async () => {
    await join(me, { entry_kind: 'task', task_value: '20.00' }, SONGS);
    return placeOf(await booking(SONGS), me);
  };
  const giveUp = async ({ membership_id, version }: HallQueueMembership) => {
    const body = { membership_version: version };
    expect((await act(me, 'DELETE', `memberships/${membership_id}`, body, SONGS)).status).toBe(200);
  };
  await signUp();
  // Read after signing up, because the progress has to be based on the tasks as they are with the
  // new one.
  const { tasks_version } = (await me.ask('GET', path)).body;
  await me.ask('POST', `${path}/actions/progress`, write({ task_value: '20', tasks_version }));
  // The place is read again, as the one that signUp returned dates from before the progress.
  await giveUp(placeOf(await booking(SONGS), me));
  const again = await signUp();
  expect(again.task).toMatchObject({ status: 'completed', completed_value: '20' });
  await giveUp(again);

  const [{ progress_id, version }] = (await me.ask('GET', path)).body.progress_records;
  const revoke = write({ progress_version: version });
  await me.ask('POST', `${path}/progress-records/${progress_id}/actions/revoke`, revoke);
  const summary = async () => (await me.ask('GET', path)).body.summary;
  // Without a place nothing remains to be done, and the revoked record no longer counts for today.
  expect(await summary()).toMatchObject({ remaining_total: '0', today_total: '0' });
  await signUp();
  // Before the revocation the same sign-up came back completed; now all 20 are open again.
  expect(await summary()).toMatchObject({ remaining_total: '20', today_total: '0' });
});

it('raises the own task only', async () => {
  await join(me, { entry_kind: 'task', task_value: '2.00' });
  const place = placeOf(await booking(), me);
  // Both attempts use the version read above, since the refused one doesn't change the place.
  const upgrade = (task_key: string) =>
    act(me, 'POST', `memberships/${place.membership_id}/actions/upgrade-task`, {
      membership_version: place.version,
      task_key,
    });
  // A task of 2 can't be lowered to 1.
  expect((await upgrade('score_1_00')).status).toBe(422);
  // The existing task is raised and keeps its id. The place shows the value with two decimals, the
  // task without them.
  expect((await upgrade('score_5_00')).body.membership).toMatchObject({
    task_value: '5.00',
    task: { task_id: place.task!.task_id, task_value: '5' },
  });
});

it('hosts call people to the mic, and empty a list that isn’t served yet', async () => {
  const host = await service.login('江晚');
  const [first] = (await booking()).memberships;
  // Only the first person is named, so the count is 1 although more are on the list.
  const remind = await act(host, 'POST', 'actions/remind', {
    membership_ids: [first!.membership_id],
    all: false,
  });
  expect(remind.body).toEqual({ target_count: 1 });
  const { payload } = await me.command('hallRuntimeChanged');
  expect(payload.param).toMatchObject({
    event_type: 'hall.queue.reminder.requested',
    payload: { targets: [{ uid: first!.uid }], public_appearance_event: { event_type: 'return_reminder' } },
  });
  // This person is an ordinary member here, and only the one who hosts gets through below.
  expect((await act(me, 'POST', 'actions/clear')).status).toBe(403);
  // The list can begin anew only while its repairs still end within the hour.
  const before = await booking();
  expect((await act(host, 'POST', 'actions/requeue')).status).toBe(200);
  const after = await booking();
  expect(after.memberships).toEqual([]);
  // Sign-up opens later than it did before. Only a lower bound is checked, so the exact moment of
  // the request doesn't matter.
  expect(Date.parse(after.collection_open_at) - Date.parse(before.collection_open_at)).toBeGreaterThan(
    7 * MINUTE,
  );
  // The list is empty after beginning anew, so somebody has to sign up for the clearing to have an
  // effect.
  await join(me);
  expect((await act(host, 'POST', 'actions/clear')).status).toBe(200);
  expect((await booking()).memberships).toEqual([]);
});

it('a leave ends by coming back, or somebody else takes the place', async () => {
  const away = (peer: Peer, no = EVENING) => peer.ask('POST', `hall/groups/${no}/away-sessions`, write({}));
  // Only those in the round that serves can go away, and this person has no place there.
  expect((await away(me)).body).toMatchObject({
    code: 'HALL_AWAY_STATE_CONFLICT',
    msg: '你当前档没有有效麦序',
  });
  const served = (await serving()).cycle.memberships.map(({ display_name }) => display_name as SeedName);
  const peer = await service.login(served[0]!);
  const left = await away(peer);
  expect(left.body).toMatchObject({ status: 'active', leave_ordinal: 1 });
  const path = `hall/groups/${EVENING}/away-sessions/${left.body.away_id}/actions/return`;
  expect((await peer.ask('POST', path, write({ away_version: left.body.version }))).status).toBe(200);
  // Coming back ends the leave, but it still counts, so the next one is the second.
  expect((await away(peer)).body.leave_ordinal).toBe(2);

  // It is 20:24 now, which is too long for a leave that began at about 20:08.
  service.control.advanceClock(16 * MINUTE);
  // Read after the clock has moved, as the transfer needs the versions of the place and of the
  // leave as they are once it is overdue.
  const { cycle } = await serving();
  const place = placeOf(cycle, peer);
  expect(place.away).toMatchObject({ status: 'overdue' });
  const host = await service.login('江晚');
  // Written out in full because act addresses the round that collects, while this place belongs to
  // the one that serves. The number and version of the leave tie the transfer to this very
  // absence.
  const replaced = await host.ask(
    'POST',
    `hall/groups/${EVENING}/queue-cycles/${cycle.cycle_id}/memberships/${place.membership_id}/actions/transfer`,
    write({
      expected_version: cycle.queue_version,
      source_membership_version: place.version,
      target_uid: me.uid,
      away_no: place.away!.away_no,
      away_version: place.away!.version,
    }),
  );
  expect(replaced.status).toBe(200);
  expect(names((await serving()).cycle.memberships)).toContain('知夏');
  // With the place gone, the leave is over for the one who had it.
  expect((await peer.ask('GET', `hall/groups/${EVENING}/overview`)).body.active_leave).toBeNull();
});

it('whoever is away and hands the place on is away no longer, and the next one keeps it with its task', async () => {
  const owner = await service.login('阿鹿');
  const path = `hall/groups/${EVENING}`;
  const { queue } = (await owner.ask<HallGroupSettings>('GET', `${path}/settings`)).body;
  // Sign-up goes on for the first minutes of the hour.
  const publish_insert = { publish_start_minute: 30, insert_deadline_minute: 80 };
  const changes = { publish_insert, other: { report_auto_cancel_enabled: true } };
  await owner.ask('PUT', `${path}/settings/queue`, write({ base_version: queue.version, changes }));
  const { cycle } = await serving();
  // Somebody with a task is needed, since the end of the test looks at what becomes of it.
  const served = cycle.memberships.find(({ task }) => task)!;
  const peer = await service.login(served.display_name as SeedName);
  expect((await peer.ask('POST', `${path}/away-sessions`, write({}))).status).toBe(200);
  // Going away changes the place, so it is read again for its version and not taken from the cycle
  // above.
  const place = placeOf((await serving()).cycle, peer);
  const transfer = `queue-cycles/${cycle.cycle_id}/memberships/${place.membership_id}/actions/transfer`;
  // The version of the list dates from before the leave and is still accepted: going away doesn't
  // touch the list itself.
  const based = { expected_version: cycle.queue_version, source_membership_version: place.version };
  const given = await peer.ask('POST', `${path}/${transfer}`, write({ ...based, target_uid: me.uid }));
  expect(given.status).toBe(200);
  expect((await peer.ask('GET', `${path}/overview`)).body.active_leave).toBeNull();
  // At 20:24 a leave that still ran would be overdue. It ended with the transfer, so the new
  // holder keeps the place, and the task is still open.
  service.control.advanceClock(16 * MINUTE);
  expect(placeOf((await serving()).cycle, me).task).toMatchObject({ status: 'pending' });
});

it('a batch tries each hall by its own rules', async () => {
  const items = await Promise.all(
    [EVENING, SONGS].map(async (group_no) => {
      // Every hall has its own round and version, so each item carries those of its group.
      const { cycle_id, queue_version: expected_version } = await booking(group_no);
      return { group_no, cycle_id, expected_version, entry_kind: 'normal', task_value: '' };
    }),
  );
  // The round of the evening hall is named under another group, so this item has to fail on its
  // own.
  const stale = { ...items[0], group_no: 'g_700501' };
  const { body } = await me.ask('POST', 'hall/batch/queue-entries', write({ items: [...items, stale] }));
  // The answers come in the order of the items. One success and two failures show that a refused
  // item doesn't undo the others.
  expect(body.items).toMatchObject([
    { group_no: EVENING, success: true },
    { group_no: SONGS, success: false, retryable: false, message: '本轮麦序已满' },
    { group_no: 'g_700501', success: false },
  ]);
});
