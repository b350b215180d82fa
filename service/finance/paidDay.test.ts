/*
 * Follows one day, 18 November, from its reports to the amounts paid, with figures small enough to
 * check by hand. The setup changes the rates twice and places reports on both sides of each
 * midnight. The tests then read the settlement, correct it and read it again, so they have to run
 * in this order. The last ones look at the corrected day through each way of reading it, as a
 * plain member.
 */
import readXlsxFile from 'read-excel-file/node';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { BenefitRuleSet } from '../../src/hall/core/records/benefitRules.ts';
import type { DataCenterRecord } from '../../src/hall/core/records/dataCenter.ts';
import type { BenefitSettlement, SettlementHistory } from '../../src/hall/core/records/finance.ts';
import { settledHourBinding } from '../../src/hall/finance/ruleModel.ts';
import { EVENING } from '../hall/sampleHalls.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { sampleRules } from './samples.ts';

/** The amounts in this file were worked out by hand. All times are Beijing's: that day begins at 16:00 in UTC. */
const at = (clock: string, day = 18) => `2026-11-${day}T${clock}+08:00`;

let service: TestService;
let manager: Peer;
let wrong: DataCenterRecord;
beforeAll(async () => {
  service = await startTestService({ samples: ['hall'], startAt: Date.parse(at('23:50:00', 17)) });
  manager = await service.login('江晚');
  // Saved ten minutes before the 18th begins, so these rates hold for that whole day.
  await pay('2.5', '1.5');
  waitUntil(at('12:00:00'));
  // Saved at noon, these rates leave the running day alone and count from the 19th.
  await pay('10', '9');
  waitUntil(at('23:59:59'));
  // One second too early for the 18th: if it were counted, 2500.00 would be added to that day.
  await report('知夏', '1000', at('23:59:59', 17));
  // The first second of the day belongs to it.
  await report('知夏', '10', at('00:00:00'));
  await report('知夏', '5', at('07:30:00'));
  await revoke(await report('知夏', '7', at('12:30:00')));
  // Kept for the test that takes it back. Until then it pays 4 × 2.5 = 10.00.
  wrong = await report('小满', '4', at('20:00:00'));
  waitUntil(at('00:10:00', 19));
  // The first second of the 19th pays by the new rate, 3 × 10 = 30.00, and must not show up in the
  // 18th.
  await report('知夏', '3', at('00:00:00', 19));
});
afterAll(() => service.stop());

let requests = 0;
const ask = async <Body>(method: string, path: string, fields?: object) => {
  const body = fields && { schema_version: 1, request_id: `paid-${++requests}`, ...fields };
  const reply = await manager.ask<Body>(method, path, body);
  expect(reply, `${method} ${path}`).toMatchObject({ status: 200 });
  return reply.body;
};
const waitUntil = (time: string) => service.control.advanceClock(Date.parse(time) - service.control.now());

/** So much for each reported unit, and for each hour of hosting. */
async function pay(reported: string, hosted: string) {
  const path = `hall/groups/${EVENING}/benefit-rules`;
  // Read anew each time, because the second call replaces the set that the first one has saved.
  const { version } = await ask<BenefitRuleSet>('GET', path);
  // Only the shape of two sample rules is borrowed. Both new rules keep the calculation of the
  // first and differ in what X counts: reported units for one, hours of hosting for the other.
  const [hourly, , , , , single] = sampleRules('0');
  const binding = { input_metric_key: 'host_mic', input_binding: settledHourBinding('host_mic') };
  const { input_metric_key, input_binding } = single!.calculation!;
  const rules = [
    {
      ...{ ...hourly!, rule_no: 'reported', category: 'interaction', settlement_value: `X*${reported}` },
      calculation: { ...hourly!.calculation!, input_metric_key, input_binding },
    },
    {
      ...{ ...hourly!, rule_no: 'hosted', category: 'host_mic', settlement_value: `X*${hosted}` },
      calculation: { ...hourly!.calculation!, ...binding },
    },
  ];
  await ask('PUT', path, { base_version: version, rules });
}

