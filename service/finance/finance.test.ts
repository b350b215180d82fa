/*
 * Checks reports, settlements and benefit rules through the HTTP interface of a running service,
 * as a manager and a plain member see them. One service is started for the whole run, so the tests
 * share its clock and data and depend on their order. Rules saved, settlements calculated anew and
 * hours skipped in one test are still there in the next. The early tests work in the last half
 * hour of 18 November, the later ones move the clock past midnight, and the one in which the
 * member leaves the hall comes last.
 */
import readXlsxFile from 'read-excel-file/node';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import type { BenefitRuleSet } from '../../src/hall/core/records/benefitRules.ts';
import type { DataCenterGroup, MetricDefinition } from '../../src/hall/core/records/dataCenter.ts';
import type {
  BenefitSettlement,
  FinanceReport,
  SettlementHistory,
} from '../../src/hall/core/records/finance.ts';
import { validateBenefitRule, validateBenefitRuleSet } from '../../src/hall/finance/ruleChecks.ts';
import { bindingForMetric } from '../../src/hall/finance/ruleModel.ts';
import { EVENING, PRACTICE } from '../hall/sampleHalls.ts';
import { uidOf } from '../seed/people.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { centsOf } from './money.ts';

/** A Wednesday, half an hour before midnight in Beijing. */
const START = Date.parse('2026-11-18T23:30:00+08:00');
const samples = ['hall', 'hallHistory', 'reports', 'finance'];
let service: TestService;
let manager: Peer;
let member: Peer;

beforeAll(async () => {
  service = await startTestService({ samples, startAt: START });
  manager = await service.login('江晚');
  member = await service.login('知夏');
});
afterAll(() => service.stop());

const finance = `hall/finance/groups/${EVENING}`;
const rules = `hall/groups/${EVENING}/benefit-rules`;
/**
 * Any status but 200 fails the test here, with method and path in the message. Where a refusal is
 * expected, the tests call `peer.ask` themselves and look at the status.
 */
const ask = async <Body>(peer: Peer, method: string, path: string, body?: object) => {
  const reply = await peer.ask(method, path, body);
  expect(reply, `${method} ${path}`).toMatchObject({ status: 200 });
  return reply.body as Body;
};
/**
 * The request id marks a write, and a repeat with the same id counts as the same write. Every new
 * write therefore needs an id of its own.
 */
const write = (id: string, fields: object) => ({ schema_version: 1, request_id: id, ...fields });
/**
 * The end date itself is left out: 2 to 18 November are 17 days, the number that the hall without
 * rules reports below.
 */
const range = 'start_date=2026-11-02&end_date=2026-11-19&granularity=day';
const report = (peer: Peer, more: string) =>
  ask<FinanceReport>(peer, 'GET', `hall/finance/report?group_nos=${EVENING}&${range}&${more}`);
/**
 * Adds in whole hundredths, so that no rounding can hide a difference. A missing or empty amount
 * counts as 0.00.
 */
const sum = (amounts: (string | undefined)[]) =>
  amounts.reduce((total, amount) => total + centsOf(amount || '0.00'), 0n);

it('the sample rules pass the checks that the page makes', async () => {
  const { rules: list } = await ask<BenefitRuleSet>(manager, 'GET', rules);
  const { items } = await ask<{ items: MetricDefinition[] }>(
    manager,
    'GET',
    `hall/data-center/groups/${EVENING}/metric-definitions`,
  );
  // With an empty list the next check would pass without having looked at a single rule.
  expect(list).toHaveLength(7);
  // The check returns a text for what is wrong and an empty one otherwise, so whatever the filter
  // keeps is a complaint.
  expect(list.map((rule) => validateBenefitRule(rule, items)).filter(Boolean)).toEqual([]);
  expect(validateBenefitRuleSet(list)).toBe('');
  // Whatever the editor offers as X can be used.
  expect(items.filter(({ key }) => !bindingForMetric(items, key))).toEqual([]);
});

