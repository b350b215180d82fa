/*
 * Checks what happens to reports that arrive around midnight, when an hour, a day and a week end
 * together. Each test gets a fresh service in its own directory, at 23:58 on a Sunday, and moves
 * its clock step by step. Reports are begun with a token from before midnight and sent later, and
 * the settlements are then read for their revisions and for the reports they paid. Some tests stop
 * the service or make its tables fail in between, to show that nothing is lost or paid twice.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { CursorPage, ItemList } from '../../src/hall/core/records/common.ts';
import type { DataCenterRecord } from '../../src/hall/core/records/dataCenter.ts';
import type { BenefitSettlement, SettlementHistory } from '../../src/hall/core/records/finance.ts';
import type { HallGearSchedule, ReportSubmission } from '../../src/hall/core/records/reports.ts';
import type { HallCycleRuntimeContext } from '../../src/hall/core/records/runtime.ts';
import type { HallGroupSettings } from '../../src/hall/core/records/settings.ts';
import { hallRows } from '../hall/rows.ts';
import { EVENING } from '../hall/sampleHalls.ts';
import type { Store } from '../store/Store.ts';
import type { Table } from '../store/Table.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { financeRows } from './rows.ts';

const samples = ['hall', 'hallHistory', 'reports', 'finance'];
/**
 * Outlives a single service: a test that stops and starts again finds its earlier data here.
 */
let dataDir: string;
let service: TestService;
let manager: Peer;
let member: Peer;

/** "23:58" of the Sunday with which a month ends, or of the day after it. */
const at = (clock: string, day = '2027-02-01') => Date.parse(`${day}T${clock}:00+08:00`);
const sunday = '2027-01-31';
/**
 * Both people log in anew after each start, since a `Peer` talks to the service that it came from.
 */
const start = async (startAt: number) => {
  service = await startTestService({ dataDir, samples, startAt });
  [manager, member] = await Promise.all([service.login('江晚'), service.login('知夏')]);
};
/**
 * Takes a moment and passes on the distance to it: from 23:58 to 00:03 the clock moves by 300,000
 * ms.
 */
const waitUntil = (time: number) => service.control.advanceClock(time - service.control.now());

beforeEach(async () => {
  dataDir = mkdtempSync(join(tmpdir(), 'corvale-test-'));
  await start(at('23:58', sunday));
});
// The service is stopped first, so that it no longer uses the directory when that is deleted.
afterEach(async () => {
  await service.stop();
  rmSync(dataDir, { recursive: true, force: true });
});

/**
 * Counts on through all tests, so no write is mistaken for a repeat of another.
 */
let requests = 0;
const ask = async <Body>(peer: Peer, method: string, path: string, fields?: object) => {
  // Without fields there is no body at all, as for the reading calls.
  const body = fields && { request_id: `late-${++requests}`, schema_version: 2, ...fields };
  const reply = await peer.ask(method, path, body);
  expect(reply, `${method} ${path}`).toMatchObject({ status: 200 });
  return reply.body as Body;
};
const hall = `hall/groups/${EVENING}`;

/** What somebody has before them when they begin to write now. */
async function begin(peer = manager) {
  // The version and the token are fetched once, here. The returned function keeps them, so a
  // report sent at 00:03 still carries what was handed out at 23:58.
  const context = await ask<HallCycleRuntimeContext>(peer, 'GET', `${hall}/runtime-context`);
  const { report } = await ask<HallGroupSettings>(peer, 'GET', `${hall}/settings`);
  const { version } = report.statistic_types.find(({ type_id }) => type_id === 'black_mic')!;
  const { report_runtime_token } = context.report_submission!;
  return (value: string, member_uids = [member.uid]) =>
    ask<ReportSubmission>(peer, 'POST', `${hall}/report-submissions`, {
      statistic_type_id: 'black_mic',
      statistic_type_version: version,
      value,
      member_uids,
      image_asset_ids: [],
      runtime_context: { schema_version: 2, report_runtime_token },
    });
}

/**
 * The version must be the one the report came back with. A refusal makes `ask` throw, and its
 * message contains the status, which is what the tests for 403 look at.
 */
const revoke = ({ report_id, version }: ReportSubmission, peer = manager) =>
  ask(peer, 'POST', `${hall}/report-submissions/${report_id}/actions/revoke`, {
    expected_version: version,
    reason: '重复了',
  });

/** The revisions of the day and of the week that end at midnight, the latest first. */
async function revisions(cycle: string) {
  // Noon of the Sunday lies in both cycles, so the same moment finds the day and the week.
  const path = `hall/finance/groups/${EVENING}/settlements/history?cycle=${cycle}&at=${sunday}T04:00:00Z&scope=all`;
  return (await ask<SettlementHistory>(manager, 'GET', path)).items;
}

