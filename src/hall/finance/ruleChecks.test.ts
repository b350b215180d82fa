/*
 * Pins the exact messages and normal forms of the benefit rule checks, using small rules built by
 * the helpers at the top. The base rule pays by the formula X*8 on settled mic hours, and a case
 * overrides just the parts it is about; an expected '' means no fault. Single rules are checked
 * against a small metric catalogue, sets of rules only against each other, and settlement values
 * both with and without a calculation. The checks stop at the first fault, so a rule must get past
 * whatever comes before the message its case expects.
 */
import { describe, expect, test } from 'vitest';
import type { BenefitRule, MetricBinding, RuleCalculation } from '../core/records/benefitRules';
import type { MetricDefinition } from '../core/records/dataCenter';
import { validateRuleFields } from './fieldChecks';
import { normalizeCalculation, validateBenefitRule, validateBenefitRuleSet } from './ruleChecks';
import {
  canonicalDecimalText,
  DEFAULT_BENEFIT_RULE_OPTIONS,
  emptyCalculation,
  newBenefitRule,
  settledHourBinding,
} from './ruleModel';
import { withStep } from './rules/calculationState';

const report = (key: string, unit: string, method = 'numeric_sum'): MetricDefinition => ({
  key,
  name: key,
  authority_profile: 'report_submission',
  business_unit: unit,
  method,
});
/**
 * The two hour metrics need no authority profile, unit or method, because settled hours are
 * matched by their key alone. Gifts and charm must carry all three, or no binding could match
 * them.
 */
const catalogue = [
  { key: 'normal_mic', name: '普通麦序' },
  { key: 'host_mic', name: '主持麦序' },
  report('gifts', 'cny'),
  report('charm', 'point'),
];
/**
 * Takes the unit as plain text so that a case can bind a metric to a unit the catalogue doesn't
 * give it, such as gifts in points.
 */
const bound = (key: string, unit: string): MetricBinding => ({
  metric_key: key,
  source: 'report_submission',
  unit: unit as MetricBinding['unit'],
  method: 'numeric_sum',
});
const gifts = { input_metric_key: 'gifts', input_binding: bound('gifts', 'cny') };
const charm = { input_metric_key: 'charm', input_binding: bound('charm', 'point') };
const hours = { hours_metric_key: 'normal_mic', hours_binding: settledHourBinding('normal_mic') };
/**
 * Here settled hours are X itself, whereas the constant above uses them as h beside another X.
 */
const mic = { input_metric_key: 'normal_mic', input_binding: settledHourBinding('normal_mic') };

/**
 * Later spreads win: the given fields replace the base values, and the calculation is then built
 * from the empty one for that type, X on settled hours, and the overrides. A calculation passed
 * inside the fields would be replaced, so it has to come as the second argument.
 */
function rule(fields: Partial<BenefitRule>, calculation: Partial<RuleCalculation> = {}): BenefitRule {
  const type = fields.settlement_type ?? 'single';
  return {
    ...newBenefitRule(0),
    category: 'normal_mic',
    item_name: '时薪',
    minimum_requirement: '无',
    settlement_type: type,
    settlement_method: 'formula',
    settlement_cycle: 'daily',
    settlement_value: 'X*8',
    ...fields,
    calculation: { ...emptyCalculation(type), scope: 'period', ...mic, ...calculation },
  };
}

const board: Partial<RuleCalculation> = {
  leaderboard_key: 'week',
  rank_metric_key: 'normal_mic',
  rank_binding: settledHourBinding('normal_mic'),
};
/**
 * The extra members come last, so a case can blank the board key or add participation conditions
 * to an otherwise valid ranking.
 */
const ranking = (from: number, to: number, more: Partial<RuleCalculation> = {}) =>
  rule({ settlement_type: 'ranking' }, { ...board, rank_from: from, rank_to: to, ...more });
const condition = { metric_key: 'gifts', operator: 'gte' as const, value: '1' };
const amount = (value: string) => rule({ settlement_method: 'fixed_amount', settlement_value: value });
/**
 * The base X is measured in hours, which a percentage refuses, so callers have to pass another X
 * such as gifts or charm.
 */
const percentage = (value: string, more: Partial<RuleCalculation>) =>
  rule({ settlement_method: 'percentage', settlement_value: value }, more);
