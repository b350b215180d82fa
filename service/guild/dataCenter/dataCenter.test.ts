/*
 * Drives a running test service over HTTP, as the owner and as a member of a sample hall, and
 * checks that corrections show up in the same way wherever the data can be read. The service
 * starts once with a set clock and is shared by all tests, so what one test changes is still there
 * for the next. The helpers at the top build paths and requests for one default day; everywhere
 * reads a single figure in four ways, and most of the correction tests rest on it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { CursorPage, ItemList } from '../../../src/hall/core/records/common.ts';
import type {
  DataCenterGroup,
  DataCenterRecord,
  DataCenterRow,
  DataCenterTable,
  MetricDefinition,
  RecordCorrection,
  SettledHour,
} from '../../../src/hall/core/records/dataCenter.ts';
import type { ReportFeedItem } from '../../../src/hall/core/records/reports.ts';
import { EVENING } from '../../hall/sampleHalls.ts';
import type { Peer } from '../../testing/Peer.ts';
import { startTestService, type TestService } from '../../testing/startTestService.ts';
import { textCell } from './csv.ts';

let service: TestService;
let owner: Peer;
let member: Peer;
beforeAll(async () => {
  // The clock starts in the evening at +08:00, so the current day already has hours behind it and
  // the default day below is complete.
  const startAt = Date.parse('2026-03-04T20:35:00+08:00');
  service = await startTestService({ samples: ['hall', 'hallHistory', 'reports'], startAt });
  [owner, member] = await Promise.all([service.login('阿鹿'), service.login('知夏')]);
});
afterAll(() => service.stop());

/**
 * Midnight to midnight at +08:00, which is 16:00 UTC, for the day before the one on which the
 * service starts.
 */
const day = { start_at: '2026-03-02T16:00:00.000Z', end_at: '2026-03-03T16:00:00.000Z' };
/**
 * query is spread last, so a test can replace the scope or the day and keep the rest.
 */
const path = (rest: string, query: object = {}) =>
  `hall/data-center/groups/${EVENING}/${rest}?${new URLSearchParams({ scope: 'all', ...day, ...query })}`;
/**
 * Gives only the body and drops the status; tests about refusals use ask or write instead.
 */
const read = async <Answer>(rest: string, query: object = {}, peer = owner) =>
  (await peer.ask<Answer>('GET', path(rest, query))).body;
/**
 * Gives each write a request_id of its own (d1, d2 and so on), so that sending the same body twice
 * makes two separate requests.
 */
let requests = 0;
const write = (method: string, rest: string, body: object, peer = owner) =>
  peer.ask<DataCenterRecord>(method, path(rest), {
    schema_version: 1,
    request_id: `d${++requests}`,
    ...body,
  });

/**
 * A row or metric that isn't there counts as 0, so a figure that was never counted can be compared
 * with one that went back to zero.
 */
const amountOf = (row: DataCenterRow | undefined, metric: string) =>
  row?.metrics.find(({ key }) => key === metric)?.numeric_value ?? '0';

/**
 * The exported table has names in its head and no keys, so its columns are found by these parts of
 * their names.
 */
const names: Record<string, string> = { normal_mic: '普通', task_completed: '任务', all_mic: '全麦' };

/** What each way to read says about one person, hour and metric. */
async function everywhere(uid: string, slot_id: string, metric: string, range: object = {}) {
  // Narrows each answer to one person and one hour, which is why the first row is enough further
  // down. A given range takes the place of the default day.
  const target = { target_uid: uid, slot_id, ...range };
  const summary = await read<DataCenterTable>('summaries', target);
  const daily = await read<DataCenterTable>('daily-details', target);
  const facts = await read<CursorPage<DataCenterRecord>>('records', { ...target, period_key: slot_id });
  // This view lists single facts, of other metrics too, so the figure has to be filtered and added
  // up here.
  const sum = facts.items
    .filter(({ metric_key }) => metric_key === metric)
    .reduce((all, { numeric_value }) => all + Number(numeric_value), 0);
  // The export is a CSV file and not JSON, so it is fetched directly, with the owner's token in
  // the header.
  const csv = await fetch(`${service.address}/api/v1/${path('export', { ...target, view: 'summary' })}`, {
    headers: { token: owner.token },
  });
  // trim removes the last line break, which would otherwise give an empty extra line. Without a
  // data row, row is empty and the figure below becomes 0.
  const [head, row = ''] = (await csv.text()).trim().split('\r\n');
  // Splitting at commas is enough as long as no name in the sample contains one. A column that
  // isn't found gives -1, which reads as undefined and then as 0.
  const column = head!.split(',').findIndex((cell) => cell.includes(names[metric]!));
  const values = [
    amountOf(summary.items[0], metric),
    amountOf(daily.items[0], metric),
    sum,
    row.split(',')[column] ?? 0,
  ];
  return values.map(Number);
}