describe('the report of a range', () => {
  it('adds up the same money by people, categories and days, and its file holds everybody', async () => {
    // A page of two people shows that the totals cover everybody and not just the people on the
    // page.
    const all = await report(manager, 'scope=all&limit=2');
    expect(all.members).toHaveLength(2);
    // The snapshot of the first answer is handed on, so that the longer list and the file below
    // are compared with the same state of the data.
    const everybody = await report(manager, `scope=all&limit=100&snapshot=${all.snapshot}`);
    const total = centsOf(all.totals.calculated!);
    // If all amounts were 0, the three sums below would agree without proving anything.
    expect(total).toBeGreaterThan(0n);
    expect(sum(everybody.members.map(({ amounts }) => amounts.calculated))).toBe(total);
    expect(sum(all.categories.map(({ amounts }) => amounts.calculated))).toBe(total);
    expect(sum(all.buckets.map(({ totals }) => totals?.calculated))).toBe(total);
    const path = `hall/finance/report/export?group_nos=${EVENING}&${range}&scope=all&snapshot=${all.snapshot}`;
    // Fetched directly, because the answer is a spreadsheet whose bytes are needed as they are.
    const file = await fetch(`${service.address}/api/v1/${path}`, { headers: { token: manager.token } });
    const [sheet] = await readXlsxFile(Buffer.from(await file.arrayBuffer()));
    expect(sheet!.sheet).toBe('晚风电台 · 八点档');
    // Two rows more than there are people: the headings at the top and the totals at the bottom.
    expect(sheet!.data).toHaveLength(everybody.pagination.total + 2);
    const [head, first] = sheet!.data;
    expect(head!.slice(0, 4)).toEqual(['主播昵称', '苍屿号', '麦序', '周麦序']);
    // Two columns say who it is, the last one holds the calculated total, and twelve stand between
    // them, which makes 15.
    expect(head).toHaveLength(2 + 12 + 1);
    expect(first![1]).toBe(everybody.members[0]!.short_no);
    // The sheet holds numbers where the report has text, so the total is converted before the two
    // are compared.
    expect(sheet!.data.at(-1)!.at(-1)).toBe(Number(all.totals.calculated));
  });

  it('shows members their own money only', async () => {
    const own = await report(member, 'scope=mine');
    expect(own.members.map(({ uid }) => uid)).toEqual([member.uid]);
    // The same range is refused as soon as the scope covers others, instead of being cut down to
    // the member's own rows.
    const refused = await member.ask('GET', `hall/finance/report?group_nos=${EVENING}&${range}&scope=all`);
    expect(refused.status).toBe(403);
  });

  it('says where there are no rules', async () => {
    const path = `hall/finance/report?group_nos=${PRACTICE}&${range}&scope=mine`;
    // Without rules the total is an empty text, not 0.00: nothing was calculated. Each of the 17
    // days is counted as one without rules.
    const { totals } = await ask<FinanceReport>(member, 'GET', path);
    expect(totals).toMatchObject({ calculated: '', statuses: { no_rules: 17 } });
  });
});

/**
 * Any moment inside a cycle names it. This one is noon in Beijing on Wednesday, 11 November, so it
 * means the week from the 9th to the 15th, which is over and has been settled.
 */
const lastWeek = 'cycle=weekly_monday&at=2026-11-11T04:00:00Z';

it('a recalculation whose answer was lost happens once', async () => {
  const path = `${finance}/settlements/history?${lastWeek}&scope=all`;
  const before = await ask<SettlementHistory>(manager, 'GET', path);
  const body = {
    cycle: 'weekly_monday',
    at: '2026-11-11T04:00:00Z',
    reason: '核对',
    request_id: 'web_settlement_1_a',
  };
  service.control.next('settlements/recalculate', 'lose');
  // The first call may fail, since its answer gets lost, and that failure is swallowed. What
  // matters is what the service has done by then.
  await manager.ask('POST', `${finance}/settlements/recalculate`, body).catch(() => {});
  // Same body and same request id as before, so the service has to recognise the repeat. A second
  // calculation would make the history longer by two.
  await ask(manager, 'POST', `${finance}/settlements/recalculate`, body);
  const after = await ask<SettlementHistory>(manager, 'GET', path);
  expect(after.items).toHaveLength(before.items.length + 1);
  // The latest revision comes first. No facts have changed in between, so its difference from the
  // one before is 0.00.
  expect(after.items[0]).toMatchObject({ is_current: true, reason: '核对', change_amount: '0.00' });
  expect(
    (await member.ask('POST', `${finance}/settlements/recalculate`, { ...body, request_id: 'x' })).status,
  ).toBe(403);
});

