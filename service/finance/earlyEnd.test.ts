/*
 * Runs a whole test service to check what people are paid when an hour ends early: lineup mode
 * goes off, the group is disbanded, or the host changes. Each test starts with stored rules and
 * lineup mode on at 19:05 of the 18th, lets people join the queue, and moves the clock of the
 * service instead of waiting. Amounts are read from the finance report once the clock has passed
 * midnight. Requests go through one helper that fails on any status but 200, so the steps on the
 * way are checked as well.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { BenefitRuleSet } from '../../src/hall/core/records/benefitRules.ts';
import type { CursorPage, ItemList } from '../../src/hall/core/records/common.ts';
import type {
  DataCenterGroup,
  DataCenterRecord,
  SettledHour,
} from '../../src/hall/core/records/dataCenter.ts';
import type { FinanceReport } from '../../src/hall/core/records/finance.ts';
import type { HallGearSchedule } from '../../src/hall/core/records/reports.ts';
import type { HallCycleRuntimeContext } from '../../src/hall/core/records/runtime.ts';
import type { HallGroupSettings } from '../../src/hall/core/records/settings.ts';
import { settledHourBinding } from '../../src/hall/finance/ruleModel.ts';
import { PRACTICE } from '../hall/sampleHalls.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { sampleRules } from './samples.ts';

/** The amounts in this file were worked out by hand: 10 for an hour on the mic, half of it for a single one; 9 for hosting. */
const at = (clock: string, day = 18) => Date.parse(`2026-11-${day}T${clock}:00+08:00`);
/**
 * The service gets UTC texts for times that are written here in UTC+8: 00:00 on the 18th is 16:00
 * on the 17th.
 */
const iso = (clock: string, day = 18) => new Date(at(clock, day)).toISOString();
const hall = `hall/groups/${PRACTICE}`;
/**
 * Belongs to one test, not to one start, so a service started again within the test finds what the
 * first one stored.
 */
let dataDir: string;
let service: TestService;

const start = async (startAt: number) => {
  service = await startTestService({ dataDir, samples: ['hall'], startAt });
};
/**
 * Moves the clock by the difference to the time given, so a test has to name its times in rising
 * order.
 */
const waitUntil = (time: number) => service.control.advanceClock(time - service.control.now());

/**
 * Never reset, so that each request with a body gets a request_id of its own.
 */
let requests = 0;
async function ask<Body>(name: SeedName, method: string, path: string, fields?: object): Promise<Body> {
  // Without fields there is no body at all, as for GET and DELETE without a list of members.
  const body = fields && { schema_version: 1, request_id: `early-${++requests}`, ...fields };
  const reply = await (await service.login(name)).ask(method, path, body);
  // The failure shows the actual status, and the tests for forbidden reads look for it in the
  // error text.
  expect(reply, `${method} ${path}`).toMatchObject({ status: 200 });
  return reply.body as Body;
}

async function toggle(enabled: boolean, by: SeedName = '知夏') {
  // The version is read just before the change, because earlier toggles may have moved it on.
  const { queue_mode } = await ask<HallGroupSettings>(by, 'GET', `${hall}/settings`);
  await ask(by, 'PUT', `${hall}/mode`, { base_version: queue_mode.version, changes: { enabled } });
}

async function serve(...names: SeedName[]) {
  for (const name of names) {
    // Read anew for each name, so that expected_version takes in whoever joined just before.
    // People therefore join one after another, not at once.
    const { serving_binding } = await ask<HallCycleRuntimeContext>(name, 'GET', `${hall}/runtime-context`);
    // Throws if no cycle is being served, so lineup mode has to be on.
    const { cycle_id, queue_version } = serving_binding!.cycle!;
    const body = { expected_version: queue_version, entry_kind: 'repair' };
    await ask(name, 'POST', `${hall}/queue-cycles/${cycle_id}/memberships`, body);
  }
}

/** What everybody gets for that day, as far as somebody may see it. */
async function paid(name: SeedName, scope: 'all' | 'mine') {
  const path = `hall/finance/report?group_nos=${PRACTICE}&start_date=2026-11-18&end_date=2026-11-19&scope=${scope}`;
  const { members } = await ask<FinanceReport>(name, 'GET', path);
  // Keyed by display name, so a remark in the group changes the key. Whoever has no entry in the
  // report is missing here too, and toEqual notices that.
  return Object.fromEntries(members.map((one) => [one.display_name, one.amounts.calculated]));
}

beforeEach(async () => {
  dataDir = mkdtempSync(join(tmpdir(), 'corvale-test-'));
  // The day before the one that is paid, so the rules are stored well before its first hour.
  await start(at('12:00', 17));
  const [hourly, half] = sampleRules('10');
  const hosting = { input_metric_key: 'host_mic', input_binding: settledHourBinding('host_mic') };
  // A copy of the hourly rule for hosting. It needs a rule_no of its own, since the calculation
  // files results by that number, and both metric and binding have to change together.
  const hosted = {
    ...{ ...hourly!, rule_no: 'hosted', category: 'host_mic', settlement_value: 'X*9' },
    calculation: { ...hourly!.calculation!, ...hosting },
  };
  const { version } = await ask<BenefitRuleSet>('知夏', 'GET', `${hall}/benefit-rules`);
  const rules = [hourly, half, hosted];
  await ask('知夏', 'PUT', `${hall}/benefit-rules`, { base_version: version, rules });
  // Five minutes into the hour, so each test starts with an hour that is already under way.
  waitUntil(at('19:05'));
  await toggle(true);
});
afterEach(async () => {
  // Stopped first, as the service works in the directory that is removed next.
  await service.stop();
  rmSync(dataDir, { recursive: true, force: true });
});

