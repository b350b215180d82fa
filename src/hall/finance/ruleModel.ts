/*
 * Holds the vocabulary of benefit rules: option lists and labels, the patterns for numbers and
 * keys, blank rules, and the small questions about metrics, bindings and scopes that the checks
 * are built from. A binding records where a metric's numbers come from and in what unit; it is
 * derived from the catalogue and later compared with it again to notice changes. Received rules
 * are first freed of nulls and given a list of conditions. Signatures turn bindings and conditions
 * into texts, so that two rules can be compared even where they are written differently.
 */
import { isRecord } from '../../base/Utils/jsonValues';
import type {
  BenefitCategory,
  BenefitRule,
  BenefitRuleOptions,
  BenefitRuleSet,
  CalculationCondition,
  ConditionOperator,
  MetricBinding,
  OptionEntry,
  RuleCalculation,
  SettlementType,
} from '../core/records/benefitRules';
import type { MetricDefinition } from '../core/records/dataCenter';
import type { SettlementCycle, WindowKind } from '../core/records/finance';

type Metrics = readonly MetricDefinition[];

/**
 * Options appear in the order in which the labels are written, so moving a line in a list below
 * moves it for the reader as well.
 */
const entries = <Value extends string>(labels: Record<Value, string>): OptionEntry<Value>[] =>
  (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }));

/** In force until the service's own options are there. */
export const DEFAULT_BENEFIT_RULE_OPTIONS: BenefitRuleOptions = {
  schema_version: 1,
  options_version: '1',
  categories: entries<BenefitCategory>({
    normal_mic: '普通麦序福利',
    host_mic: '主持麦序福利',
    overnight_mic: '通宵麦序福利',
    weekly_mic: '周麦序奖励',
    weekly_charm: '周魅力',
    lights_out: '收光福利',
    all_mic: '全麦福利',
    take_away: '带走福利',
    interaction: '互动福利',
    acquisition: '拉新福利',
    mic_reward_addon: '麦序奖励附加项',
    host_welfare_addon: '主持福利附加项',
  }),
  settlement_types: entries({ single: '单项结算', multiple: '多项结算', ranking: '名次结算' }),
  settlement_methods: entries({
    fixed_amount: '固定金额',
    percentage: '百分比',
    formula: '公式',
    tiered_hourly: '满档阶梯',
  }),
  settlement_cycles: entries({
    daily: '日结',
    weekly_monday: '周结（周一）',
    weekly_wednesday: '周结（周三）',
    monthly: '月结',
  }),
  qualification_windows: entries({ overnight: '通宵资格窗口', newcomer: '新人首次资格窗口' }),
  formula_variables: ['X', 'h', 'B'],
  limits: {
    max_rules: 200,
    max_item_name: 80,
    max_requirement: 128,
    max_settlement_value: 128,
    max_related_project: 128,
    max_related_requirement: 256,
  },
};

/** The groups of the rules page, which the overview of settlements names alike. */
export const BENEFIT_GROUP_TITLES: Record<string, string> = {
  normal_mic: '麦序奖励',
  host_mic: '主持福利',
  overnight_mic: '通宵福利',
  weekly_mic: '周榜奖励',
  weekly_charm: '周魅力',
  lights_out: '收光福利',
  all_mic: '全麦福利',
  take_away: '带走福利',
  interaction: '互动福利',
  acquisition: '拉新福利',
  mic_reward_addon: '麦序奖励附加项',
  host_welfare_addon: '主持福利附加项',
} satisfies Record<BenefitCategory, string>;

/**
 * Typed by the cycle, so a new cycle without a label here doesn't compile.
 */
export const SHORT_CYCLE_LABELS: Record<SettlementCycle, string> = {
  daily: '日结',
  weekly_monday: '周一',
  weekly_wednesday: '周三',
  monthly: '月结',
};

export const BINDING_UNIT_LABELS: Record<MetricBinding['unit'], string> = {
  hour: '小时',
  cny: '人民币元',
  point: '点',
  count: '次',
  record: '条',
};

export const CONDITION_OPERATORS: OptionEntry<ConditionOperator>[] = entries({
  gt: '>',
  gte: '≥',
  lt: '<',
  lte: '≤',
  eq: '=',
});

/** "0" or digits without a leading zero, and perhaps decimals. */
export const PLAIN_AMOUNT_PATTERN = /^(0|[1-9]\d*)(\.\d+)?$/;
/**
 * Looser than the plain amount above: a sign and leading zeros are allowed, so '-01.50' matches.
 * Digits are needed on both sides of a point, which rules out '.5' and '1.'.
 */
export const STRICT_DECIMAL_PATTERN = /^[+-]?\d+(\.\d+)?$/;

export const isAddonCategory = (category: string) =>
  category === 'mic_reward_addon' || category === 'host_welfare_addon';

/**
 * Undefined means that the category has no qualification window and is settled by cycle.
 */
export function windowKindOf(category: string): WindowKind | undefined {
  if (category === 'overnight_mic') return 'overnight';
  return category === 'acquisition' ? 'newcomer' : undefined;
}