const staircase = { start: '10', step: '5', base_rate: '20', increment: '1' };
/**
 * The value is empty because a staircase takes its numbers from its own parameters and refuses a
 * settlement value. Charm is X and the settled hours stand beside it; passing the hours as X too
 * gives the case that must fail.
 */
const tiered = (more: Partial<RuleCalculation>) =>
  rule(
    { settlement_method: 'tiered_hourly', settlement_value: '' },
    { ...charm, ...hours, staircase, ...more },
  );

// Boundaries come in pairs where they matter. An amount ending in .994 still rounds down to the
// largest amount, while .995 rounds up past it. A cap of '' would not be a valid decimal, so the
// case of a cap taken back passes only if the step helper leaves no such text behind.
describe('the calculation of one rule', () => {
  test.each<[string, BenefitRule, string]>([
    ['an hourly rate', rule({}), ''],
    ['any of no conditions', rule({}, { condition_mode: 'any' }), '任一条件满足至少配置 1 个条件'],
    [
      'a window category by the day',
      rule({ category: 'acquisition' }, { scope: 'window' }),
      '资格窗口规则不使用日、周或月结算周期',
    ],
    [
      'an overnight window without its hours',
      rule(
        { category: 'overnight_mic', settlement_cycle: '', qualification_window: { kind: 'overnight' } },
        { scope: 'window', reward_group: 'night' },
      ),
      '通宵资格窗口开始和结束必须是不同的整点（0 至 23）',
    ],
    ['a board', ranking(1, 3), ''],
    ['a board without a key', ranking(1, 3, { leaderboard_key: '' }), '榜单规则必须填写榜单标识'],
    ['a rank of 0', ranking(0, 3), '排名区间必须是从小到大的正整数，且不能超过 1000000'],
    [
      'a weekly board by points',
      rule(
        { settlement_type: 'ranking', category: 'weekly_mic' },
        { ...board, rank_metric_key: 'charm', rank_binding: bound('charm', 'point') },
      ),
      '周麦序榜只能使用普通麦序的有效已结算小时',
    ],
    ['a key without a board', rule({}, { leaderboard_key: 'week' }), '仅排名规则或普惠排除规则可配置榜单'],
    [
      'what is no condition, without a board',
      rule({}, { participation_conditions: false as never }),
      '仅排名规则或普惠排除规则可配置榜单',
    ],
    [
      'a reward for each record by formula',
      rule({}, { scope: 'event', ...gifts }),
      '逐笔奖励仅支持固定金额或百分比',
    ],
    ['a source that was removed', rule({}, { input_metric_key: 'gone' }), 'X 的来源指标不可用，请重新选择'],
    [
      'a source whose unit has changed',
      rule({}, { input_metric_key: 'gifts', input_binding: bound('gifts', 'point') }),
      '请选择并确认 X 的权威指标来源与单位',
    ],
    [
      'a condition without its source',
      rule({}, { conditions: [condition] }),
      '条件指标需配置对应的权威来源与单位',
    ],
    [
      'a condition on no number',
      rule({}, { conditions: [{ ...condition, binding: bound('gifts', 'cny'), value: ' 1' }] }),
      '条件值必须为严格十进制数',
    ],
    [
      'a condition on a number without end',
      rule({}, { conditions: [{ ...condition, binding: bound('gifts', 'cny'), value: '1'.repeat(65) }] }),
      '条件值必须为严格十进制数',
    ],
    ['the largest amount', amount('9999999999999999.994'), ''],
    [
      'more than the largest amount',
      amount('9999999999999999.995'),
      '自动计算的固定金额不能超过 9999999999999999.99 元',
    ],
    ['all of the gifts', percentage('100%', gifts), ''],
    ['more than all', percentage('100.5', gifts), '自动计算的百分比必须大于 0 且不超过 100'],
    [
      'yuan turned into yuan',
      percentage('5', { ...gifts, input_cny_per_unit: '1' }),
      '人民币指标不能重复配置折算系数',
    ],
    [
      'points without a rate',
      percentage('5', charm),
      '非人民币 X 的百分比结算需填写正的元/单位折算系数（最多 12 位小数）',
    ],
    ['a staircase', tiered({}), ''],
    ['a cap taken back', tiered({ staircase: withStep({ ...staircase, cap: '25' }, 'cap', '') }), ''],
    ['a staircase by hours', tiered(mic), '逐笔奖励和满档阶梯的 X 必须使用非小时报备指标'],
    [
      'a cap below the base',
      tiered({ staircase: { ...staircase, cap: '19.99' } }),
      '满档阶梯起点、基础值和递增值必须大于或等于 0；步长必须大于 0；均最多 36 位、12 位小数，且封顶不得低于基础值',
    ],
    ['hours without a source', rule({ settlement_value: 'X*h' }), '公式使用 h 时请选择已结算麦序小时指标'],
    ['B in a main item', rule({ settlement_value: 'B/2' }), 'B 仅可用于麦序或主持福利附加项'],
    ['B in an add-on', rule({ category: 'mic_reward_addon', settlement_value: 'B/2' }), ''],
  ])('%s', (_, checked, message) => {
    expect(validateBenefitRule(checked, catalogue)).toBe(message);
  });
});