it('summary, hours, facts and the exported table always agree', async () => {
  const { items } = await read<CursorPage<DataCenterRecord>>('records', { metric_keys: 'normal_mic' });
  // Any counted fact will do: it supplies a person, an hour and a time that surely belong
  // together.
  const { uid, slot_id = '', record_id, occurred_at } = items[0]!;
  expect(await everywhere(uid, slot_id, 'normal_mic')).toEqual([1, 1, 1, 1]);

  // A negative fraction shows that the sign and the decimals survive on all four ways. The time is
  // taken from the existing fact, so the new one must land in the same hour.
  const fields = { uid, metric_key: 'task_completed', value: '-0.35', reason: '漏记', occurred_at };
  // The sample may already hold tasks for this hour, so the later figures are measured against
  // this one.
  const before = (await everywhere(uid, slot_id, 'task_completed'))[0]!;
  const added = (await write('POST', 'records', fields)).body;
  expect(added).toMatchObject({ slot_id, last_correction: { type: 'manual_create', reason: '漏记' } });
  expect(await everywhere(uid, slot_id, 'task_completed')).toEqual(Array(4).fill(before - 0.35));

  const changed = { expected_revision: added.revision, value: '2', reason: '填错' };
  expect((await write('PUT', `records/${added.record_id}`, changed)).status).toBe(200);
  // The first PUT has moved the revision on, so the same request is now out of date and must not
  // count a second time.
  expect((await write('PUT', `records/${added.record_id}`, changed)).status).toBe(409);
  // The new value replaces the old one: before + 2, and not before - 0.35 + 2.
  expect(await everywhere(uid, slot_id, 'task_completed')).toEqual(Array(4).fill(before + 2));
  // Revision 2 is the one after the single successful change; the refused PUT didn't raise it.
  const revoke = { expected_revision: '2', reason: '重复' };
  expect((await write('POST', `records/${added.record_id}/actions/revoke`, revoke)).status).toBe(200);
  expect(await everywhere(uid, slot_id, 'task_completed')).toEqual(Array(4).fill(before));
  // Without include_revoked the fact would be missing from this list, though it is still stored.
  const all = await read<CursorPage<DataCenterRecord>>('records', { include_revoked: true, slot_id });
  expect(all.items.find((one) => one.record_id === added.record_id)).toMatchObject({ revoked: true });
  const history = await read<CursorPage<RecordCorrection>>(`records/${added.record_id}/history`);
  expect(history.items.map(({ type }) => type)).toEqual(['manual_revoke', 'manual_replace', 'manual_create']);

  // An hour is corrected as a whole.
  const single = { expected_revision: '1', value: '3', reason: '改' };
  // The refusal comes from the kind of fact, which is checked before the revision.
  expect((await write('PUT', `records/${record_id}`, single)).status).toBe(422);
  const { revision } = await read<SettledHour>(`settled-hours/${slot_id}`);
  const changes = [{ uid, metric_key: 'normal_mic', action: 'exclude' }];
  const correction = { base_revision: revision, reason: '提前下麦', changes };
  expect((await write('POST', `settled-hours/${slot_id}/corrections`, correction)).status).toBe(200);
  // Leaving the person out of the hour takes away the 1 that all four ways showed at the start.
  // The sample stays changed for the tests that follow.
  expect(await everywhere(uid, slot_id, 'normal_mic')).toEqual([0, 0, 0, 0]);
});

