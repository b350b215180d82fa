/*
 * Turns benefit rules into the Chinese texts that the rules page and its workbook show. Short
 * labels cover the cycle, the value and the scope of a calculation, while two longer texts tell
 * what a calculation does and what it still lacks. The functions are pure: they read a rule, and
 * where needed the options or the metric catalogue, and return a string or undefined for nothing
 * to show. Incomplete rules are expected, so absent parts get a wording of their own.
 * benefitRuleRows reuses the cycle and value texts, and its cells must stay in the order of its
 * headings.
 */
import { padTwoDigits } from '../../base/Utils/timeText';
import type {
  BenefitRule,
  BenefitRuleOptions,
  MetricBinding,
  RuleCalculation,
} from '../core/records/benefitRules';
import type { MetricDefinition } from '../core/records/dataCenter';
import { validateBenefitRule } from './ruleChecks';
import {
  benefitOptionLabel,
  CONDITION_OPERATORS,
  conditionsIn,
  DEFAULT_BENEFIT_RULE_OPTIONS,
  formulaUsesHours,
  hasSettledHourBindingFor,
  isHourMetric,
  isSettledHourBinding,
  metricOf,
  SHORT_CYCLE_LABELS,
} from './ruleModel';

type Metrics = readonly MetricDefinition[];

/**
 * A set cycle wins over any window. Without one the window decides, and the category is the
 * fallback for a rule whose window is not filled in yet.
 */
export function ruleCycleLabel(
  { settlement_cycle: cycle, category, qualification_window: window }: BenefitRule,
  options: BenefitRuleOptions = DEFAULT_BENEFIT_RULE_OPTIONS,
): string {
  // Cycles without a short label fall back to the label in the given options.
  if (cycle) return SHORT_CYCLE_LABELS[cycle] ?? benefitOptionLabel(options.settlement_cycles, cycle);
  const kind = window?.kind;
  if (kind === 'newcomer') return '新人首次资格窗口（首次进入后 7×24 小时，仅一次）';
  if (kind === 'overnight') {
    // A missing bound is undefined, which fails the integer test just as 0.5 does. Hours 0 and 8
    // give 00:00-08:00.
    const hours = [window?.overnight?.start_hour, window?.overnight?.end_hour];
    if (hours.every(Number.isInteger))
      return `通宵资格窗口（${hours.map((hour) => `${padTwoDigits(hour!)}:00`).join('-')}）`;
  }
  // Reached by an overnight window with incomplete hours, and by an overnight category that has no
  // window at all.
  if (kind === 'overnight' || category === 'overnight_mic') return '通宵资格窗口（待配置时段）';
  return category === 'acquisition' ? '新人首次资格窗口（待配置）' : '资格窗口待配置';
}

/**
 * Values are stored with or without the sign: 10 becomes 10%, and 10% stays as it is.
 */
export const settlementValueText = ({ settlement_method: method, settlement_value: value }: BenefitRule) =>
  method === 'percentage' && !value.endsWith('%') ? `${value}%` : value;

/**
 * A calculation without a scope counts as periodic.
 */
export function calculationScopeLabel({ calculation }: BenefitRule): string | undefined {
  if (!calculation) return undefined;
  return { window: '资格窗口结算', event: '逐笔奖励', period: '周期结算' }[calculation.scope ?? 'period'];
}

/**
 * Tells whether a metric measured in hours is used without a settled hour source. The input and h
 * are checked against their own bindings; conditions and the ranking metric are looked up across
 * the calculation by key.
 */
function lacksHours(
  { settlement_method, settlement_value }: BenefitRule,
  calculation: RuleCalculation,
): boolean {
  const { input_metric_key: input, hours_metric_key: hours, rank_metric_key: rank, conditions } = calculation;
  // Conditions that are no list cannot be searched, so the rule goes on to validateBenefitRule
  // instead of being reported as lacking hours.
  if (!Array.isArray(conditions)) return false;
  // Metrics that are not hours pass here whatever their binding is.
  const unbound = (key: string) => isHourMetric(key) && !hasSettledHourBindingFor(calculation, key);
  return (
    (isHourMetric(input) && !isSettledHourBinding(calculation.input_binding, input)) ||
    (formulaUsesHours(settlement_method, settlement_value) &&
      !isSettledHourBinding(calculation.hours_binding, hours)) ||
    conditions.some((condition) => unbound(condition?.metric_key)) ||
    unbound(rank)
  );
}

/** What a rule still lacks before it pays anything. */
export function calculationPendingText(
  rule: BenefitRule,
  catalogue: Metrics,
  loading: boolean,
  failed: boolean,
): string | undefined {
  // The order matters: each answer assumes that the ones before it did not apply. Missing hours
  // get their own text before the general check, which would otherwise hide them behind the
  // broader wording.
  if (!rule.calculation) return '待配置计算';
  // An empty catalogue counts as unavailable, since checking metric keys against it would blame
  // the rule.
  if (loading || failed || catalogue.length === 0) return '指标目录暂不可用';
  if (lacksHours(rule, rule.calculation)) return '待补齐有效小时来源';
  // The validator's own message is dropped here; a row shows the general text only.
  return validateBenefitRule(rule, catalogue) ? '待补齐计算配置' : undefined;
}

