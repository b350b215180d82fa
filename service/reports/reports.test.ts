/*
 * Tests reports of both forms over HTTP, against one service with sample data that is started
 * once. The tests share its store and its clock, so rows sent by one are there for the next, and
 * time moved forward stays moved. That is why they compare counts before and after, or look for a
 * report by its id, and seldom expect fixed totals. The helpers build a valid upload or draft,
 * which a test then spoils in one place.
 */
import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { CursorPage } from '../../src/hall/core/records/common.ts';
import type {
  BatchResultItem,
  ReportFeedItem,
  ReportSubmission,
} from '../../src/hall/core/records/reports.ts';
import type { HallCycleRuntimeContext, HallRuntimeOverview } from '../../src/hall/core/records/runtime.ts';
import type { HallGroupSettings } from '../../src/hall/core/records/settings.ts';
import { EVENING } from '../hall/sampleHalls.ts';
import { uidOf } from '../seed/people.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { numericValue } from './values.ts';

let service: TestService;
let me: Peer;
let owner: Peer;
beforeAll(async () => {
  // A fixed start keeps the outcome apart from the day on which the tests run.
  const startAt = Date.parse('2026-03-04T20:35:00+08:00');
  service = await startTestService({ samples: ['hall', 'reports'], startAt });
  [me, owner] = await Promise.all([service.login('知夏'), service.login('阿鹿')]);
});
afterAll(() => service.stop());

const at = (path: string) => `hall/groups/${EVENING}/${path}`;
let requests = 0;
/**
 * A new id for each request keeps it from passing for a repeat; tests of repeats send the same id
 * or body on purpose.
 */
const newID = () => `r${++requests}`;

async function upload(peer: Peer, file = 'scene-score.jpg', request = newID()) {
  const bytes = readFileSync(new URL(`../seed/files/${file}`, import.meta.url));
  const form = new FormData();
  form.append('schema_version', '1');
  form.append('upload_request_id', request);
  // The name says PNG whatever the bytes are; a later test gets the default picture back as
  // image/jpeg.
  form.append('file', new Blob([new Uint8Array(bytes)]), 'x.png');
  return peer.ask<{ asset_id: string }>('POST', at('report-assets'), form);
}

/**
 * Reads context and settings anew each time, so that token and version are current. The changes
 * come last and replace whole fields: a runtime_context given there takes the place of the entire
 * object.
 */
async function draft(changes: object = {}, typeID = 'all_mic') {
  const context = (await me.ask<HallCycleRuntimeContext>('GET', at('runtime-context'))).body;
  const settings = (await me.ask<HallGroupSettings>('GET', at('settings'))).body;
  const { version } = settings.report.statistic_types.find(({ type_id }) => type_id === typeID)!;
  const { report_runtime_token } = context.report_submission!;
  return {
    schema_version: 2,
    request_id: newID(),
    statistic_type_id: typeID,
    statistic_type_version: version,
    value: '666+2',
    member_uids: [me.uid],
    image_asset_ids: [],
    runtime_context: { schema_version: 2, report_runtime_token },
    ...changes,
  };
}

const send = (peer: Peer, body: object) => peer.ask<ReportSubmission>('POST', at('report-submissions'), body);
const feed = async (peer: Peer, query = '') =>
  (await peer.ask<CursorPage<ReportFeedItem>>('GET', at(`report-submissions?${query}`))).body;

// In a group_sum the two numbers are multiplied, 666+2 being 666 times 2. An empty value counts as
// 1, a text as 0, and undefined stands for what can't be read.
it.each([
  ['numeric_sum', '', '1'],
  ['numeric_sum', '12.50', '12.5'],
  ['numeric_sum', '12元', undefined],
  ['group_sum', '666', '666'],
  ['group_sum', '666+2', '1332'],
  ['group_sum', '+2', '2'],
  ['group_sum', '', '1'],
  ['group_sum', '6+6+6', undefined],
  ['text', '唱了三首', '0'],
] as const)('%s of %j counts %s', (method, value, counted) => {
  expect(numericValue(method, value)).toBe(counted);
});