it('a report counts for each of its members until it is revoked', async () => {
  const at = (path: string) => `hall/groups/${EVENING}/${path}`;
  const context = (await owner.ask('GET', at('runtime-context'))).body;
  const { statistic_types } = (await owner.ask('GET', at('settings'))).body.report;
  const type = statistic_types.find(({ type_id }: { type_id: string }) => type_id === 'all_mic');
  // A report can only be sent with values read beforehand: the token from the runtime context, and
  // the type's version from the settings.
  const { report_runtime_token } = context.report_submission;
  const report = await owner.ask('POST', at('report-submissions'), {
    schema_version: 2,
    request_id: 'report',
    statistic_type_id: type.type_id,
    statistic_type_version: type.version,
    value: '+2',
    member_uids: [owner.uid, member.uid],
    image_asset_ids: [],
    runtime_context: { schema_version: 2, report_runtime_token },
  });
  // The report is made at the service's current time, so its facts fall on the day after the
  // default one.
  const today = { start_at: '2026-03-03T16:00:00.000Z', end_at: '2026-03-04T16:00:00.000Z' };
  // include_revoked is set from the start, so that the same query still finds the facts after the
  // revocation.
  const reported = { ...today, metric_keys: 'all_mic', include_revoked: true };
  const { items } = await read<CursorPage<DataCenterRecord>>('records', reported);
  // One report gives one fact for each member it names, and each of them carries the report's id
  // as its source.
  const facts = items.filter(({ source_id }) => source_id === report.body.report_id);
  expect(facts.map(({ uid }) => uid).sort()).toEqual([member.uid, owner.uid].sort());
  // A function, because the figures are read twice: before the report is revoked and after.
  const values = () => everywhere(member.uid, facts[0]!.slot_id!, 'all_mic', today);
  expect(await values()).toEqual([2, 2, 2, 2]);

  const path = at(`report-submissions/${report.body.report_id}/actions/revoke`);
  const revoke = { schema_version: 2, request_id: 'revoke', reason: '填错' };
  await owner.ask('POST', path, { ...revoke, expected_version: report.body.version });
  expect(await values()).toEqual([0, 0, 0, 0]);
  const after = await read<CursorPage<DataCenterRecord>>('records', reported);
  expect(after.items.find(({ record_id }) => record_id === facts[0]!.record_id)?.revoked).toBe(true);
  const history = await read<CursorPage<RecordCorrection>>(`records/${facts[0]!.record_id}/history`);
  // Revoking the report leaves its own trace on the fact, of type revoke, where a single
  // revocation by hand leaves manual_revoke. Matching against an array also fixes the length, so
  // there is exactly one entry.
  expect(history.items).toMatchObject([{ type: 'revoke', actor_uid: owner.uid, reason: '填错' }]);
});

it('a report whose facts were all revoked one by one reads as revoked', async () => {
  const at = `hall/groups/${EVENING}/report-submissions?limit=100`;
  const feed = async () => (await owner.ask<CursorPage<ReportFeedItem>>('GET', at)).body.items;
  // Two members are needed to see the state in between, with one fact revoked and one still
  // counting.
  const { report_id, member_uids } = (await feed()).find(
    ({ submission }) => submission?.status === 'submitted' && submission.member_uids.length === 2,
  )!.submission!;
  const states: unknown[] = [];
  for (const uid of member_uids) {
    const revoke = { expected_revision: '1', reason: '重复' };
    // The id of a report's fact is made up of the report's id and the member's uid.
    const { status } = await write('POST', `records/${report_id}_${uid}/actions/revoke`, revoke);
    const { submission } = (await feed()).find(({ record_id }) => record_id === report_id)!;
    states.push([status, submission!.status, submission!.available_actions]);
  }
  // The report stays submitted, and can be revoked, while one fact is left. With the last one gone
  // it reads as revoked and offers no action any more.
  expect(states).toEqual([
    [200, 'submitted', ['revoke']],
    [200, 'revoked', []],
  ]);
});

it('in a hall that hosts the same hours every day, nothing has changed since yesterday', async () => {
  const today = { start_at: '2026-03-03T16:00:00.000Z', end_at: '2026-03-04T16:00:00.000Z' };
  const { overview } = await read<DataCenterTable>('summaries', today);
  // Looks at host_mic, which no earlier test corrects. The test at the end that includes somebody
  // for host_mic changes the day before this one, so it should stay behind it.
  const hosted = overview!.statistic_cards!.find(({ key }) => key === 'host_mic');
  expect(hosted).toMatchObject({ comparable: true, change_percent: '0.0' });
});

