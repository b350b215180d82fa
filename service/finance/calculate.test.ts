/*
 * Checks the settlement arithmetic by handing small sets of rules and facts to calculateSettlement
 * and comparing the lines that come back. Facts are written as short texts, and rules start from a
 * ready formula rule on normal_mic, of which a test replaces what matters to it. Many cases then
 * compare one text per line: the amount if the line matched, else its reason, in the order of the
 * rules. Where base amounts, inputs, event details or totals count, a test calls
 * calculateSettlement itself. The tests share nothing that changes but a counter for new rules.
 */
import { describe, expect, test } from 'vitest';
import type {
  BenefitRule,
  MetricBinding,
  RuleCalculation,
} from '../../src/hall/core/records/benefitRules.ts';
import { emptyCalculation, newBenefitRule, settledHourBinding } from '../../src/hall/finance/ruleModel.ts';
import { calculateSettlement, type RuleFact } from './calculate.ts';

/** Such as "阿鹿 normal_mic 3": one fact of that value. */
const facts = (...texts: string[]): RuleFact[] =>
  texts.map((text, index) => {
    // Split at single spaces, so neither a uid nor a value may contain one. The value stays text,
    // as RuleFact wants it.
    const [uid, metric_key, value] = text.split(' ');
    // One moment for all facts will do: the calculation copies occurred_at into event details but
    // never compares it.
    const at = '2026-10-12T12:00:00.000Z';
    // The id is the position in the call, so 'r1' is the second text. All facts of a case must
    // come from one call, or ids would repeat.
    return {
      record_id: `r${index}`,
      revision: '1',
      uid,
      metric_key,
      value,
      raw_value: value,
      occurred_at: at,
    };
  });

const bound = (key: string, unit: MetricBinding['unit']): MetricBinding => ({
  metric_key: key,
  source: 'report_submission',
  unit,
  method: 'numeric_sum',
});
/**
 * rule() spreads this beneath the calculation of the test, so a rule that names no input reads
 * normal_mic, add-ons included.
 */
const mic = { input_metric_key: 'normal_mic', input_binding: settledHourBinding('normal_mic') };
const gifts = { input_metric_key: 'gifts', input_binding: bound('gifts', 'cny') };
/**
 * The hours metric becomes h. A rule that pays by the hour ends in 'required_metric_missing'
 * without it.
 */
const hours = { hours_metric_key: 'normal_mic', hours_binding: settledHourBinding('normal_mic') };
const atLeast = (metric_key: string, value: string) => ({ metric_key, operator: 'gte' as const, value });

/**
 * Goes up with every rule made in any test, so no two rules are built from the same number. That
 * matters because calculateSettlement sorts by sort_order and files results under rule_no.
 */
let order = 0;
function rule(value: string, fields: Partial<BenefitRule> = {}, calculation: Partial<RuleCalculation> = {}) {
  const type = fields.settlement_type ?? 'single';
  // Later spreads win: the fields of the test replace the defaults, and the calculation is put
  // together last, so it has to come through the third parameter. One given within `fields` would
  // be lost.
  return {
    ...newBenefitRule(order++),
    category: 'normal_mic',
    settlement_type: type,
    settlement_method: 'formula',
    settlement_value: value,
    settlement_cycle: 'daily',
    ...fields,
    calculation: { ...emptyCalculation(type), ...mic, ...calculation },
  } as BenefitRule;
}

/** Each member with the amounts of his lines, or the reasons why they are nothing. */
function results(rules: BenefitRule[], given: RuleFact[]): Record<string, string[]> {
  // Without metric names, since these change neither amounts nor reasons.
  const members = calculateSettlement(rules, given, {});
  // A matched line of nothing shows as '0.00' and not as a reason, which is how the two kinds of
  // nothing are told apart.
  return Object.fromEntries(
    members.map(({ uid, lines }) => [uid, lines.map((line) => (line.matched ? line.amount : line.reason))]),
  );
}

const fixed = (amount: string, calculation: Partial<RuleCalculation>) =>
  rule(amount, { settlement_method: 'fixed_amount' }, calculation);

test('hours at a rate, for whoever has some', () => {
  // The two facts add up to X = 2, and 2 * 8.333 = 16.666 becomes 16.67. 乙 has a fact that no rule
  // reads, so there is no entry for him at all, not even an empty one.
  expect(results([rule('X*8.333')], facts('甲 normal_mic 1', '甲 normal_mic 1', '乙 gifts 5'))).toEqual({
    甲: ['16.67'],
  });
});

test('conditions that are no list are none', () => {
  // The cast gets past the types, as stored rules may not fit them. With no conditions left, mode
  // 'all' holds and the rule pays 2 * 8.
  const damaged = { conditions: null, participation_conditions: false } as never;
  expect(results([rule('X*8', {}, damaged)], facts('甲 normal_mic 2'))).toEqual({ 甲: ['16.00'] });
});

