/*
 * Checks the settings of halls through the requests that people's clients send, against one
 * running service filled with the hall samples. The tests share this service and its store, so
 * what one saves is what the next one finds; they read the current version before they write, and
 * the mode that one test switches on is switched off again for the last one. Only the test of
 * older halls works without the service, on a store in a temporary folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import type { HallGroupSettings, HallSettingsOptions } from '../../src/hall/core/records/settings.ts';
import { Store } from '../store/Store.ts';
import type { Peer, Reply } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { builtInTypeID, defaultHall } from './defaults.ts';
import { EVENING, NIGHT, PRACTICE } from './sampleHalls.ts';
import { hallOf } from './settings.ts';

let service: TestService;
let owner: Peer;
/**
 * 知夏 is an ordinary member of `EVENING` but owns `PRACTICE` and manages the group of `SONGS`, so
 * the same peer serves for refusals and for managing.
 */
let member: Peer;
beforeAll(async () => {
  // The offset is written out, so the time zone of the machine doesn't shift the hour. The samples
  // count back from this moment, and the states expected in the last test depend on it.
  const startAt = Date.parse('2026-03-04T20:35:00+08:00');
  service = await startTestService({ samples: ['hall'], startAt });
  owner = await service.connect('阿鹿');
  member = await service.connect('知夏');
});
afterAll(() => service.stop());

/**
 * Gives every write a `request_id` of its own: r1, r2 and so on.
 */
let requests = 0;
const write = <Body extends object>(request: Body) => ({
  schema_version: 1,
  request_id: `r${++requests}`,
  ...request,
});
const settings = async (peer: Peer, no = EVENING) =>
  (await peer.ask<HallGroupSettings>('GET', `hall/groups/${no}/settings`)).body;
/**
 * `changes` holds only the fields to change; `base_version` must be the current version of the
 * queue rules, or the request is refused as stale.
 */
const queue = (peer: Peer, base_version: string, changes: object, no = EVENING) =>
  peer.ask('PUT', `hall/groups/${no}/settings/queue`, write({ base_version, changes }));

/**
 * Status and error code alone, so that a refusal can be compared without its text and details.
 */
const facts = ({ status, body }: Reply<{ code?: string }>) => [status, body.code];

it('members read everything and change nothing, in ordinary groups too', async () => {
  for (const no of [EVENING, 'g_700501']) {
    const read = await settings(member, no);
    expect(Object.values(read.permissions)).toEqual(Array(6).fill(false));
    const options = await member.ask<HallSettingsOptions>('GET', `hall/groups/${no}/settings/options`);
    expect(options.body.options_version).toBe(read.options_version);
    const shown = await member.ask('GET', `hall/groups/${no}/settings/public`);
    expect(shown).toMatchObject({ status: 200, body: { welcome_text: '' } });
    expect(shown.body).not.toHaveProperty('member_leave_notice_text');
    expect(read.top_card.types.map(({ type_id }) => type_id)).toContain(builtInTypeID(no, 'charm'));
  }
  const ordinary = 'hall/groups/g_700501';
  // An ordinary group answers the overview with lineup mode off, but has no runtime context at
  // all.
  expect((await member.ask('GET', `${ordinary}/overview`)).body.hall_enabled).toBe(false);
  expect((await member.ask('GET', `${ordinary}/runtime-context`)).status).toBe(404);
  // The version is current, so the refusal can only come from the missing permission.
  const { version } = (await settings(member)).queue;
  const denied = await queue(member, version, { other: { buy8_enabled: false } });
  expect(facts(denied)).toEqual([403, 'HALL_PERMISSION_DENIED']);
  const outsider = await service.login('半夏');
  expect(facts(await outsider.ask('GET', `hall/groups/${EVENING}/settings`))).toEqual([
    403,
    'HALL_NOT_MEMBER',
  ]);
  // The same outsider gets 403 for a group that exists and 404 for one that doesn't.
  expect(facts(await outsider.ask('GET', 'hall/groups/g_0/settings'))).toEqual([404, 'GROUP_NOT_FOUND']);
});