it('members see their own data and change nothing', async () => {
  const all = await member.ask('GET', path('summaries'));
  expect(all.status).toBe(403);
  // Asks for the owner's data within the member's own scope: the scope has to win over target_uid.
  const own = { scope: 'mine', target_uid: owner.uid };
  const mine = await read<DataCenterTable>('daily-details', own, member);
  // every is also true for an empty list, so the next line proves something only if there are
  // rows.
  expect(mine.items.length).toBeGreaterThan(0);
  expect(mine.items.every(({ uid }) => uid === member.uid)).toBe(true);
  const { items } = await read<CursorPage<DataCenterRecord>>('records', own, member);
  // The bodies lack the revision and the reason, so a 403 also shows that rights are checked
  // before the content.
  const refused = [
    await write('POST', `records/${items[0]!.record_id}/actions/revoke`, {}, member),
    await write('POST', `settled-hours/${items[0]!.slot_id}/corrections`, {}, member),
  ];
  expect(refused.map(({ status }) => status)).toEqual([403, 403]);
});

it('lists halls by name and number, and every metric that a hall counts', async () => {
  const halls = async (query: object) => {
    const all = new URLSearchParams({ hall_enabled: 'true', ...query } as Record<string, string>);
    const { items } = (await member.ask<CursorPage<DataCenterGroup>>('GET', `hall/data-center/groups?${all}`))
      .body;
    return items.map(({ group_no }) => group_no);
  };
  expect(await halls({ keyword: '晚风' })).toEqual([EVENING]);
  expect(await halls({ keyword: EVENING })).toEqual([EVENING]);
  // This member belongs to the hall but may not see all of its data, so the hall is missing from
  // the list for scope all.
  expect(await halls({ scope: 'all' })).not.toContain(EVENING);
  const { items } = await read<ItemList<MetricDefinition>>('metric-definitions');
  expect(items.slice(0, 2).map(({ key }) => key)).toEqual(['normal_mic', 'host_mic']);
  expect(items.some(({ authority_profile }) => authority_profile === 'report_submission')).toBe(true);
});

it('pages of facts hold each fact once', async () => {
  const seen: string[] = [];
  let cursor = '';
  do {
    // Small pages make the cursor matter: more than 20 facts at 7 a page take at least three
    // requests. The empty cursor asks for the first page, and a missing next_cursor ends the loop.
    const page = await read<CursorPage<DataCenterRecord>>('records', { limit: 7, cursor });
    seen.push(...page.items.map(({ record_id }) => record_id));
    cursor = page.next_cursor ?? '';
  } while (cursor);
  expect(seen.length).toBeGreaterThan(20);
  // A set drops duplicates, so equal sizes mean that no fact came on two pages.
  expect(new Set(seen).size).toBe(seen.length);
});

// Text that begins like a formula gets an apostrophe in front, quotes inside are doubled, and a
// comma stays within its cell thanks to the outer quotes.
it.each([
  ['=HYPERLINK("x")', `"'=HYPERLINK(""x"")"`],
  ['-5', `"'-5"`],
  ['阿鹿, 主持', '"阿鹿, 主持"'],
])('the cell of %s is text', (text, cell) => {
  expect(textCell(text)).toBe(cell);
});

it('whoever has left the hall since can still be counted for an hour', async () => {
  const left = await service.login('糯米');
  const { items } = await read<CursorPage<DataCenterRecord>>('records', { metric_keys: 'host_mic' });
  const { slot_id = '' } = items[0]!;
  // Leaving has to come first, so that the correction can only rest on the record of a former
  // member.
  expect((await left.ask('POST', `groups/${EVENING}/exit`)).status).toBe(200);
  const include = async (uid: string) => {
    // Read anew for each attempt: a successful correction changes the revision, and an old one
    // would give 409 in place of the expected 422.
    const { revision } = await read<SettledHour>(`settled-hours/${slot_id}`);
    const changes = [{ uid, metric_key: 'host_mic', action: 'include' }];
    const correction = { base_revision: revision, reason: '当晚代班', changes };
    return (await write('POST', `settled-hours/${slot_id}/corrections`, correction)).status;
  };
  expect(await include(left.uid)).toBe(200);
  // Somebody the hall has no record of can't be included, unlike somebody who left.
  expect(await include('u_nobody')).toBe(422);
  const { entries } = await read<SettledHour>(`settled-hours/${slot_id}`);
  // The name must still be found although the person is no longer in the group.
  expect(entries).toContainEqual(expect.objectContaining({ uid: left.uid, display_name: '糯米' }));
});