/** What the member reported in one settlement, as the rule for single reports lists it. */
async function paidReports(): Promise<string[]> {
  const path = `hall/finance/groups/${EVENING}/settlements?cycle=daily&at=${sunday}T04:00:00Z&scope=all&limit=100`;
  const { members } = await ask<BenefitSettlement>(manager, 'GET', path);
  // Somebody without a line in the settlement yields an empty list, as does a line that has no
  // single events.
  const lines = members.find(({ uid }) => uid === member.uid)?.lines ?? [];
  return lines.flatMap(({ event_details }) => event_details ?? []).map(({ raw_value }) => raw_value);
}

it('reports that arrive after midnight count for the hour and day in which they were begun', async () => {
  const report = await begin();
  waitUntil(at('00:03'));
  const before = { daily: await revisions('daily'), weekly: await revisions('weekly_monday') };
  // Midnight has issued the day and the week once each, before any late report has arrived.
  expect([before.daily.length, before.weekly.length]).toEqual([1, 1]);
  await report('1314');
  waitUntil(at('00:04'));
  const second = await report('520');
  waitUntil(at('00:05'));
  // Sent and taken back before the next settlement, this report must leave no trace in it.
  await revoke(second);

  // The service rests in between.
  await service.stop();
  // Comes back on the same directory before 01:00, so the pending recalculation has to be found in
  // the stored data.
  await start(at('00:40'));
  // A late report changes nothing at once. The settlement waits until the hour in which late
  // reports are accepted is over.
  expect(await revisions('daily')).toEqual(before.daily);
  waitUntil(at('01:01'));
  expect(await paidReports()).toEqual(['1314']);
  for (const cycle of ['daily', 'weekly_monday'] as const) {
    const [latest, ...rest] = await revisions(cycle);
    // Nobody asked for this revision, so it has no actor. Two late reports, one of them taken
    // back, lead to a single new revision.
    expect(latest).toMatchObject({ revision: '2', actor_uid: '', reason: '结算后收到报备，已自动重新计算' });
    expect(rest).toHaveLength(1);
  }
  // In Beijing this is Sunday from 23:00 to midnight, the hour in which the report was begun,
  // although it was sent at 00:03.
  const range = `start_at=${sunday}T15:00:00Z&end_at=${sunday}T16:00:00Z`;
  const records = `hall/data-center/groups/${EVENING}/records?scope=all&metric_keys=black_mic&${range}`;
  const { items } = await ask<CursorPage<DataCenterRecord>>(manager, 'GET', records);
  expect(items.map(({ raw_value }) => raw_value)).toEqual(['1314']);
});

it('taken back right after it was paid, a late report isn’t paid; later corrections wait', async () => {
  const report = await begin();
  const early = await report('600');
  waitUntil(at('00:58'));
  // Two minutes before the end of the time in which late reports count for Sunday.
  const late = await report('1314');
  waitUntil(at('01:02'));
  // Sorted as text, which puts "1314" before "600", because the order of payment doesn't matter
  // here.
  expect((await paidReports()).sort()).toEqual(['1314', '600']);
  await revoke(late);
  waitUntil(at('02:01'));
  expect(await paidReports()).toEqual(['600']);
  // One revision from midnight, one at 01:00 with the late report, and one at 02:00 without it.
  expect(await revisions('daily')).toHaveLength(3);
  // This report was paid at midnight and not late, so taking it back starts no calculation by
  // itself, and it is still paid at 05:00.
  await revoke(early);
  waitUntil(at('05:00'));
  expect(await paidReports()).toEqual(['600']);
});

it('a report is taken back only until it is paid, or somebody would be paid for it once more', async () => {
  const report = await begin(member);
  const early = await report('600');
  waitUntil(at('00:05'));
  const late = await report('1314');
  // The early report was paid at midnight. From then on neither its sender nor a host may take it
  // back, while the late one, not yet paid at 00:05, still can be.
  await expect(revoke(early, member)).rejects.toThrow('403');
  const host = await service.login('顾北');
  await expect(revoke(early, host)).rejects.toThrow('403');
  await revoke(late, member);
  waitUntil(at('01:01'));
  expect(await paidReports()).toEqual(['600']);
});