describe('the rules of a hall together', () => {
  // A single rule on the same board as the rankings, paying those who won no rank. Its own ranks
  // have to be 0 to 0, and it needs at least one ranking rule on that board.
  const inclusive = rule({}, { ...board, exclude_ranked_winners: true, rank_from: 0, rank_to: 0 });
  // The value stays X*8, which is no percentage. That does no harm here, since the check of a set
  // compares rules with each other and doesn't read settlement values.
  const event = (more: Partial<RuleCalculation>) =>
    rule({ settlement_method: 'percentage' }, { scope: 'event', reward_group: 'g', ...gifts, ...more });
  // Ranges include both ends, so 1 to 3 and 4 to 5 stand side by side while 1 to 3 and 3 to 5
  // share rank 3. The two records of different sources have different tiers, which leaves the
  // source as the only thing to object to.
  test.each<[string, BenefitRule[], string]>([
    ['ranks side by side', [ranking(1, 3), ranking(4, 5), inclusive], ''],
    ['ranks that overlap', [ranking(1, 3), ranking(3, 5)], '同一榜单的排名奖励区间不能重叠'],
    ['nobody to exclude', [inclusive], '普惠排除规则必须配置至少一条同榜排名奖励'],
    [
      'another condition of taking part',
      [ranking(1, 1), ranking(2, 2, { participation_conditions: [condition] })],
      '同一榜单必须使用相同分数来源和共同参与条件',
    ],
    [
      'no condition, said in two ways',
      [ranking(1, 1), ranking(2, 2, { participation_conditions: null as never })],
      '',
    ],
    ['the same tier twice', [rule({}), rule({})], '同一分类和周期的 single 规则不能重复最高档位'],
    ['two add-ons', [rule({ category: 'mic_reward_addon' }), rule({ category: 'mic_reward_addon' })], ''],
    ['one of them in a group', [rule({}), rule({}, { reward_group: 'g' })], ''],
    [
      'a group over two scopes',
      [rule({}, { reward_group: 'g' }), event({})],
      '同一奖励组不能在同一周期跨范围混用',
    ],
    ['records of two tiers', [event({ tier: 1 }), event({ tier: 2 })], ''],
    [
      'records of two sources',
      [event({ tier: 1 }), event({ ...charm, tier: 2 })],
      '同一逐笔奖励组必须使用相同 X 来源、结算方式和折算系数',
    ],
  ])('%s', (_, rules, message) => {
    expect(validateBenefitRuleSet(rules)).toBe(message);
  });
});

test('what no longer applies leaves the calculation', () => {
  // Holds more than one kind of rule can use, with ranks the wrong way round, so that each call
  // below shows what its type, method and scope strip away.
  const full: RuleCalculation = {
    ...emptyCalculation(),
    ...mic,
    ...hours,
    ...board,
    tier: 3,
    rank_from: 3,
    rank_to: 1,
  };
  const ranked = normalizeCalculation({ ...full, scope: 'period' }, 'ranking', 'formula', 'X*8');
  // The tier falls to 0 because only single rules have tiers, and the end of the range is raised
  // from 1 to the start, 3.
  expect(ranked).toMatchObject({ tier: 0, rank_from: 3, rank_to: 3, leaderboard_key: 'week' });
  const event = normalizeCalculation({ ...full, scope: 'event' }, 'single', 'fixed_amount', '8');
  // A strict comparison of the whole object: hours, ranks, board and score source must all be
  // gone, while X and the tier of a single rule stay.
  expect(event).toEqual({ ...emptyCalculation(), ...mic, scope: 'event', tier: 3 });
  // Only a scope that is spelt out keeps its board.
  expect(normalizeCalculation(full, 'ranking', 'formula', 'X')).not.toHaveProperty('leaderboard_key');
});

