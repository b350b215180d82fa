/*
 * Decides whether a benefit rule can be calculated and whether the rules of a hall can stand
 * together, and clears from a calculation what its type, method or scope has no use for. The check
 * of one rule runs a chain of smaller checks against the metric catalogue and returns the first
 * message, so later checks rely on what earlier ones have settled. The check of a set needs no
 * catalogue: it compares the rules pair by pair and doesn't repeat the checks of a single rule.
 * Nothing here throws to report a fault or changes the rule it is given; an empty string means
 * that all is well.
 */
import type {
  BenefitRule,
  CalculationCondition,
  RuleCalculation,
  StaircaseParameters,
} from '../core/records/benefitRules';
import type { MetricDefinition } from '../core/records/dataCenter';
import { MAX_AMOUNT_HUNDREDTHS, validateFormula } from './formula';
import { compare, fractionOf, hundredthsOf } from './fractions';
import {
  bindingMatchesCatalogue,
  bindingSignature,
  CONDITION_OPERATORS,
  canonicalDecimalText,
  conditionsSignature,
  effectiveRankBinding,
  hasSettledHourBindingFor,
  isAddonCategory,
  isBenefitGroupKey,
  isHourMetric,
  isPlainObject,
  isSettledHourBinding,
  isStaircaseDecimal,
  metricOf,
  needsHoursSource,
  PLAIN_AMOUNT_PATTERN,
  STRICT_DECIMAL_PATTERN,
  scopeOf,
  windowKindOf,
} from './ruleModel';

/** Each check gives the first fault as the sentence that people read, or "". */
type Message = string;
type Metrics = readonly MetricDefinition[];

/** What the checks read of a rule. Its calculation is there. */
type CheckedRule = Pick<
  BenefitRule,
  | 'category'
  | 'settlement_type'
  | 'settlement_method'
  | 'settlement_value'
  | 'settlement_cycle'
  | 'qualification_window'
  | 'calculation'
>;

/**
 * The messages spell this number out, as they do the highest rank, so a change here has to reach
 * those texts too.
 */
const MAX_CONDITIONS = 12;
const MAX_RANK = 1_000_000;

/**
 * Doesn't convert, so the text '3', NaN and undefined all fail. Stored rules may hold such values
 * despite their types.
 */
const isWhole = (value: unknown): value is number => Number.isInteger(value);
const hasOperator = (operator: unknown) => CONDITION_OPERATORS.some((option) => option.value === operator);
/** Comparing numbers of many thousand digits would take minutes. */
const LONGEST_DECIMAL = 64;
/**
 * The length is tested before the pattern and counts the sign and the point: 64 digits pass, 65
 * don't. No spaces are trimmed, so ' 1' is refused.
 */
const isStrictDecimal = (value: unknown) =>
  typeof value === 'string' && value.length <= LONGEST_DECIMAL && STRICT_DECIMAL_PATTERN.test(value);