test('why a rule gives nothing', () => {
  // All seven share a category and differ in tier. Tiers are weighed among matched rules only, so
  // the first five keep their own reasons and tier 6 loses to tier 7. In the fifth, X = 2 makes
  // the divisor 0, which is reported like a missing metric.
  const rules = [
    rule('1', {}, { ...gifts, tier: 1 }),
    rule('X*h', {}, { ...hours, hours_metric_key: 'host_mic', tier: 2 }),
    rule('1', {}, { conditions: [atLeast('gifts', '1')], tier: 3 }),
    rule('1', {}, { conditions: [atLeast('normal_mic', '3')], tier: 4 }),
    rule('1/(X-2)', {}, { tier: 5 }),
    rule('1', {}, { tier: 6 }),
    rule('1', {}, { tier: 7 }),
  ];
  expect(results(rules, facts('甲 normal_mic 2')).甲).toEqual([
    'input_metric_missing',
    'required_metric_missing',
    'required_metric_missing',
    'condition_not_met',
    'required_metric_missing',
    'single_lower_tier',
    '1.00',
  ]);
});

test('whoever has no hours is paid where none are counted', () => {
  // Mode 'any' needs one condition that holds, so 9 gifts are enough although 甲 has no normal_mic
  // entry. A fixed amount doesn't ask for h either.
  const any = fixed('10', {
    ...gifts,
    ...hours,
    condition_mode: 'any',
    conditions: [atLeast('gifts', '5'), atLeast('normal_mic', '1')],
  });
  const prize = rule(
    '50',
    { settlement_type: 'ranking', settlement_method: 'fixed_amount' },
    { ...gifts, ...hours, leaderboard_key: 'week', rank_metric_key: 'gifts', rank_from: 1, rank_to: 1 },
  );
  // The counterpart: this formula reads h, so 甲 gets nothing, while 乙 gets 5 * 2 = 10.
  const byHour = rule('X*h', { category: 'lights_out' }, { ...gifts, ...hours });
  expect(results([any, prize, byHour], facts('甲 gifts 9', '乙 gifts 5', '乙 normal_mic 2'))).toEqual({
    甲: ['10.00', '50.00', 'required_metric_missing'],
    乙: ['10.00', 'rank_out_of_range', '10.00'],
  });
});

test('a staircase pays by the hour, up to its cap', () => {
  // Only full steps count. 149 is 49 past the start, so 0 steps and 20 an hour; 150 makes 1 step
  // and 22.5; 1000 makes 18 steps and 65, which the cap brings down to 24. Each has 2 hours.
  const staircase = { start: '100', step: '50', base_rate: '20', increment: '2.5', cap: '24' };
  const tiered = rule('', { settlement_method: 'tiered_hourly' }, { ...gifts, ...hours, staircase });
  const given = facts(
    ...['甲 gifts 99.99', '乙 gifts 149', '丙 gifts 150', '丁 gifts 1000'],
    ...['甲', '乙', '丙', '丁'].map((uid) => `${uid} normal_mic 2`),
  );
  expect(results([tiered], given)).toEqual({
    甲: ['staircase_start_not_met'],
    乙: ['40.00'],
    丙: ['45.00'],
    丁: ['48.00'],
  });
});

test('a percentage counts points in yuan', () => {
  // 1234 points at 0.01 are 12.34 yuan, and 10% of that is 1.234, paid as 1.23. The base amount is
  // the yuan, not the points.
  const share = rule(
    '10%',
    { settlement_method: 'percentage' },
    { input_metric_key: 'charm', input_binding: bound('charm', 'point'), input_cny_per_unit: '0.01' },
  );
  const [member] = calculateSettlement([share], facts('甲 charm 1234'), { charm: '魅力' });
  expect(member.lines[0]).toMatchObject({
    amount: '1.23',
    base_amount: '12.34',
    inputs: { X: '1234', cny_per_unit: '0.01', X_cny: '12.34' },
    metric_names: { charm: '魅力' },
  });
});

describe('a board', () => {
  const board = {
    leaderboard_key: 'week',
    rank_metric_key: 'normal_mic',
    participation_conditions: [atLeast('host_mic', '1')],
  };
  const ranked = (amount: string, from: number, to: number) =>
    rule(
      amount,
      { settlement_type: 'ranking', settlement_method: 'fixed_amount' },
      { ...board, rank_from: from, rank_to: to },
    );
  // A function, so that each test gets a new rule, created after the ranked ones in its list.
  const everybody = () => fixed('5', { ...board, exclude_ranked_winners: true });
  // 戊 is left out on purpose: without host_mic he fails the condition for taking part.
  const hosts = ['甲', '乙', '丙', '丁'].map((uid) => `${uid} host_mic 1`);

  test('equal scores share a place, nobody moves up, and winners get no second award', () => {
    const scores = [
      '甲 normal_mic 9',
      '乙 normal_mic 7',
      '丙 normal_mic 7',
      '丁 normal_mic 3',
      '戊 normal_mic 99',
    ];
    // The places are 1, 2, 2 and 4: nobody is third, and 丁 doesn't move up into the range from 2
    // to 3. 戊 has no place, so the board neither pays him nor counts him ahead of 甲.
    expect(
      results([ranked('50', 1, 1), ranked('20', 2, 3), everybody()], facts(...scores, ...hosts)),
    ).toEqual({
      甲: ['50.00', 'rank_out_of_range', 'ranked_winner_excluded'],
      乙: ['rank_out_of_range', '20.00', 'ranked_winner_excluded'],
      丙: ['rank_out_of_range', '20.00', 'ranked_winner_excluded'],
      丁: ['rank_out_of_range', 'rank_out_of_range', '5.00'],
      // Leads by far, but never hosted.
      戊: ['rank_out_of_range', 'rank_out_of_range', '5.00'],
    });
  });

  test('an award of 0 excludes nobody', () => {
    // The ranked line does match, but exclusion asks for an award above 0.
    expect(results([ranked('0', 1, 1), everybody()], facts('甲 normal_mic 9', ...hosts)).甲).toEqual([
      '0.00',
      '5.00',
    ]);
  });
});