/**
 * Goes by these two keys alone and doesn't ask the catalogue, so an hour metric added there would
 * not count as one until it is named here.
 */
export const isHourMetric = (key: string) => key === 'normal_mic' || key === 'host_mic';

export const settledHourBinding = (key: string): MetricBinding => ({
  metric_key: key,
  source: 'settled_hour_slots',
  unit: 'hour',
});

/**
 * Settled hours have no method, and one that is given makes the binding invalid. An absent binding
 * is simply false.
 */
export const isSettledHourBinding = (binding: MetricBinding | undefined, key: string) =>
  binding?.metric_key === key &&
  binding.source === 'settled_hour_slots' &&
  binding.unit === 'hour' &&
  !binding.method;

/**
 * Hours are left out on purpose of this lookup: a reported metric in hours gets no binding, since
 * hours may only come from settled slots.
 */
const methodsOfUnit: Record<string, string[]> = {
  record: ['text'],
  cny: ['numeric_sum', 'group_sum'],
  point: ['numeric_sum', 'group_sum'],
  count: ['numeric_sum', 'group_sum'],
};

/** How a metric that is counted from reports feeds a rule; nothing where its unit or way of counting isn't settled. */
export function reportSubmissionBinding(metric: MetricDefinition | undefined): MetricBinding | undefined {
  if (metric?.authority_profile !== 'report_submission') return undefined;
  const { key, business_unit: unit = '', method = '' } = metric;
  // Asks for the table's own keys, so a unit that happens to be called 'constructor' isn't
  // mistaken for an entry inherited from the prototype. An absent unit or method has become '' and
  // fails here as well.
  if (!Object.hasOwn(methodsOfUnit, unit) || !methodsOfUnit[unit].includes(method)) return undefined;
  return { metric_key: key, source: 'report_submission', unit, method } as MetricBinding;
}

export const metricOf = (catalogue: Metrics, key: string) => catalogue.find((metric) => metric.key === key);
export const metricExists = (catalogue: Metrics, key: string) => metricOf(catalogue, key) !== undefined;

/**
 * Hour metrics get their binding even if the catalogue doesn't list them; others get none unless
 * they are listed with a usable unit and method.
 */
export const bindingForMetric = (catalogue: Metrics, key: string) =>
  isHourMetric(key) ? settledHourBinding(key) : reportSubmissionBinding(metricOf(catalogue, key));

export function bindingMatchesCatalogue(
  binding: MetricBinding | undefined,
  metric: MetricDefinition | undefined,
): boolean {
  if (!binding || !metric || binding.metric_key !== metric.key) return false;
  if (binding.source === 'settled_hour_slots')
    return isHourMetric(metric.key) && isSettledHourBinding(binding, metric.key);
  // Derives the binding afresh from the catalogue and compares, so a rule saved with gifts in
  // points fails once the catalogue counts them in yuan. An unknown source has no expected binding
  // and never matches.
  const expected = binding.source === 'report_submission' ? reportSubmissionBinding(metric) : undefined;
  return expected !== undefined && expected.unit === binding.unit && expected.method === binding.method;
}

export const isPlainObject = isRecord;

/** What has been stored once may have any form: whatever is no list holds no condition. */
export const conditionsIn = (stored: unknown): CalculationCondition[] =>
  Array.isArray(stored) ? (stored as CalculationCondition[]).filter(isPlainObject) : [];

/**
 * One confirmed source of a metric's hours serves the whole calculation, so conditions and ranks
 * needn't repeat it. The conditions pass through the tolerant reader because they may not have
 * been checked yet.
 */
export const hasSettledHourBindingFor = (calculation: RuleCalculation, key: string) =>
  [
    calculation.input_binding,
    calculation.hours_binding,
    calculation.rank_binding,
    ...conditionsIn(calculation.conditions).map((condition) => condition.binding),
  ].some((binding) => isSettledHourBinding(binding, key));

export const formulaUsesHours = (method: string, value: string) =>
  method === 'formula' && value.includes('h');

/** Whether the amount itself depends on h. Elsewhere the source of hours only says where conditions and boards read theirs. */
export const paysByHours = (method: string, value: string) =>
  method === 'tiered_hourly' || formulaUsesHours(method, value);

/**
 * Tells whether the calculation still has a use for its source of hours: in the amount, in a
 * condition or in the scores. Normalizing removes the source when none of these holds, so a new
 * use of hours must be added here.
 */
export const needsHoursSource = (calculation: RuleCalculation, method: string, value: string) =>
  paysByHours(method, value) ||
  conditionsIn(calculation.conditions).some((condition) => isHourMetric(condition.metric_key)) ||
  isHourMetric(calculation.rank_metric_key);

/** Older rules name the source of their scores only where it differs from those of X and h. */
export function effectiveRankBinding(calculation: RuleCalculation): MetricBinding | undefined {
  const { rank_metric_key: key } = calculation;
  // The rule's own binding wins, then that of X, then that of h, each only if it is for the same
  // metric. With scores and X both on normal_mic and no score binding, the one of X is used.
  if (calculation.rank_binding) return calculation.rank_binding;
  if (key === calculation.input_metric_key) return calculation.input_binding;
  return key === calculation.hours_metric_key ? calculation.hours_binding : undefined;
}