/** Removes what no longer applies once type, method, value or scope have changed, and brings ranks into order. */
export function normalizeCalculation(
  calculation: RuleCalculation,
  type: string,
  method: string,
  value: string,
): RuleCalculation {
  // A shallow copy: members can be set and deleted without touching the caller's object, but
  // bindings, conditions and the staircase are still shared with it and must not be changed in
  // place.
  const result = { ...calculation };
  if (type !== 'single') result.tier = 0;
  if (type === 'ranking') {
    // Repairs the start first, because the end is then measured against it: 3 to 1 becomes 3 to 3,
    // and 0 to 0 becomes 1 to 1.
    if (!isWhole(result.rank_from) || result.rank_from < 1) result.rank_from = 1;
    if (!isWhole(result.rank_to) || result.rank_to < result.rank_from) result.rank_to = result.rank_from;
  } else {
    // A single rule that leaves out ranked winners still needs the metric of the board it refers
    // to. Its own ranks are set to 0 all the same, as the board check demands.
    if (type !== 'single' || !result.exclude_ranked_winners) result.rank_metric_key = '';
    result.rank_from = 0;
    result.rank_to = 0;
  }
  // Has to follow the clearing of the rank metric above: a binding goes as soon as its key no
  // longer equals the chosen metric, so a cleared key takes its binding along.
  if (result.input_binding?.metric_key !== result.input_metric_key) delete result.input_binding;
  if (result.rank_binding?.metric_key !== result.rank_metric_key) delete result.rank_binding;
  // Also reads the rank metric, so asking before that was cleared would keep a source of hours
  // that nothing uses any more.
  if (!needsHoursSource(result, method, value)) {
    result.hours_metric_key = '';
    delete result.hours_binding;
  }
  // A conversion rate left behind after switching away from percentage would make the value check
  // fail.
  if (method !== 'percentage') delete result.input_cny_per_unit;
  // A staircase forces the period scope at this point, before the scope is read below. A rule
  // switched from event to staircase therefore keeps its hours, which the event branch would have
  // removed.
  if (method !== 'tiered_hourly') delete result.staircase;
  else result.scope = 'period';
  // Neither staircases nor rewards per record use ranks, so these go even if the type is ranking
  // and the ranks were put in order above.
  if (method === 'tiered_hourly' || result.scope === 'event') {
    result.rank_metric_key = '';
    result.rank_from = 0;
    result.rank_to = 0;
    delete result.rank_binding;
  }
  // Overrides the decision about hours made above: a condition on mic hours would have kept the
  // source, but rewards per record may not have one.
  if (result.scope === 'event') {
    result.hours_metric_key = '';
    delete result.hours_binding;
  }
  // Settled before the deletions below, since they remove the very flag it depends on.
  const ranked = type === 'ranking' || (type === 'single' && result.exclude_ranked_winners);
  // Compares the scope as written. An absent scope counts as period in the checks, but here it
  // loses the board.
  if (result.scope !== 'period' || !ranked) {
    delete result.leaderboard_key;
    delete result.participation_conditions;
    delete result.exclude_ranked_winners;
  }
  return result;
}

/**
 * Stricter than the check of ordinary conditions: each condition must carry a binding of its own
 * that matches the catalogue, even where it uses the metric of X or settled hours. Undefined and
 * null both mean no conditions; anything else that isn't a list is reported as damaged.
 */
export function validateParticipationConditions(calculation: RuleCalculation, catalogue: Metrics): Message {
  const { participation_conditions: conditions } = calculation;
  if (conditions === undefined || conditions === null) return '';
  const damaged = '共同参与条件数据无效，请重新编辑后保存';
  if (!Array.isArray(conditions)) return damaged;
  if (conditions.length > MAX_CONDITIONS) return '共同参与条件最多配置 12 个';
  for (const condition of conditions) {
    // Must come before the members are read, since a stored list may contain null or plain text.
    if (!isPlainObject(condition)) return damaged;
    const metric = metricOf(catalogue, condition.metric_key);
    if (!metric) return '请选择有效的共同参与条件指标';
    if (!bindingMatchesCatalogue(condition.binding, metric)) return '共同参与条件需显式配置权威来源与单位';
    if (!hasOperator(condition.operator)) return '请选择有效的共同参与条件运算符';
    if (!isStrictDecimal(condition.value)) return '共同参与条件值必须为严格十进制数';
  }
  return '';
}

/**
 * Only a real true makes a single rule a board rule. Another truthy value doesn't, and the board
 * check then reports it as a stray setting.
 */
const isLeaderboardRule = (rule: CheckedRule, calculation: RuleCalculation) =>
  rule.settlement_type === 'ranking' || calculation.exclude_ranked_winners === true;

/**
 * Runs first in the chain because later checks take it for granted that the conditions are a list
 * and the scope is a known one. An absent mode means 'all', and 'any' needs at least one condition
 * because none could ever be met otherwise.
 */
function formError({ conditions, condition_mode: mode = 'all', ...calculation }: RuleCalculation): Message {
  if (!Array.isArray(conditions)) return '自动计算条件数据无效，请重新编辑后保存';
  if (mode !== 'all' && mode !== 'any') return '条件满足方式无效';
  if (mode === 'any' && conditions.length === 0) return '任一条件满足至少配置 1 个条件';
  const scope = calculation.scope ?? 'period';
  return ['period', 'event', 'window'].includes(scope) ? '' : '计算范围无效';
}

/**
 * Category and scope must agree in both directions: a window category needs the window scope, a
 * matching window and a reward group, but no cycle, while other categories may have neither the
 * scope nor a window.
 */