it('an issued settlement stays as it was until somebody recalculates it', async () => {
  // Reads the settlement anew on every call, so that the states before and after a change can be
  // compared.
  const settlement = () =>
    ask<BenefitSettlement>(manager, 'GET', `${finance}/settlements?${lastWeek}&scope=all&limit=100`);
  const before = await settlement();
  // Falls on the Wednesday evening of the settled week. The value is large enough to be recognised
  // later in the calculation.
  const reported = write('fact-1', {
    uid: member.uid,
    metric_key: 'black_mic',
    value: '99999',
    reason: '补录',
    occurred_at: '2026-11-11T20:30:00+08:00',
  });
  await ask(manager, 'POST', `hall/data-center/groups/${EVENING}/records`, reported);
  // The new record alone must change nothing: neither amounts nor revision.
  expect(await settlement()).toEqual(before);
  // Names the week by its very first moment, which belongs to it already.
  const again = {
    cycle: 'weekly_monday',
    at: before.start_at,
    reason: '补录',
    request_id: 'web_settlement_2_a',
  };
  await ask(manager, 'POST', `${finance}/settlements/recalculate`, again);
  const after = await settlement();
  // Revisions travel as text, so they are turned into a number to count on: "2" is followed by
  // "3".
  expect(after.revision).toBe(String(Number(before.revision) + 1));
  const steps = after.members
    .find(({ uid }) => uid === member.uid)
    ?.lines.find(({ rule_no }) => rule_no === 'steps');
  // The late record has reached the formula as its X, which shows that facts were read again and
  // not just old amounts copied.
  expect(steps?.inputs?.X).toBe('99999');
});

describe('rules', () => {
  it('refuses a stale set, a wrong rule and a calculation that vanished', async () => {
    const set = await ask<BenefitRuleSet>(manager, 'GET', rules);
    // Sends the set as it was read, and each case overrides only the part it wants to spoil.
    // Refused attempts don't raise the version, so the same base still fits the last one.
    const save = (id: string, fields: object) =>
      manager.ask('PUT', rules, write(id, { base_version: set.version, rules: set.rules, ...fields }));
    expect(await save('r1', { base_version: '1' })).toMatchObject({ status: 409 });
    const [first, ...rest] = set.rules;
    const wrong = { ...first!, settlement_value: 'X*' };
    const text = '公式必须是完整的四则表达式，例如 X*8 或 B/2';
    expect(await save('r2', { rules: [wrong, ...rest] })).toMatchObject({ status: 422, body: { msg: text } });
    // Takes the calculation out of the rule and keeps the rest. Left out silently, it is refused
    // with 422; only when `calculation_removals` names the rule does the service accept the loss.
    const { calculation: _, ...bare } = first!;
    expect((await save('r3', { rules: [bare, ...rest] })).status).toBe(422);
    const removed = await save('r4', { rules: [bare, ...rest], calculation_removals: [first!.rule_no] });
    expect(removed).toMatchObject({ status: 200, body: { version: String(Number(set.version) + 1) } });
  });

  it('are taken over whole from a template', async () => {
    const own = `hall/groups/${PRACTICE}`;
    const { public_templates } = await ask<{ public_templates: { source_id: string; version: string }[] }>(
      member,
      'GET',
      `${own}/benefit-rule-source-library`,
    );
    const [{ source_id: id, version }] = public_templates as [{ source_id: string; version: string }];
    const source = { type: 'public_template', id, version };
    // The base version is the one the target hall is believed to have, while the version inside
    // `source` belongs to the template.
    const apply = (request: string, base_version: string) =>
      member.ask(
        'POST',
        `${own}/benefit-rules/actions/apply-source`,
        write(request, { options_version: '1', base_version, mode: 'replace', source }),
      );
    // The hall has no rules yet, so its version is 0. Claiming 7 is a conflict; claiming 0
    // succeeds and makes version 1.
    expect(await apply('a1', '7')).toMatchObject({
      status: 409,
      body: { code: 'HALL_BENEFIT_RULE_TARGET_VERSION_CONFLICT' },
    });
    expect(await apply('a2', '0')).toMatchObject({ status: 200, body: { version: '1' } });
  });
});

// Years at the edge of what can be written, the last moment a JavaScript `Date` can hold, whose
// month has no end that fits, and a word that is no date. Each must be refused as bad input.
it.each(['0000-01-01', '99999-01-01', '+275760-09-13T00:00:00Z', 'today'])(
  'has no settlement at %s',
  async (at) => {
    // Unencoded, the plus sign of a long year would arrive as a space.
    const path = `${finance}/settlements?cycle=monthly&at=${encodeURIComponent(at)}`;
    expect((await manager.ask('GET', path)).status).toBe(422);
  },
);

it('when the day ends, its settlement is issued after its last hour', async () => {
  // 04:00 in UTC is noon in Beijing, so this means 18 November, the day still running at this
  // point.
  const today = () =>
    ask<BenefitSettlement>(
      manager,
      'GET',
      `${finance}/settlements?cycle=daily&at=2026-11-18T04:00:00Z&scope=all&limit=100`,
    );
  const before = await today();
  // A day that isn't over has only a preview, and revision 0 says that nothing has been issued.
  expect(before).toMatchObject({ status: 'preview', revision: '0' });
  // From 23:30 to 23:50, still before the end of the day.
  service.control.advanceClock(20 * 60_000);
  // Whoever's clock is ten minutes ahead asks for the next day already.
  const path = `hall/finance/report?group_nos=${EVENING}&start_date=2026-11-19&end_date=2026-11-20`;
  // Asking for 19 November early must not settle the 18th before its last hour is in; the
  // comparison at the end would show it.
  await ask<FinanceReport>(manager, 'GET', path);
  // Now it is 00:01, just after the settlement is due.
  service.control.advanceClock(11 * 60_000);
  const after = await today();
  expect(after).toMatchObject({ status: 'issued', revision: '1' });
  // The hour from 23:00 to midnight was missing in the preview and adds money once it is over.
  expect(centsOf(after.total)).toBeGreaterThan(centsOf(before.total));
});