const records = `hall/data-center/groups/${EVENING}/records`;
const report = (name: SeedName, value: string, occurred_at: string) =>
  ask<DataCenterRecord>('POST', records, {
    ...{ uid: uidOf(name), metric_key: 'black_mic', value, occurred_at, reason: '补录' },
  });
const revoke = ({ record_id, revision: expected_revision }: DataCenterRecord) =>
  ask('POST', `${records}/${record_id}/actions/revoke`, { expected_revision, reason: '重复了' });

const settlements = `hall/finance/groups/${EVENING}/settlements`;
const day = 'cycle=daily&at=2026-11-18T04:00:00Z';
/**
 * Reduces a settlement to its total and one amount per name, so that an unexpected person fails
 * the comparison as well.
 */
async function paid(period = day) {
  const { total, members } = await ask<BenefitSettlement>('GET', `${settlements}?${period}&scope=all`);
  return { total, ...Object.fromEntries(members.map((one) => [one.display_name, one.total])) };
}

it('a day pays what happened from midnight to midnight, by the rules with which it began', async () => {
  // 18 hours each for the hosts, 10 + 5 reports for 知夏, 4 for 小满.
  expect(await paid()).toEqual({
    ...{ 顾北: '27.00', 江晚: '27.00', 知夏: '37.50', 小满: '10.00' },
    total: '101.50',
  });
  // Ten minutes into the 19th no hour of hosting is complete, so only the report from midnight has
  // an amount.
  expect(await paid('cycle=daily&at=2026-11-19T04:00:00Z')).toEqual({ 知夏: '30.00', total: '30.00' });
});

it('what is put right later is paid once somebody calculates the day anew', async () => {
  const before = await paid();
  await revoke(wrong);
  // Two units in the last second of the day, at the rate of that day: 2 × 2.5 = 5.00, which lifts
  // 27.00 to 32.00. The later rate would give 20.00.
  await report('顾北', '2', at('23:59:59'));
  expect(await paid()).toEqual(before);
  const again = { cycle: 'daily', at: at('12:00:00'), reason: '补录' };
  await ask('POST', `${settlements}/recalculate`, again);
  expect(await paid()).toEqual({ 顾北: '32.00', 江晚: '27.00', 知夏: '37.50', total: '96.50' });
  const { items } = await ask<SettlementHistory>('GET', `${settlements}/history?${day}&scope=all`);
  // The total falls by 10.00 and rises by 5.00, so the change is -5.00. The first revision had
  // nothing before it, so its change is the whole total.
  expect(items.map(({ total, change_amount }) => [total, change_amount])).toEqual([
    ['96.50', '-5.00'],
    ['101.50', '101.50'],
  ]);
});

/**
 * The end date is left out, so the range covers the 18th alone and the 30.00 of the next day can't
 * appear.
 */
const range = `group_nos=${EVENING}&start_date=2026-11-18&end_date=2026-11-19`;
it.each([
  `hall/finance/report?${range}`,
  `hall/finance/report/export?${range}`,
  `hall/finance/settlements/overview?group_nos=${EVENING}&${day}`,
  `${settlements}?${day}`,
  `${settlements}/history?${day}`,
  `${settlements}/export?${day}`,
])('a plain member reads nobody’s money but his own at %s', async (path) => {
  const { token } = await service.login('知夏');
  // Uses `fetch`, since some of these paths answer with a spreadsheet and others with JSON. Both
  // are turned into text and searched in the same way.
  const read = (scope: string) =>
    fetch(`${service.address}/api/v1/${path}&scope=${scope}`, { headers: { token } });
  expect((await read('all')).status).toBe(403);
  const reply = await read('mine');
  const text = path.includes('/export')
    ? JSON.stringify(await readXlsxFile(Buffer.from(await reply.arrayBuffer())))
    : await reply.text();
  // The rates in the rules are for everybody to see.
  const amounts = text.match(/(?<!\*)\b\d+\.\d+\b/g) ?? [];
  // As numbers, "37.50" and 37.5 are the same, and zeros are dropped. What remains must be this
  // one amount, so the test also fails if the member's own money is missing.
  expect([...new Set(amounts.map(Number))].filter((amount) => amount > 0)).toEqual([37.5]);
});