function windowError(rule: CheckedRule, calculation: RuleCalculation): Message {
  const kind = windowKindOf(rule.category);
  const { qualification_window: window } = rule;
  if (!kind) {
    const free = scopeOf(calculation) !== 'window' && !window;
    return free ? '' : '普通福利规则不能配置资格窗口';
  }
  if (scopeOf(calculation) !== 'window') return '特殊资格规则必须使用资格窗口结算';
  if (rule.settlement_cycle) return '资格窗口规则不使用日、周或月结算周期';
  if (!calculation.reward_group) return '资格窗口奖励组不能为空';
  if (window?.kind !== kind) return kind === 'overnight' ? '请选择通宵资格窗口' : '请选择新人首次资格窗口';
  if (kind === 'newcomer') return '';
  // A window stored without its hours gives two undefined values, which fail as hours instead of
  // throwing. The start may be later than the end, so 22 to 6 passes, while 6 to 6 doesn't.
  const { start_hour: start, end_hour: end } = window.overnight ?? {};
  const isHour = (hour: unknown) => isWhole(hour) && hour >= 0 && hour <= 23;
  return isHour(start) && isHour(end) && start !== end
    ? ''
    : '通宵资格窗口开始和结束必须是不同的整点（0 至 23）';
}

/**
 * For a rule without a board this only makes sure that no board settings are left over. For the
 * others it checks key, score source and participation conditions, then the demands of the two
 * weekly categories, and last those on single rules that leave out winners.
 */
function leaderboardError(rule: CheckedRule, calculation: RuleCalculation, catalogue: Metrics): Message {
  const { leaderboard_key: key, rank_metric_key: metricKey } = calculation;
  if (!isLeaderboardRule(rule, calculation)) {
    // Whatever stands here belongs to a board, also an empty list; null is how some write that nothing does.
    const { participation_conditions: participation = null } = calculation;
    const isStray = key || participation !== null || calculation.exclude_ranked_winners;
    return isStray ? '仅排名规则或普惠排除规则可配置榜单' : '';
  }
  if (scopeOf(calculation) !== 'period') return '榜单规则仅支持周期结算';
  if (!key) return '榜单规则必须填写榜单标识';
  if (!isBenefitGroupKey(key))
    return '榜单标识仅支持 1 到 64 位 ASCII 字母、数字、下划线或连字符，首位必须是字母或数字';
  // A board and a reward group are two different ways of deciding which rules compete, so a rule
  // may have only one of them.
  if (calculation.reward_group) return '榜单规则不能与奖励组同时配置';
  const metric = metricOf(catalogue, metricKey);
  if (!metric) return '榜单请选择分数指标';
  // A rule without its own score binding may borrow that of X or h, and the borrowed one has to
  // match the catalogue just as well.
  const binding = effectiveRankBinding(calculation);
  if (!bindingMatchesCatalogue(binding, metric)) return '榜单分数指标需显式配置权威来源与单位';
  const participation = validateParticipationConditions(calculation, catalogue);
  if (participation) return participation;
  if (
    rule.category === 'weekly_mic' &&
    !(metricKey === 'normal_mic' && isSettledHourBinding(binding, 'normal_mic'))
  )
    return '周麦序榜只能使用普通麦序的有效已结算小时';
  if (
    rule.category === 'weekly_charm' &&
    (isHourMetric(metricKey) || binding?.source !== 'report_submission')
  )
    return '周魅力榜必须使用非小时报备指标的原始单位分数';
  // Ranking rules are done here. What follows concerns single rules that pay those without a rank,
  // which is why their own range must be 0 to 0.
  if (calculation.exclude_ranked_winners !== true) return '';
  if (rule.settlement_type !== 'single' || isAddonCategory(rule.category))
    return '普惠排除仅支持非附加项的单项周期规则';
  return calculation.rank_from !== 0 || calculation.rank_to !== 0 ? '普惠排除规则的名次区间必须为 0' : '';
}

function scopeError(rule: CheckedRule, calculation: RuleCalculation): Message {
  const scope = scopeOf(calculation);
  // A reward per record needs a group, because the group is what later tells which rules compete
  // for the same record. Hours are refused in every place where they could enter the amount.
  if (scope === 'event') {
    if (isAddonCategory(rule.category)) return '逐笔奖励不支持附加项';
    if (rule.settlement_type !== 'single') return '逐笔奖励仅支持单项结算';
    if (!['fixed_amount', 'percentage'].includes(rule.settlement_method))
      return '逐笔奖励仅支持固定金额或百分比';
    if (!calculation.reward_group) return '逐笔奖励组不能为空';
    if (
      calculation.hours_metric_key ||
      calculation.hours_binding ||
      isHourMetric(calculation.input_metric_key)
    )
      return '逐笔奖励不支持小时指标';
  }
  // The form of the key is checked for all scopes. That a window rule has a group at all was
  // settled by the window check.
  const group = calculation.reward_group;
  if (scope === 'period' && isAddonCategory(rule.category) && group) return '附加项不支持周期独立奖励组';
  return group && !isBenefitGroupKey(group)
    ? '奖励组仅支持 1 到 64 位 ASCII 字母、数字、下划线或连字符，首位必须是字母或数字'
    : '';
}