it("a newcomer's window shows to the newcomer and to managers only", async () => {
  const set = await ask<BenefitRuleSet>(manager, 'GET', rules);
  const night = set.rules.find(({ rule_no }) => rule_no === 'night')!;
  // A copy of a working rule with its own number and reward group, so that it stands beside the
  // original, and with a window that opens for newcomers.
  const arrival = {
    ...night,
    rule_no: 'arrival',
    category: 'acquisition',
    qualification_window: { kind: 'newcomer' },
    calculation: { ...night.calculation, reward_group: 'arrival' },
  };
  const saved = { base_version: set.version, rules: [...set.rules, arrival] };
  await ask(manager, 'PUT', rules, write('r5', saved));
  // A day keeps the rules with which it began, so the new rule needs a fresh day before somebody
  // joins.
  service.control.advanceClock(24 * 3_600_000);
  await ask(manager, 'POST', `groups/${EVENING}/members`, { members: [uidOf('南栖')] });
  const newcomers = async (peer: Peer, scope: string) => {
    const path = `hall/finance/report?group_nos=${EVENING}&start_date=2026-11-19&end_date=2026-12-01&scope=${scope}`;
    const { periods } = await ask<FinanceReport>(peer, 'GET', path);
    return periods.filter(({ kind }) => kind === 'newcomer').map(({ window_id }) => window_id);
  };
  const window = `newcomer_${uidOf('南栖')}`;
  expect(await newcomers(manager, 'all')).toEqual([window]);
  // With the scope `mine`, the newcomer finds the same window as the manager does, while the last
  // line shows that another member finds none.
  expect(await newcomers(await service.login('南栖'), 'mine')).toEqual([window]);
  expect(await newcomers(member, 'mine')).toEqual([]);
  const again = { reason: '核对', request_id: 'web_settlement_3_a' };
  const path = `${finance}/windows/${window}`;
  // Knowing the id of the window is not enough: another member is refused even with the scope
  // `mine`, and can't start a calculation either.
  expect((await member.ask('GET', `${path}?scope=mine`)).status).toBe(403);
  expect((await member.ask('POST', `${path}/recalculate`, again)).status).toBe(403);
});

it('whoever has left a hall still sees his own money there, and nothing else', async () => {
  // The range is fixed and ends before 19 November, so the clock moved by earlier tests doesn't
  // alter what is compared.
  const own = () => report(member, 'scope=mine');
  const before = await own();
  await ask(member, 'POST', `groups/${EVENING}/exit`);
  const after = await own();
  expect(after.members).toEqual(before.members);
  expect(after.members).toHaveLength(1);
  const groups = 'hall/data-center/groups';
  const { items } = await ask<{ items: DataCenterGroup[] }>(member, 'GET', `${groups}?scope=mine`);
  // The hall stays in the list of somebody who has left, marked as such, so that the way to the
  // old amounts remains.
  expect(items.find(({ group_no }) => group_no === EVENING)).toMatchObject({ left: true });
  const times = 'start_at=2026-11-10T00:00:00Z&end_at=2026-11-18T00:00:00Z';
  const records = await ask<{ items: { uid: string }[] }>(
    member,
    'GET',
    `${groups}/${EVENING}/records?scope=mine&${times}&limit=100`,
  );
  // Comparing sets also proves that there are records at all, because an empty list would not
  // equal a set with one person.
  expect(new Set(records.items.map(({ uid }) => uid))).toEqual(new Set([member.uid]));
  // Everything that shows others, and the rules too, is closed after leaving, even though the same
  // person's own rows stay open.
  for (const path of [
    `hall/finance/report?group_nos=${EVENING}&${range}&scope=all`,
    `${groups}/${EVENING}/records?scope=all&${times}`,
    rules,
  ])
    expect((await member.ask('GET', path)).status, path).toBe(403);
  const stranger = await service.login('陆沉');
  expect((await stranger.ask('GET', `hall/finance/report?group_nos=${EVENING}&${range}`)).status).toBe(403);
});