it('a leave of the old form is one like any other until its member comes back', async () => {
  const peer = await service.login('糯米');
  const overview = async () => (await peer.ask<HallRuntimeOverview>('GET', at('overview'))).body;
  const { active_report: report, leave_capability } = await overview();
  expect([report?.status, leave_capability?.disabled_reason]).toEqual(['active', 'already_away']);
  const { report_id, version } = report!;
  const back = () =>
    peer.ask('POST', at(`reports/${report_id}/actions/return`), {
      request_id: newID(),
      report_version: version,
    });
  // Both calls carry the version read at the start. The first return changes it, so the second
  // meets a conflict.
  expect([(await back()).status, (await back()).status]).toEqual([200, 409]);
  expect((await overview()).active_report).toBeNull();
});

it('one’s own report is news to everybody else', async () => {
  const news = async (peer: Peer) => {
    const { conversations } = (await peer.ask('POST', 'conversation/sync', {})).body;
    const { unread, recents } = conversations.find(
      (one: { channel_id: string }) => one.channel_id === EVENING,
    );
    return { unread, red_dot: recents[0].header.red_dot };
  };
  // Taken beforehand because the samples may have left unread news already.
  const before = [await news(me), await news(owner)];
  expect((await send(me, await draft())).status).toBe(200);
  // The sender's count stays as it was and shows no red dot, while the owner's goes up by one.
  expect(await news(me)).toEqual({ unread: before[0]!.unread, red_dot: 0 });
  expect(await news(owner)).toEqual({ unread: before[1]!.unread + 1, red_dot: 1 });
});

it('a report sent again, even after its hour, is one report with its pictures', async () => {
  const first = await upload(owner, undefined, 'same');
  // The same request id from the same member leads to the same asset.
  expect((await upload(owner, undefined, 'same')).body).toEqual(first.body);
  const { asset_id } = first.body;
  const body = await draft({ member_uids: [owner.uid, me.uid], image_asset_ids: [asset_id] });
  // Sent at the same time, so the second can't count on the first having been answered.
  const [one, two] = await Promise.all([send(owner, body), send(owner, body)]);
  // From 20:35 to 21:45. The repeat must give the first answer again, although its runtime token
  // is from the earlier hour.
  service.control.advanceClock(70 * 60_000);
  const three = await send(owner, body);
  expect([one.status, three.status, two.body, three.body]).toEqual([200, 200, one.body, one.body]);
  const rows = (await feed(owner)).items.filter(({ record_id }) => record_id === one.body.report_id);
  expect(rows).toHaveLength(1);
  expect(rows[0]!.submission!.images).toEqual([{ asset_id }]);

  // The report holds the picture now, so it can't be taken away.
  expect((await owner.ask('DELETE', at(`report-assets/${asset_id}`))).status).toBe(409);
  const read = (peer: Peer) =>
    fetch(`${service.address}/api/v1/${at(`report-assets/${asset_id}/content`)}`, {
      headers: { token: peer.token },
    });
  // One reader is named in the report's member_uids, the other is not.
  const [seen, closed] = [await read(me), await read(await service.login('小满'))];
  expect([seen.status, seen.headers.get('content-type'), closed.status]).toEqual([200, 'image/jpeg', 403]);
  expect(seen.headers.get('cache-control')).toBe('no-cache');
});

it('takes numbers as Chinese input writes them, and texts as they are', async () => {
  const typed = { value: '６６６＋２' };
  // Full-width digits and plus sign are turned into plain ones, then counted as 666 times 2.
  expect((await send(me, await draft(typed))).body).toMatchObject({ value: '666+2', numeric_value: '1332' });
  // A statistic of text keeps the very characters that were typed.
  expect((await send(me, await draft(typed, 'remark'))).body).toMatchObject(typed);
});

it('a text keeps its lines, but no sign that would turn what follows it', async () => {
  // U+202E and U+2069 steer the direction of writing and are removed; the line break stays.
  const { body } = await send(me, await draft({ value: '唱了\u202e三首\u2069\n带了新人' }, 'remark'));
  expect(body.value).toBe('唱了三首\n带了新人');
});