/**
 * X must have a source even where the amount doesn't use it, as with a fixed sum. The binding
 * stored in the rule is compared with the current catalogue, so a metric that was removed or has
 * changed its unit since is noticed here.
 */
function sourceError(rule: CheckedRule, calculation: RuleCalculation, catalogue: Metrics): Message {
  const { input_metric_key: input, input_binding: binding, hours_metric_key: hours } = calculation;
  if (!input) return '请选择 X 的来源指标';
  const metric = metricOf(catalogue, input);
  if (!metric) return 'X 的来源指标不可用，请重新选择';
  if (!bindingMatchesCatalogue(binding, metric)) return '请选择并确认 X 的权威指标来源与单位';
  const reportsOnly = scopeOf(calculation) === 'event' || rule.settlement_method === 'tiered_hourly';
  if (reportsOnly && (isHourMetric(input) || binding?.source !== 'report_submission'))
    return '逐笔奖励和满档阶梯的 X 必须使用非小时报备指标';
  // Hours are optional at this point; methods that pay by them insist on them in the value check.
  // A binding without its metric is still an error.
  if (!hours) return calculation.hours_binding ? '有效已结算小时来源缺少对应小时指标' : '';
  if (!isHourMetric(hours)) return '有效已结算小时来源只能选择普通麦序或主持麦序';
  return isSettledHourBinding(calculation.hours_binding, hours) ? '' : '请确认并配置对应有效已结算小时来源';
}

function conditionError(
  condition: CalculationCondition,
  calculation: RuleCalculation,
  catalogue: Metrics,
): Message {
  if (!isPlainObject(condition)) return '自动计算条件数据无效，请重新编辑后保存';
  const { metric_key: key, binding } = condition;
  const metric = metricOf(catalogue, key);
  if (!metric) return '请选择有效的条件指标';
  // A condition may do without a binding, but one that is given must match the catalogue.
  if (binding && !bindingMatchesCatalogue(binding, metric)) return '条件指标绑定与目录来源或单位不一致';
  // Any binding of settled hours for the same metric will do, wherever in the calculation it
  // stands: at X, h, the scores or a condition.
  if (isHourMetric(key) && !hasSettledHourBindingFor(calculation, key))
    return '条件使用麦序指标时，请配置对应有效已结算小时来源';
  // A condition on the metric of X borrows the binding of X. With gifts as X, a condition on gifts
  // needs nothing more, while one on charm must name its source.
  if (key !== calculation.input_metric_key && !isHourMetric(key) && !binding)
    return '条件指标需配置对应的权威来源与单位';
  if (!hasOperator(condition.operator)) return '请选择有效的条件运算符';
  return isStrictDecimal(condition.value) ? '' : '条件值必须为严格十进制数';
}

function conditionsError(calculation: RuleCalculation, catalogue: Metrics): Message {
  if (calculation.conditions.length > MAX_CONDITIONS) return '最多配置 12 个条件';
  for (const condition of calculation.conditions) {
    const error = conditionError(condition, calculation, catalogue);
    if (error) return error;
  }
  return '';
}

/**
 * Zero is allowed. The limit is compared after rounding to hundredths, so 9999999999999999.994
 * passes and 9999999999999999.995 doesn't.
 */
function amountError(value: string): Message {
  if (!PLAIN_AMOUNT_PATTERN.test(value)) return '自动计算的固定金额必须为非负纯金额';
  return hundredthsOf(fractionOf(value)) > MAX_AMOUNT_HUNDREDTHS
    ? '自动计算的固定金额不能超过 9999999999999999.99 元'
    : '';
}

/**
 * Takes off a single percent sign and compares exact fractions: '100%' and '1.125' pass, '100.01'
 * is too much, and '0.00' fails for want of a digit other than 0. The pattern has to come first so
 * that only plain numbers are turned into fractions.
 */