// Half a second after midnight the day has not been settled yet, a full second after it the
// settlement is just due, and in the third case it has failed and is still outstanding.
it.each<[string, sentAt: number, isBroken: boolean]>([
  ['in the first second after midnight', at('00:00') + 500, false],
  ['in the very moment of the settlement', at('00:00') + 1_000, false],
  ['while a settlement failed', at('00:30'), true],
])('a report that came %s is paid once, and can’t be taken back afterwards', async (_, sentAt, isBroken) => {
  const report = await begin(member);
  const { store } = service.control.service;
  const mend = isBroken ? breakTable(financeRows(store).calculations, /daily/) : () => {};
  // Real time stands still while the report is sent. Otherwise the few milliseconds of the call
  // could carry the clock past the moment that the case is about.
  const time = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  waitUntil(sentAt);
  const late = await report('1314');
  time.mockRestore();
  waitUntil(at('00:50'));
  mend();
  // Stopped before 01:00 and started at 02:30, the service misses the moment of the next
  // settlement and has to catch up on it.
  await service.stop();
  await start(at('02:30'));
  expect(await paidReports()).toEqual(['1314']);
  await expect(revoke(late, member)).rejects.toThrow('403');
});

// The token from 23:58 decides which hour a report belongs to, so deleting the plans at 00:10
// doesn't shut out a report already begun.
it('an hour takes reports until the next one is over, also when its plan has been deleted since', async () => {
  const report = await begin();
  waitUntil(at('00:10'));
  const plans = `${hall}/gear-schedules`;
  const { items } = await ask<ItemList<HallGearSchedule>>(manager, 'GET', plans);
  for (const { schedule_id, version } of items) {
    await ask(manager, 'DELETE', `${plans}/${schedule_id}`, { base_version: version });
  }
  await revoke(await report('1314'));
  waitUntil(at('01:00'));
  // The limit itself is outside: at exactly 01:00 the report is refused.
  await expect(report('520')).rejects.toThrow('409');
  // Nobody's money has changed, and neither has the settlement.
  waitUntil(at('01:01'));
  expect(await revisions('daily')).toHaveLength(1);
});

/** Rows that can't be written until somebody has mended it. */
function breakTable<Row extends object>(table: Table<Row>, keys: RegExp): () => void {
  // Keeps the real method before it is replaced, so that rows with other keys are still written as
  // usual.
  const put = table.put.bind(table);
  const spy = vi.spyOn(table, 'put').mockImplementation((key, row) => {
    if (keys.test(key)) throw new Error('broken');
    return put(key, row);
  });
  return () => spy.mockRestore();
}

// The number is how many weekly settlements exist while the table is broken. A failing day leaves
// the week alone, so 1; a missing last hour holds up both, so 0.
it.each<[string, weeks: number, (store: Store) => () => void]>([
  ['the day', 1, (store) => breakTable(financeRows(store).calculations, /daily/)],
  ['its last hour', 0, (store) => breakTable(hallRows(store).hours, /./)],
])(
  'what fails at midnight is tried again every hour, and paid once: %s',
  async (_, weeks, breakIt) => {
    const { store } = service.control.service;
    const issued = async () => [(await revisions('daily')).length, (await revisions('weekly_monday')).length];
    const mend = breakIt(store);
    // By now the attempt at midnight and the one at 01:00 have both failed.
    waitUntil(at('01:30'));
    expect(await issued()).toEqual([0, weeks]);
    mend();
    // Mending alone sets nothing off; the next attempt comes with the next full hour.
    waitUntil(at('01:59'));
    expect(await issued()).toEqual([0, weeks]);
    waitUntil(at('02:01'));
    expect(await issued()).toEqual([1, 1]);

    const day = `cycle=daily&at=${sunday}T04:00:00Z&scope=all&limit=100`;
    const path = `hall/finance/groups/${EVENING}/settlements?${day}`;
    const { members } = await ask<BenefitSettlement>(manager, 'GET', path);
    const hourly = members.flatMap(({ lines }) => lines.filter(({ rule_no }) => rule_no === 'hourly'));
    const hours = hallRows(store).by.hours.of(EVENING);
    // Counts the people served in each hour from Sunday 00:00 up to, but not including, Monday
    // 00:00.
    const served = hours
      .filter(({ start }) => start >= at('00:00', sunday) && start < at('00:00'))
      .map(({ entries }) => entries.filter(({ metric_key }) => metric_key === 'normal_mic').length);
    // The last hour is the one that was at risk, so it must be there with its four entries before
    // the sums are compared.
    expect(served.at(-1)).toBe(4);
    // Each served hour is paid exactly once: a lost one would make the paid sum smaller, a
    // repeated one larger.
    expect(hourly.reduce((sum, { inputs }) => sum + Number(inputs?.X ?? 0), 0)).toBe(
      served.reduce((sum, count) => sum + count, 0),
    );
    // Four more full hours pass without another revision, so the success has ended the attempts.
    waitUntil(at('06:00'));
    expect(await issued()).toEqual([1, 1]);
  },
  60_000,
);