const unitWords: Record<MetricBinding['unit'], string> = {
  hour: '小时',
  cny: '元',
  point: '积分',
  count: '次',
  record: '条',
};
/**
 * Covers both a missing binding and a unit that has no word in the table.
 */
const unitWord = (binding: MetricBinding | undefined) => (binding && unitWords[binding.unit]) || '单位未配置';

/**
 * The two hour metrics have fixed names that win over the catalogue, so normal_mic reads as
 * effective hours even where the catalogue names it differently. Other metrics show their name,
 * then their bare key, then the text for unconfigured.
 */
function metricName(catalogue: Metrics, key: string): string {
  if (key === 'normal_mic') return '普通麦序有效小时';
  if (key === 'host_mic') return '主持麦序有效小时';
  return metricOf(catalogue, key)?.name || key || '未配置';
}

/**
 * Settled hour slots have one way of counting, so the method matters for reported statistics only,
 * where a missing one reads as a numeric sum.
 */
function sourceText({ source, method }: MetricBinding): string {
  if (source === 'settled_hour_slots') return '来源：正式排档有效整小时';
  const counting = { text: '文本按条数', group_sum: '分组累计', numeric_sum: '数值累计' };
  return `来源：统计报备，${counting[method ?? 'numeric_sum']}`;
}

/** A whole calculation in one line. */
export function calculationSummaryText(
  { calculation, settlement_type: type }: BenefitRule,
  catalogue: Metrics,
): string {
  if (!calculation) return '缺少计算配置';
  const name = (key: string) => metricName(catalogue, key);
  // An empty list joins to an empty string, which is how the text for no conditions takes its
  // place.
  const list = (conditions: unknown, none: string) =>
    conditionsIn(conditions)
      .map(({ metric_key, operator, value, binding }) => {
        const limit = `${name(metric_key)} ${benefitOptionLabel(CONDITION_OPERATORS, operator)} ${value}`;
        return binding ? `${limit} ${unitWord(binding)}` : limit;
      })
      .join('；') || none;
  const { input_binding: input, rank_binding: rank, staircase } = calculation;
  // Any mode other than 'any' reads as all conditions.
  const mode = calculation.condition_mode === 'any' ? '满足任一' : '全部满足';
  const pieces = [`X：${name(calculation.input_metric_key)}（${unitWord(input)}）`];
  if (input) pieces.push(sourceText(input));
  if (calculation.hours_metric_key) pieces.push(`h：${name(calculation.hours_metric_key)}`);
  if (type === 'single') pieces.push(`档位：${calculation.tier}（同组取最高达标档位）`);
  pieces.push(`条件（${mode}）：${list(calculation.conditions, '无额外门槛，仍须有有效输入')}`);
  if (calculation.input_cny_per_unit) pieces.push(`折算：每单位 ${calculation.input_cny_per_unit} 元`);
  // A rule that is not a ranking still names its leaderboard if it leaves out the winners of that
  // board. The last piece then tells of the exclusion instead of a range of ranks.
  if (type === 'ranking' || calculation.exclude_ranked_winners) {
    pieces.push(`榜单：${calculation.leaderboard_key ?? ''}，按${name(calculation.rank_metric_key)}排名`);
    if (rank) pieces.push(`榜单单位：${unitWord(rank)}`);
    const participation = list(calculation.participation_conditions, '无额外入榜条件，仍须有有效正分');
    pieces.push(`入榜资格（全部满足）：${participation}`);
    const range = `第 ${calculation.rank_from} 至 ${calculation.rank_to} 名`;
    pieces.push(type === 'ranking' ? range : '排除本榜已获奖成员');
  }
  if (staircase) {
    const { start, step, base_rate, increment, cap } = staircase;
    // Without a cap the staircase text simply ends after the increment.
    const limit = cap ? `，封顶 ${cap} 元` : '';
    pieces.push(`阶梯：起点 ${start}，步长 ${step}，基础时薪 ${base_rate} 元，递增 ${increment} 元${limit}`);
  }
  return pieces.join('；');
}

/** The rules as the rows of a workbook. */
export const benefitRuleRows = (rules: BenefitRule[], options: BenefitRuleOptions): string[][] => [
  [
    '项目总名称',
    '名称',
    '最低要求',
    '结算类型',
    '结算方式',
    '结算周期/资格窗口',
    '结算',
    '关联项目名称',
    '关联要求',
  ],
  ...rules.map((rule) => [
    benefitOptionLabel(options.categories, rule.category),
    rule.item_name,
    rule.minimum_requirement,
    benefitOptionLabel(options.settlement_types, rule.settlement_type),
    benefitOptionLabel(options.settlement_methods, rule.settlement_method),
    ruleCycleLabel(rule, options),
    settlementValueText(rule),
    rule.related_project_name ?? '',
    rule.related_requirement ?? '',
  ]),
];