export function isPercentage(value: string): boolean {
  const share = value.replace(/%$/, '');
  return (
    PLAIN_AMOUNT_PATTERN.test(share) &&
    /[1-9]/.test(share) &&
    compare(fractionOf(share), fractionOf('100')) <= 0
  );
}

/**
 * The decimal form already rules out a minus sign, so one digit other than 0 is enough to show
 * that the number is above 0.
 */
const isPositiveFactor = (text: unknown) => isStaircaseDecimal(text) && /[1-9]/.test(text);

/**
 * Trusts the unit in the binding because the source check has already compared it with the
 * catalogue. Yuan needs no rate, and even a rate of 1 is refused; points, counts and records need
 * a positive one.
 */
function percentageError(value: string, calculation: RuleCalculation): Message {
  if (!isPercentage(value)) return '自动计算的百分比必须大于 0 且不超过 100';
  const unit = calculation.input_binding?.unit;
  const factor = calculation.input_cny_per_unit;
  if (unit === 'hour') return '小时指标不能用于百分比结算';
  if (unit === 'cny') return factor === undefined ? '' : '人民币指标不能重复配置折算系数';
  return isPositiveFactor(factor) ? '' : '非人民币 X 的百分比结算需填写正的元/单位折算系数（最多 12 位小数）';
}

/**
 * Start, base and increment may be 0, the step may not. A cap is optional and may equal the base:
 * with a base of 20, a cap of 20 passes and 19.99 fails.
 */
function isStaircase({ start, step, base_rate, increment, cap }: StaircaseParameters): boolean {
  if (![start, base_rate, increment].every(isStaircaseDecimal) || !isPositiveFactor(step)) return false;
  return (
    cap === undefined || (isStaircaseDecimal(cap) && compare(fractionOf(cap), fractionOf(base_rate)) >= 0)
  );
}

function staircaseError(rule: CheckedRule, calculation: RuleCalculation): Message {
  if (scopeOf(calculation) !== 'period' || isAddonCategory(rule.category))
    return '满档阶梯仅支持非附加项的周期结算';
  if (rule.settlement_value) return '满档阶梯不填写结算值';
  const hours = calculation.hours_metric_key;
  if (!hours || !isSettledHourBinding(calculation.hours_binding, hours))
    return '满档阶梯必须配置有效已结算小时来源';
  if (!calculation.staircase) return '请填写满档阶梯参数';
  return isStaircase(calculation.staircase)
    ? ''
    : '满档阶梯起点、基础值和递增值必须大于或等于 0；步长必须大于 0；均最多 36 位、12 位小数，且封顶不得低于基础值';
}

function formulaError(formula: string, rule: CheckedRule, calculation: RuleCalculation): Message {
  // Square brackets, which a rule without a calculation may use, are refused here. The second
  // pattern wants at least one number or variable, so an empty text or a mere '()' gets this
  // message too.
  if (!/^[\dXhB+\-*/().\s]*$/.test(formula) || !/[\dXhB]/.test(formula))
    return '公式仅支持数字、X、h、B、四则运算和圆括号';
  const addon = isAddonCategory(rule.category);
  const grammar = validateFormula(formula, !addon);
  if (grammar) return grammar;
  // The source check accepts a rule without hours, so a formula with h has to ask for them itself.
  if (formula.includes('h')) {
    const hours = calculation.hours_metric_key;
    if (!hours) return '公式使用 h 时请选择已结算麦序小时指标';
    if (!isHourMetric(hours)) return 'h 只能使用普通麦序或主持麦序小时指标';
    if (!isSettledHourBinding(calculation.hours_binding, hours))
      return '公式使用 h 时必须配置对应有效已结算小时来源';
  }
  return formula.includes('B') && !addon ? 'B 仅可用于麦序或主持福利附加项' : '';
}

/**
 * Percentage is handled first because it alone may have a conversion rate; for the others a rate
 * is an error. A fixed amount is examined before its rate, so a malformed amount is reported
 * first.
 */