test('each single record goes to the highest tier that it reaches', () => {
  const reward = (amount: string, tier: number, least: string) =>
    fixed(amount, {
      ...gifts,
      scope: 'event',
      reward_group: 'gift',
      tier,
      conditions: [atLeast('gifts', least), atLeast('normal_mic', '1')],
    });
  // The 100 reaches both tiers and counts for the higher one alone, the 9 reaches neither. So tier
  // 1 pays 2 * 1 and tier 2 pays 1 * 8. 乙 has the gift but no hour, and the hour is asked for with
  // every record.
  const rules = [reward('1', 1, '10'), reward('8', 2, '100')];
  const given = facts(
    '甲 gifts 10',
    '甲 gifts 20',
    '甲 gifts 100',
    '甲 gifts 9',
    '甲 normal_mic 1',
    '乙 gifts 100',
  );
  expect(results(rules, given)).toEqual({
    甲: ['2.00', '8.00'],
    乙: ['no_event_matched', 'no_event_matched'],
  });
  // Members come in the order of their first fact, so this is 甲.
  const [{ lines, total }] = calculateSettlement(rules, given, {});
  expect(total).toBe('10.00');
  expect(lines[0].event_details).toMatchObject([{ record_id: 'r0' }, { record_id: 'r1' }]);
});

describe('add-ons', () => {
  const addon = (value: string, calculation = {}) =>
    rule(value, { category: 'mic_reward_addon' }, calculation);

  test('halving comes first and once, the others build on what is left', () => {
    // The main item pays 20. Halving takes 10 although it is listed second, then 10% of the
    // remaining 10 adds 1, and 3.5 goes off, which leaves 7.5. The lines keep the order of the
    // list, not that of the calculation.
    const rules = [addon('B*0.1'), addon('B/2'), rule('X*10'), addon('B / 2'), addon('0-3.5')];
    expect(results(rules, facts('甲 normal_mic 2')).甲).toEqual([
      '1.00',
      '-10.00',
      '20.00',
      'half_already_applied',
      '-3.50',
    ]);
    const [{ total, lines }] = calculateSettlement(rules, facts('甲 normal_mic 2'), {});
    expect(total).toBe('7.50');
    expect(lines[1]).toMatchObject({ adjustment_kind: 'halve_once', base_amount: '20.00' });
  });

  test('too few hours halve a main item that reports have earned, also where there is none', () => {
    // 甲 has no normal_mic at all. The halving reads that as 0 hours and applies; '-5' has no B in
    // it, so for that rule the metric is missing.
    const few = [{ ...atLeast('normal_mic', '2'), operator: 'lt' as const }];
    const rules = [fixed('100', gifts), addon('B/2', { conditions: few }), addon('-5', { conditions: few })];
    const given = facts('甲 gifts 1', '乙 gifts 1', '乙 normal_mic 1', '丙 gifts 1', '丙 normal_mic 2');
    expect(results(rules, given)).toEqual({
      甲: ['100.00', '-50.00', 'input_metric_missing'],
      乙: ['100.00', '-50.00', '-5.00'],
      丙: ['100.00', 'condition_not_met', 'condition_not_met'],
    });
  });

  test('without a main item there is nothing to build on', () => {
    // 2 hours don't reach 5, so no main item is matched. The add-on of 3 still pays, yet it
    // doesn't become a B for the one after it.
    const main = rule('X', {}, { conditions: [atLeast('normal_mic', '5')] });
    const rules = [main, addon('B/2'), addon('3'), addon('B*0.1')];
    expect(results(rules, facts('甲 normal_mic 2')).甲).toEqual([
      'condition_not_met',
      'no_primary_amount',
      '3.00',
      'no_primary_amount',
    ]);
  });
});

test('amounts of any size stay exact', () => {
  // One above 2 to the power of 53, which a JavaScript number can't hold, so any detour through
  // one would show.
  const [member] = calculateSettlement([fixed('9007199254740993.10', {})], facts('甲 normal_mic 1'), {});
  expect(member.total).toBe('9007199254740993.10');
});