it('sign-up of a new hall can begin at any minute', async () => {
  const no = 'g_700501';
  const newOwner = await service.login('白榆');
  const { version } = (await settings(newOwner, no)).queue;
  // The same minute is refused for `EVENING` further down, where the samples have set
  // `publish_end_minute` to 60. This group goes by the default rules.
  const saved = await queue(newOwner, version, { publish_insert: { publish_start_minute: 59 } }, no);
  expect(saved.status).toBe(200);
});

it('merges one field of one group of rules, and refuses a stale version', async () => {
  const before = (await settings(owner)).queue;
  const saved = await queue(owner, before.version, { repair_queue: { normal_cancel_minute: 20 } });
  // The version is taken off because it has changed. Comparing all the rest shows that neither the
  // other fields nor the other groups of rules were touched.
  const { version, ...rules } = saved.body.queue;
  expect(rules).toEqual({
    publish_insert: before.publish_insert,
    repair_queue: { ...before.repair_queue, normal_cancel_minute: 20 },
    other: before.other,
  });
  // The change reaches another member's client, with the version that the writer got in the reply.
  const { payload } = await member.command('hallGroupSettingsUpdated');
  expect(payload.param).toMatchObject({ group_no: EVENING, config_version: saved.body.config_version });
  // `before.version` was used up by the first save.
  const stale = await queue(owner, before.version, { repair_queue: { normal_cancel_minute: 30 } });
  expect(facts(stale)).toEqual([409, 'HALL_SETTINGS_VERSION_CONFLICT']);
  // The version from that save still holds, so the refused write hasn't moved it.
  expect(await queue(owner, version, { other: { buy8_enabled: false } })).toMatchObject({ status: 200 });
});

// The cases run against the sample rules of `EVENING`, where sign-up ends at minute 60: an insert
// deadline of 60 is refused as well, so being equal isn't enough. In the last case the key is what
// repeats, while the values 1.00 and 2.00 differ.
it.each<[string, object]>([
  ['an unknown field', { other: { price: 1 } }],
  ['a text for a number', { repair_queue: { queue_size: '6' } }],
  ['a number out of range', { repair_queue: { queue_size: 0 } }],
  ['three decimals', { other: { buy8_min_value: '1.234' } }],
  ['an unknown kind', { publish_insert: { insert_type: 'none' } }],
  ['sign-up beyond its hour', { publish_insert: { publish_start_minute: 59 } }],
  ['inserting before sign-up has closed', { publish_insert: { insert_deadline_minute: 60 } }],
  [
    'the same task value twice',
    {
      publish_insert: {
        task_assignment: {
          items: [
            { key: 'a', value: '1.00' },
            { key: 'a', value: '2.00' },
          ],
        },
      },
    },
  ],
])('refuses %s with a reason for people', async (_name, changes) => {
  // Read anew for each case, so that the answer is 422 for the content and not 409 for the
  // version.
  const { version } = (await settings(owner)).queue;
  const { status, body } = await queue(owner, version, changes);
  expect([status, body.code]).toEqual([422, 'HALL_VALIDATION_FAILED']);
  // The reason has to contain at least one Chinese character.
  expect(body.details.reason).toMatch(/\p{Script=Han}/u);
});

it('keeps types with versions of their own, and says when one is gone', async () => {
  const path = `hall/groups/${EVENING}/report/statistic-types`;
  const fields = { name: '礼物流水', method: 'numeric_sum', business_unit: 'cny', collect_screenshot: true };
  let { version: base_version } = (await settings(owner)).report;
  const added = await owner.ask('POST', path, write({ base_version, changes: fields }));
  const type = added.body.report.statistic_types.find((one: { name: string }) => one.name === '礼物流水');
  expect(type).toMatchObject({ ...fields, enabled: true });
  // Each successful change gives the report a new version, which the next request has to name.
  base_version = added.body.report.version;
  // The name differs by a leading space only and still counts as taken.
  const again = await owner.ask(
    'POST',
    path,
    write({ base_version, changes: { ...fields, name: ' 礼物流水' } }),
  );
  expect(again.status).toBe(422);
  // Two versions go along: that of the whole report and that of the type. The deletion below
  // succeeds with both, so the two refused requests before it have changed neither.
  const item = { base_version, item_version: type.version };
  const other = await owner.ask(
    'PUT',
    `${path}/${type.type_id}`,
    write({ ...item, changes: { ...fields, method: 'text' } }),
  );
  expect(other.status).toBe(422);
  const removed = await owner.ask('DELETE', `${path}/${type.type_id}`, write(item));
  expect(removed.body.report.statistic_types).not.toContainEqual(
    expect.objectContaining({ name: '礼物流水' }),
  );
  base_version = removed.body.report.version;
  // The new `base_version` replaces the old one in `item`. The report is therefore up to date, and
  // the 404 is about the type itself.
  const gone = await owner.ask('DELETE', `${path}/${type.type_id}`, write({ ...item, base_version }));
  expect(facts(gone)).toEqual([404, 'HALL_RESOURCE_NOT_FOUND']);
});