function valueError(rule: CheckedRule, calculation: RuleCalculation): Message {
  const value = rule.settlement_value.trim();
  if (rule.settlement_method === 'percentage') return percentageError(value, calculation);
  const amount = rule.settlement_method === 'fixed_amount' ? amountError(value) : '';
  if (amount) return amount;
  if (calculation.input_cny_per_unit !== undefined) return '仅百分比结算可配置元/单位折算系数';
  if (rule.settlement_method === 'tiered_hourly') return staircaseError(rule, calculation);
  return rule.settlement_method === 'formula' ? formulaError(value, rule, calculation) : '';
}

/**
 * Applies to ranking rules, whose board has already been checked. A score metric other than X
 * needs its own binding, except that hours may rely on any settled binding in the calculation.
 */
function rankError(calculation: RuleCalculation, catalogue: Metrics): Message {
  const { rank_metric_key: key, rank_binding: binding, rank_from: from, rank_to: to } = calculation;
  const metric = metricOf(catalogue, key);
  if (!metric) return 'ranking 请选择排名指标';
  if (binding && !bindingMatchesCatalogue(binding, metric)) return '排名指标绑定与目录来源或单位不一致';
  if (key !== calculation.input_metric_key && !isHourMetric(key) && !binding)
    return '排名指标需配置对应的权威来源与单位';
  if (isHourMetric(key) && !hasSettledHourBindingFor(calculation, key))
    return '排名使用麦序指标时，请配置对应有效已结算小时来源';
  // Limiting the end also limits the start, since the start can't be larger. A single rank such as
  // 1 to 1 is a valid range.
  return isWhole(from) && isWhole(to) && from >= 1 && to >= from && to <= MAX_RANK
    ? ''
    : '排名区间必须是从小到大的正整数，且不能超过 1000000';
}

function typeError(rule: CheckedRule, calculation: RuleCalculation, catalogue: Metrics): Message {
  const { tier } = calculation;
  if (rule.settlement_type === 'single' && !(isWhole(tier) && tier >= 0 && tier <= 1000))
    return 'single 档位必须为 0 到 1000 的整数';
  return rule.settlement_type === 'ranking' ? rankError(calculation, catalogue) : '';
}

/** The first fault of a rule's calculation. A rule without one is never wrong here. */
export function validateBenefitRule(rule: CheckedRule, catalogue: Metrics): Message {
  const { calculation } = rule;
  if (!calculation) return '';
  // The order matters: '' is falsy, so each check runs only if those before it found nothing. The
  // conditions are known to be a list before they are walked, and the binding of X is known to
  // match before its unit decides about a percentage.
  return (
    formError(calculation) ||
    windowError(rule, calculation) ||
    leaderboardError(rule, calculation, catalogue) ||
    scopeError(rule, calculation) ||
    sourceError(rule, calculation, catalogue) ||
    conditionsError(calculation, catalogue) ||
    valueError(rule, calculation) ||
    typeError(rule, calculation, catalogue)
  );
}

type Calculated = CheckedRule & { calculation: RuleCalculation };

/**
 * Both ends belong to the range: 1 to 3 and 4 to 5 don't meet, since 4 <= 3 is false, while 1 to 3
 * and 3 to 5 share rank 3.
 */
const ranksOverlap = (a: RuleCalculation, b: RuleCalculation) =>
  a.rank_from <= b.rank_to && b.rank_from <= a.rank_to;

function boardPairError(a: Calculated, b: Calculated): Message {
  const [one, other] = [a.calculation, b.calculation];
  // The same key in two cycles means two separate boards, so such rules have nothing to settle.
  if (one.leaderboard_key !== other.leaderboard_key || a.settlement_cycle !== b.settlement_cycle) return '';
  if (a.category !== b.category) return '同一榜单不能跨分类混用';
  // Turns score source and participation conditions into one text that can be compared. It uses
  // the effective binding, so a rule that borrows the binding of X equals one that states the same
  // binding outright.
  const source = (calculation: RuleCalculation) =>
    `${bindingSignature(effectiveRankBinding(calculation))}\n${conditionsSignature(calculation.participation_conditions)}`;
  if (source(one) !== source(other)) return '同一榜单必须使用相同分数来源和共同参与条件';
  const both = (type: string) => a.settlement_type === type && b.settlement_type === type;
  if (both('ranking') && ranksOverlap(one, other)) return '同一榜单的排名奖励区间不能重叠';
  const excluding = one.exclude_ranked_winners && other.exclude_ranked_winners;
  return both('single') && excluding && one.tier === other.tier ? '同一榜单的普惠单项档位不能重复' : '';
}