/**
 * Rules without a stated scope are settled by period.
 */
export const scopeOf = (calculation: RuleCalculation) => calculation.scope ?? 'period';

/**
 * Only a ranking starts with a rank, 1 to 1, because its range may not contain 0; the other types
 * must stay at 0. The list of conditions is new with each call and not shared between rules.
 */
export const emptyCalculation = (type: SettlementType = 'single'): RuleCalculation => ({
  input_metric_key: '',
  hours_metric_key: '',
  rank_metric_key: '',
  condition_mode: 'all',
  conditions: [],
  tier: 0,
  rank_from: type === 'ranking' ? 1 : 0,
  rank_to: type === 'ranking' ? 1 : 0,
});

/** A rule as the editor begins it: nothing chosen yet. */
export const newBenefitRule = (sortOrder: number): BenefitRule =>
  ({
    rule_no: `web_rule_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 9)}`,
    category: '',
    item_name: '',
    minimum_requirement: '',
    settlement_type: '',
    settlement_method: '',
    settlement_cycle: '',
    settlement_value: '',
    related_project_name: '',
    related_requirement: '',
    sort_order: sortOrder,
  }) as unknown as BenefitRule;

/** Without those members, at any depth, of which `isNothing` is true. */
export function leavingOut<Value>(value: Value, isNothing: (member: unknown) => boolean): Value {
  // Lists keep their length and order: their items are cleaned inside but not dropped, so a null
  // in a list stays.
  if (Array.isArray(value)) return value.map((one) => leavingOut(one, isNothing)) as Value;
  if (!isRecord(value)) return value;
  // Members are judged before they are cleaned, so an object that loses all its members remains as
  // an empty one.
  const said = Object.entries(value).filter(([, one]) => !isNothing(one));
  return Object.fromEntries(said.map(([name, one]) => [name, leavingOut(one, isNothing)])) as Value;
}

/** A service may say null where a rule has nothing. The whole set is sent back with each change, and needn't. */
export function normalizeBenefitRule(received: BenefitRule): BenefitRule {
  const rule = leavingOut(received, (one) => one === null);
  // With the nulls gone, conditions that were null are now absent and become an empty list, which
  // the checks insist on. Conditions of a wrong kind are left as they are, for the checks to
  // report.
  if (!rule.calculation || rule.calculation.conditions) return rule;
  return { ...rule, calculation: { ...rule.calculation, conditions: [] } };
}

export const normalizeBenefitRuleSet = (set: BenefitRuleSet): BenefitRuleSet => ({
  ...set,
  rules: set.rules.map(normalizeBenefitRule),
});

/**
 * Falls back to the raw value, so a choice that the options no longer contain is still shown.
 */
export const benefitOptionLabel = (options: readonly OptionEntry[], value: string) =>
  options.find((option) => option.value === value)?.label ?? value;

/** At most 36 digits, 12 of them decimals; never below 0. */
export function isStaircaseDecimal(text: unknown): text is string {
  // A plus sign is allowed, a minus isn't, and a point needs digits after it.
  const match = typeof text === 'string' && /^\+?(\d+)(?:\.(\d+))?$/.exec(text);
  if (!match) return false;
  const decimals = match[2]?.length ?? 0;
  // Leading zeros count as digits. 24 whole digits with 12 decimals just fit; a thirteenth decimal
  // fails however short the number is.
  return match[1].length + decimals <= 36 && decimals <= 12;
}

/** Reward groups and leaderboards are named by such keys. */
export const isBenefitGroupKey = (text: string) => /^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$/.test(text);

/** Equal numbers give equal texts: "+01.50" and "1.5". */
export function canonicalDecimalText(text = ''): string {
  // The zeros in front are taken greedily but one digit must remain, and the decimals are taken
  // lazily so that the zeros at the end fall outside them. '+01.50' gives whole '1' and decimals
  // '5', while '1.00' gives no decimals at all.
  const match = /^([+-]?)0*(\d+)(?:\.(\d*?)0*)?$/.exec(text);
  // What isn't a number comes back unchanged, so two such texts are equal only if they are
  // identical.
  if (!match) return text;
  const [, sign, whole, decimals] = match;
  const size = decimals ? `${whole}.${decimals}` : whole;
  // A plus sign is dropped, and so is the minus of zero: '-0.00' becomes '0'.
  return sign === '-' && size !== '0' ? `-${size}` : size;
}

/**
 * No binding gives '', and an absent method equals an empty one. Callers for whom two absent
 * bindings must not count as equal have to test for that themselves.
 */
export const bindingSignature = (binding: MetricBinding | undefined) =>
  binding ? [binding.metric_key, binding.source, binding.unit, binding.method ?? ''].join('|') : '';

/** The order of the conditions doesn't matter. */
export const conditionsSignature = (conditions: unknown) =>
  conditionsIn(conditions)
    .map(({ metric_key, binding, operator, value }) =>
      [metric_key, bindingSignature(binding), operator, canonicalDecimalText(value)].join('|'),
    )
    .sort()
    .join(';');