it('refuses what the page should never have sent, and says why', async () => {
  // Uploaded by the owner, so it is of no use in a report sent by another member.
  const { asset_id } = (await upload(owner)).body;
  const cases: [string, object, number][] = [
    ['只能为自己报备', { member_uids: [owner.uid] }, 403],
    ['报备数值格式不正确，请填写数字', { value: '很多' }, 422],
    ['报备数值最多 16 位整数、2 位小数', { value: '9'.repeat(200) }, 422],
    ['报备截图已失效，请重新选择', { image_asset_ids: [asset_id] }, 422],
    ['报备统计项已更新，请核对后重试', { statistic_type_version: '1' }, 409],
    ['这一档已经结束，请刷新后重试', { runtime_context: { report_runtime_token: 'report_old' } }, 409],
  ];
  // Each case changes a single field of a valid draft, so the message can be put down to that
  // field.
  for (const [msg, changes, status] of cases) {
    expect(await send(me, await draft(changes))).toMatchObject({ status, body: { msg } });
  }
  expect((await upload(me, 'schedule.xlsx')).status).toBe(422);
});

it('pages hold both forms, the newest first, and only one’s own for an ordinary member', async () => {
  const seen: ReportFeedItem[] = [];
  // An empty cursor asks for the first page, and undefined ends the loop after the last.
  for (let cursor: string | undefined = ''; cursor !== undefined; ) {
    const page: CursorPage<ReportFeedItem> = await feed(
      owner,
      `limit=7&cursor=${encodeURIComponent(cursor)}`,
    );
    seen.push(...page.items);
    cursor = page.has_more ? page.next_cursor : undefined;
  }
  const whole = (await feed(owner, 'limit=100')).items;
  // Pages of seven must add up to the list read in one go; a row lost or repeated where two pages
  // meet would show here.
  expect(seen.map(({ record_id }) => record_id)).toEqual(whole.map(({ record_id }) => record_id));
  expect(new Set(seen.map(({ source }) => source)).size).toBe(2);
  const times = seen.map(({ sort_at }) => sort_at);
  // Rows of equal time pass as well, since only the times are compared.
  expect(times).toEqual(times.toSorted().reverse());

  const own = (await feed(me, 'limit=100')).items;
  const isMine = ({ submission, legacy }: ReportFeedItem) =>
    submission ? submission.member_uids.includes(me.uid) : legacy!.uid === me.uid;
  // Without this, an empty list would satisfy the check below.
  expect(own.length).toBeGreaterThan(1);
  expect(own.every(isMine)).toBe(true);
  const found = (await feed(owner, `keyword=${encodeURIComponent('小满')}&limit=100`)).items;
  expect(found.some(({ legacy }) => legacy?.uid === uidOf('小满'))).toBe(true);
});

it('revokes once, against the version that was seen', async () => {
  const { report_id, version } = (await send(me, await draft())).body;
  const revoke = (expected_version: string, reason = '填错了') =>
    me.ask('POST', at(`report-submissions/${report_id}/actions/revoke`), {
      schema_version: 2,
      request_id: newID(),
      expected_version,
      reason,
    });
  // The two refused tries must leave the report as it is, or the version would no longer fit in
  // the third.
  expect((await revoke('1')).status).toBe(409);
  expect((await revoke(version, ' ')).status).toBe(422);
  expect((await revoke(version)).status).toBe(200);
  const row = (await feed(me)).items.find(({ record_id }) => record_id === report_id);
  expect(row!.submission).toMatchObject({ status: 'revoked', available_actions: [] });

  const items = [
    { group_no: EVENING, report_type: 'all_mic' },
    { group_no: 'g_none', report_type: 'all_mic' },
  ];
  const body = { schema_version: 1, request_id: newID(), items };
  const batch = (await me.ask<{ items: BatchResultItem[] }>('POST', 'hall/batch/reports', body)).body;
  // Items succeed or fail one by one: the unknown hall doesn't undo the report before it.
  expect(batch.items.map(({ success }) => success)).toEqual([true, false]);

  const count = async () => (await feed(me, 'limit=100')).items.length;
  const before = await count();
  // An item without group_no is a malformed request, not a failed item. The valid item before it
  // must not be added either, which the unchanged count shows.
  const nameless = { ...body, request_id: newID(), items: [items[0], { report_type: 'all_mic' }] };
  expect((await me.ask('POST', 'hall/batch/reports', nameless)).status).toBe(400);
  expect(await count()).toBe(before);
});