// Trailing zeros go only after the decimal point, so 100 keeps its own, and a negative zero loses
// its sign.
test.each([
  ['+01.50', '1.5'],
  ['-0.00', '0'],
  ['-10', '-10'],
  ['100', '100'],
  ['0.05', '0.05'],
  [undefined, ''],
])('%s is %s', (text, canonical) => {
  expect(canonicalDecimalText(text)).toBe(canonical);
});

describe('what a rule shows', () => {
  // Drops the calculation, leaving a rule that is only displayed. Such a rule may hold looser
  // texts, such as 10r or square brackets.
  const shown = (fields: Partial<BenefitRule>) => {
    const { calculation: _, ...plain } = rule(fields);
    return plain as BenefitRule;
  };
  // Keeps only the fields that have a message, so a faultless rule gives an empty object and the
  // tests can compare whole results.
  const errors = (checked: BenefitRule) =>
    Object.fromEntries(
      Object.entries(validateRuleFields(checked, DEFAULT_BENEFIT_RULE_OPTIONS)).filter(([, error]) => error),
    );

  test.each<[BenefitRule['settlement_method'], string, boolean, boolean]>([
    // method, value, allowed without a calculation, allowed with one
    ['fixed_amount', '10', true, true],
    ['fixed_amount', '10r', true, false],
    ['fixed_amount', '*4/2.5', true, false],
    ['fixed_amount', '0', false, true],
    ['fixed_amount', '123456789', false, true],
    ['percentage', '10%', true, true],
    ['percentage', '0', false, false],
    ['percentage', '100.01', false, false],
    ['percentage', '1.125', false, true],
    ['formula', '[X+1]*2', true, false],
    ['formula', 'B/2', false, true],
    ['formula', '(X]', false, false],
    ['formula', 'X//2', false, false],
    ['tiered_hourly', '', false, true],
    ['tiered_hourly', '1', false, false],
  ])('%s %s', (settlement_method, settlement_value, plain, calculated) => {
    const fields = { settlement_method, settlement_value };
    // Looks just at whether the value has an error, since its wording may differ between the two
    // kinds of rule. The same text can pass one way and fail the other: 0 as a fixed amount is
    // refused for display but accepted for calculation.
    expect('settlement_value' in errors(shown(fields))).toBe(!plain);
    expect('settlement_value' in errors(rule(fields))).toBe(!calculated);
  });

  test('texts and choices', () => {
    // The two related fields are absent from this list because leaving both empty is allowed.
    expect(errors(newBenefitRule(0))).toEqual({
      category: '请选择分类',
      settlement_type: '请选择结算类型',
      settlement_method: '请选择结算方式',
      settlement_cycle: '请选择结算时间',
      item_name: '请输入项目名称',
      minimum_requirement: '请输入最低要求',
      settlement_value: '请输入结算值',
    });
    // Eighty of these emoji are 160 UTF-16 units but 80 characters, so the name passes only if its
    // limit of 80 counts characters. The tab is what makes the other text fail.
    expect(errors(rule({ item_name: '🎤'.repeat(80), minimum_requirement: '一\t二' }))).toEqual({
      minimum_requirement: '最低要求不能包含控制字符',
    });
    // Filling in one of the pair marks both fields, so the message appears at either input.
    const pair = '关联项目名称和关联要求需要同时填写';
    expect(errors(rule({ related_project_name: '周榜' }))).toEqual({
      related_project_name: pair,
      related_requirement: pair,
    });
    // This category is settled by a qualification window, so the daily cycle of the base rule is
    // an error and an empty cycle is right.
    expect(errors(rule({ category: 'acquisition' }))).toHaveProperty('settlement_cycle');
    expect(errors(rule({ category: 'acquisition', settlement_cycle: '' }))).toEqual({});
  });
});