it('a setting that comes new stands in the rules of halls that are older', () => {
  const folder = mkdtempSync(join(tmpdir(), 'corvale-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const { other, ...hall } = defaultHall(EVENING);
  const older = new Store(folder);
  // Stored with a single field in `other`, as if the rest of them had not existed yet.
  older.table('halls').put(EVENING, { ...hall, other: { buy8_enabled: true } });
  // Closed first, so that the second store reads what has been written to the folder.
  older.close();
  // The stored `true` is kept, and the fields that are missing come from the defaults.
  expect(hallOf(new Store(folder), EVENING)).toEqual({ ...hall, other: { ...other, buy8_enabled: true } });
});

const doing = async (group_nos: string[]) =>
  (await member.ask('POST', 'hall/conversation-metadata/batch', { schema_version: 1, group_nos })).body.items;

it('copies rules between halls that the user manages, and switches lineup mode', async () => {
  const managed = (await member.ask('GET', 'hall/groups?scope=managed&queue_mode_enabled=true')).body.items;
  // Both conditions filter: `PRACTICE` is managed but off, and `EVENING` is on but not managed by
  // this user.
  expect(managed.map((group: { name: string }) => group.name)).toEqual(['星野点歌厅']);
  const source = managed[0];
  const target = await settings(member, PRACTICE);
  // Names the versions of both halls, the one copied from and the one written to.
  const copy = write({
    source_group_no: source.group_no,
    source_version: source.queue_version,
    target_base_version: target.queue.version,
    rule_groups: ['repair_queue'],
  });
  const copied = await member.ask('POST', `hall/groups/${PRACTICE}/settings/queue/copy`, copy);
  // The samples give `SONGS` a `queue_size` of 4. `publish_insert` wasn't listed in `rule_groups`,
  // so it stays as it was.
  expect(copied.body.queue.repair_queue.queue_size).toBe(4);
  expect(copied.body.queue.publish_insert).toEqual(target.queue.publish_insert);

  const mode = `hall/groups/${PRACTICE}/mode`;
  const enabled = async () => (await member.ask('GET', `hall/groups/${PRACTICE}/overview`)).body.hall_enabled;
  // This version was read before the copy and is still accepted: the mode has a version apart from
  // that of the queue rules.
  const on = write({ base_version: target.queue_mode.version, changes: { enabled: true } });
  const { body } = await member.ask('PUT', mode, on);
  expect([body.queue_mode.enabled, await enabled()]).toEqual([true, true]);
  await member.command('hallRuntimeChanged');
  expect(await doing([PRACTICE])).toEqual([{ group_no: PRACTICE, hall_state: 'SCHEDULING' }]);
  // Switched off again, as the last test expects this hall to be resting.
  const off = write({ base_version: body.queue_mode.version, changes: { enabled: false } });
  await member.ask('PUT', mode, off);
  expect(await enabled()).toBe(false);
});

it('says in the list what a hall is doing', async () => {
  // Four groups are asked for and three come back: the ordinary one is left out.
  expect(await doing([EVENING, NIGHT, PRACTICE, 'g_700501'])).toEqual([
    { group_no: EVENING, hall_state: 'QUEUEING' },
    { group_no: NIGHT, hall_state: 'QUEUEING' },
    { group_no: PRACTICE, hall_state: 'RESTING' },
  ]);
});