it('an hour in which lineup mode goes off pays everybody in it, and once only when it goes on', async () => {
  await serve('小满', '糯米', '白榆');
  // Leaves the group while the hour is still running and is missing from the amounts at the end.
  await ask('白榆', 'POST', `groups/${PRACTICE}/exit`);
  waitUntil(at('19:10'));
  // Ends the hour at 19:10, which makes a record that the correction below can refer to.
  await toggle(false);

  const day = `scope=all&start_at=${iso('00:00')}&end_at=${iso('00:00', 19)}`;
  const records = `hall/data-center/groups/${PRACTICE}/records?${day}`;
  const { items } = await ask<CursorPage<DataCenterRecord>>('知夏', 'GET', records);
  const hour = `hall/data-center/groups/${PRACTICE}/settled-hours/${items[0]!.slot_id}`;
  const { revision } = await ask<SettledHour>('知夏', 'GET', hour);
  // Takes 糯米 out of the hour. She joins again further down within the same hour and still gets
  // nothing, so the correction must outlast a second start.
  const changes = [{ uid: uidOf('糯米'), metric_key: 'normal_mic', action: 'exclude' }];
  await ask('知夏', 'POST', `${hour}/corrections`, { base_revision: revision, reason: '没有来', changes });

  await toggle(true);
  await serve('糯米', '半夏');
  // A restart in the middle of the hour, on the same data: what was counted before has to be found
  // again.
  await service.stop();
  await start(at('19:20'));
  await toggle(false);
  await toggle(true);
  // The second time for 半夏 within this hour, which must still count as one.
  await serve('半夏');
  waitUntil(at('20:10'));
  await serve('半夏');
  await toggle(false);
  waitUntil(at('00:01', 19));
  // 半夏 has the hours from 19:00 and 20:00, 2 * 10. 小满 has a single one, so 10 is halved to 5. The
  // host gets 2 * 9, although the first hour was started three times.
  expect(await paid('知夏', 'all')).toEqual({ 半夏: '20.00', 知夏: '18.00', 小满: '5.00' });
});

it('after a group has ended its people read what they get, and whoever has ended it reads all', async () => {
  await serve('小满', '糯米');
  waitUntil(at('20:10'));
  // This hour is still running when the group is disbanded, and it has to be paid too.
  await serve('小满', '半夏');
  const owner = await service.login('知夏');
  // The remark is given before the end, and the report must go on using it as the name.
  await owner.ask('PUT', `groups/${PRACTICE}/members/${owner.uid}`, { remark: '知夏老师' });
  // Being a manager gives no right to everybody's amounts after the end, as the loop below checks.
  await owner.ask('POST', `groups/${PRACTICE}/managers`, [uidOf('半夏')]);
  // Removed before the group ends, so this covers someone who was no longer a member by then.
  await ask('知夏', 'DELETE', `groups/${PRACTICE}/members`, { members: [uidOf('糯米')] });
  await ask('知夏', 'DELETE', `groups/${PRACTICE}/disband`);
  // The day is settled after that.
  waitUntil(at('00:01', 19));
  // 小满 served both hours, 2 * 10; 半夏 and 糯米 served one each, half of 10.
  const everybody = { 小满: '20.00', 知夏老师: '18.00', 半夏: '5.00', 糯米: '5.00' };
  expect(await paid('知夏', 'all')).toEqual(everybody);
  for (const name of ['小满', '半夏', '糯米'] as const) {
    expect(await paid(name, 'mine')).toEqual({ [name]: everybody[name] });
    await expect(paid(name, 'all')).rejects.toThrow('403');
  }
  const halls = async (name: SeedName, query: string) => {
    const path = `hall/data-center/groups?${query}`;
    const { items } = await ask<CursorPage<DataCenterGroup>>(name, 'GET', path);
    return items.some(({ group_no }) => group_no === PRACTICE);
  };
  expect(await halls('知夏', 'scope=all')).toBe(true);
  // 白榆 didn't serve here, so the ended group isn't among her own.
  expect(await halls('白榆', 'scope=mine')).toBe(false);
});

it('whoever hosts the hour only after it went on reports for others', async () => {
  // The new owner makes all changes from here on, hence the name passed to toggle.
  await ask('知夏', 'POST', `groups/${PRACTICE}/transfer/${uidOf('小满')}`);
  await ask('知夏', 'POST', `groups/${PRACTICE}/exit`);
  await toggle(false, '小满');
  const { items } = await ask<ItemList<HallGearSchedule>>('小满', 'GET', `${hall}/gear-schedules`);
  // Takes id and version out of the schedule, so that `plan` can be sent back whole with only the
  // host replaced.
  const { schedule_id, version, ...plan } = items[0]!;
  const change = { ...plan, base_version: version, host_uids: [uidOf('白榆')] };
  await ask('小满', 'PUT', `${hall}/gear-schedules/${schedule_id}`, change);
  // The clock hasn't moved since 19:05, so the same hour goes on again, now with 白榆 as host.
  await toggle(true, '小满');

  const context = await ask<HallCycleRuntimeContext>('白榆', 'GET', `${hall}/runtime-context`);
  const { report } = await ask<HallGroupSettings>('白榆', 'GET', `${hall}/settings`);
  const type = report.statistic_types.find(({ type_id }) => type_id === 'black_mic')!;
  // Reports for 糯米, not for herself. There is no expectation after it: ask fails unless the
  // service accepts the report.
  await ask('白榆', 'POST', `${hall}/report-submissions`, {
    runtime_context: context.report_submission,
    statistic_type_id: type.type_id,
    statistic_type_version: type.version,
    value: '5',
    member_uids: [uidOf('糯米')],
    image_asset_ids: [],
  });
});