/**
 * Called only for two event rules of the same group and cycle, which compete for the same records.
 * Their tiers can be told apart only if both measure X alike, hence the demand for equal source,
 * method and rate.
 */
function eventPairError(a: Calculated, b: Calculated): Message {
  const [one, other] = [a.calculation, b.calculation];
  if (a.category !== b.category) return '同一逐笔奖励组不能跨分类混用';
  // Rates are compared as numbers, so '1.50' equals '1.5'. Two absent bindings would have equal
  // signatures, which is why one of them must be shown to exist.
  const same =
    a.settlement_method === b.settlement_method &&
    canonicalDecimalText(one.input_cny_per_unit) === canonicalDecimalText(other.input_cny_per_unit) &&
    one.input_binding !== undefined &&
    bindingSignature(one.input_binding) === bindingSignature(other.input_binding);
  if (!same) return '同一逐笔奖励组必须使用相同 X 来源、结算方式和折算系数';
  return one.tier === other.tier ? '同一逐笔奖励组的最高档位不能重复' : '';
}

function pairError(a: Calculated, b: Calculated): Message {
  const [one, other] = [a.calculation, b.calculation];
  // Boards are settled first and apart from everything else: a rule on a board conflicts only with
  // others on a board, not with ordinary rules of the same category.
  if (one.leaderboard_key || other.leaderboard_key)
    return one.leaderboard_key && other.leaderboard_key ? boardPairError(a, b) : '';
  const sameCycle = a.settlement_cycle === b.settlement_cycle;
  // The test for a non-empty group keeps two rules without any group from counting as members of
  // the same one.
  const sameGroup = sameCycle && Boolean(one.reward_group) && one.reward_group === other.reward_group;
  // Has to come before the event branch, which would otherwise compare an event rule with a period
  // rule as if both paid per record.
  if (sameGroup && scopeOf(one) !== scopeOf(other)) return '同一奖励组不能在同一周期跨范围混用';
  if (scopeOf(one) === 'event' || scopeOf(other) === 'event') return sameGroup ? eventPairError(a, b) : '';
  const bothSingle = a.settlement_type === 'single' && b.settlement_type === 'single';
  const sameTier = bothSingle && one.tier === other.tier;
  // A rule in a group and one outside it don't compete, nor do rules of different groups, even
  // with equal category, cycle and tier.
  if (one.reward_group || other.reward_group) {
    if (!sameGroup) return '';
    if (a.category !== b.category) return '同一周期奖励组不能跨分类混用';
    return sameTier ? '同一周期奖励组的 single 规则不能重复最高档位' : '';
  }
  // Without groups, category and cycle together say which rules compete. Add-ons are exempt, so
  // two of them with the same tier are fine.
  if (a.category !== b.category || !sameCycle || isAddonCategory(a.category)) return '';
  if (sameTier) return '同一分类和周期的 single 规则不能重复最高档位';
  const bothRanking = a.settlement_type === 'ranking' && b.settlement_type === 'ranking';
  return bothRanking && ranksOverlap(one, other) ? '同一分类和周期的排名奖励区间不能重叠' : '';
}

/** Whether the rules of one hall get along with each other. */
export function validateBenefitRuleSet(rules: readonly CheckedRule[]): Message {
  // Rules without a calculation take no part, so they can't conflict with anything.
  const calculated = rules.filter((rule): rule is Calculated => Boolean(rule.calculation));
  // A board is identified by cycle and key together; the same key in another cycle doesn't supply
  // the ranking rule that an excluding rule needs.
  const boardOf = (rule: Calculated) => `${rule.settlement_cycle}\n${rule.calculation.leaderboard_key}`;
  const onBoards = calculated.filter((rule) => rule.calculation.leaderboard_key);
  const ranked = new Set(onBoards.filter((rule) => rule.settlement_type === 'ranking').map(boardOf));
  if (onBoards.some((rule) => rule.calculation.exclude_ranked_winners && !ranked.has(boardOf(rule))))
    return '普惠排除规则必须配置至少一条同榜排名奖励';
  for (const [index, rule] of calculated.entries()) {
    // Meets each pair once, with the earlier rule first, and stops at the first fault. A full set
    // of 200 calculated rules makes 200 * 199 / 2 = 19900 comparisons.
    for (const earlier of calculated.slice(0, index)) {
      const error = pairError(earlier, rule);
      if (error) return error;
    }
  }
  return '';
}
