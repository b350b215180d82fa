/*
 * Holds the wording of the finance screens as lookup tables, with small functions that choose a
 * text and fall back when a value is missing. Tables keyed by a union type must cover it to
 * compile, while those keyed by plain strings can be asked for codes they don't hold. The
 * functions at the end deal with such gaps for statuses, rosters, periods and metrics.
 */
import type { PeriodPreset } from '../../base/Utils/calendar';
import { formatDecimalText } from '../../base/Utils/decimals';
import type { BenefitCategory } from '../core/records/benefitRules';
import type { FinanceGranularity, FinanceRoster, PeriodRef, SettlementCycle } from '../core/records/finance';

/** The finance screens name one category in different ways, each for its own table. */

export const SETTLEMENT_CYCLE_LABELS: Record<SettlementCycle, string> = {
  daily: '日结',
  weekly_monday: '周结（周一）',
  weekly_wednesday: '周结（周三）',
  monthly: '月结',
};

/**
 * A granularity added to the type fails to compile until it has a label here.
 */
export const FINANCE_GRANULARITY_LABELS: Record<FinanceGranularity, string> = {
  day: '日',
  week_monday: '周（周一）',
  week_wednesday: '周（周三）',
  month: '月',
};

/**
 * Pairs in an array and not an object, so the order is an explicit part of the data.
 */
export const FINANCE_PERIOD_PRESETS: [PeriodPreset, string][] = [
  ['today', '今日'],
  ['week', '本周'],
  ['lastWeek', '上周'],
  ['month', '本月'],
  ['lastMonth', '上月'],
];

/**
 * The declared type allows lookup by any string, while `satisfies` still makes the compiler demand
 * an entry for each category. A lookup with an unknown key gives undefined at run time, although
 * its type says string.
 */
export const FINANCE_REPORT_CATEGORY_LABELS: Record<string, string> = {
  normal_mic: '麦序',
  host_mic: '主持福利',
  overnight_mic: '通宵福利',
  weekly_mic: '周麦序',
  weekly_charm: '周魅力',
  lights_out: '收光福利',
  all_mic: '全麦福利',
  take_away: '带走福利',
  interaction: '互动福利',
  acquisition: '拉新福利',
  mic_reward_addon: '麦序奖励附加项',
  host_welfare_addon: '主持福利附加项',
} satisfies Record<BenefitCategory, string>;

/** The columns of people's money, by category. Add-ons follow. */
export const FINANCE_CATEGORY_ORDER: string[] = [
  'normal_mic',
  'weekly_mic',
  'weekly_charm',
  'lights_out',
  'host_mic',
  'all_mic',
  'overnight_mic',
  'take_away',
  'interaction',
  'acquisition',
] satisfies BenefitCategory[];

/** What tells people of one name apart. */
export const shortNoText = (shortNo: string | undefined) => (shortNo ? `苍屿号：${shortNo}` : undefined);

/**
 * Has the same keys as the longer labels below, so a new status belongs in both.
 */
const SHORT_STATUS_LABELS: Record<string, string> = {
  issued: '已计算',
  preview: '预估',
  no_rules: '无规则',
  unavailable: '不可用',
  configuration_required: '缺少配置',
};

export const SETTLEMENT_STATUS_LABELS: Record<string, string> = {
  issued: '已计算金额',
  preview: '预估金额',
  no_rules: '该周期无规则',
  unavailable: '未生成金额',
  configuration_required: '缺少计算配置',
};

/**
 * Leaves out `issued`, the one status whose amount has been calculated. The literal types kept by
 * `as const` are the keys of the notes below, so a status added here needs a note as well.
 */
export const INCOMPLETE_SETTLEMENT_STATUSES = [
  'preview',
  'no_rules',
  'unavailable',
  'configuration_required',
] as const;

export const INCOMPLETE_STATUS_NOTES: Record<(typeof INCOMPLETE_SETTLEMENT_STATUSES)[number], string> = {
  preview: '预估，金额会随事实变化',
  no_rules: '无规则，尚未产生金额',
  unavailable: '暂不可用，金额待数据恢复',
  configuration_required: '缺少配置，尚未计算',
};

/**
 * Tells why a line did or didn't bring an amount; apart from `matched`, the codes name something
 * that held it back or changed it.
 */
export const SETTLEMENT_LINE_REASON_LABELS: Record<string, string> = {
  matched: '符合条件',
  condition_not_met: '未满足条件判断',
  input_metric_missing: '本周期没有该规则的参与指标',
  required_metric_missing: '本周期缺少条件、小时或排名指标',
  rank_out_of_range: '不在奖励名次内',
  single_lower_tier: '已采用更高达标档',
  half_already_applied: '主项已减半一次，未重复调整',
  no_primary_amount: '无可调整的主项金额',
  ranked_winner_excluded: '同榜已有正额排名奖，普惠已排除',
  no_event_matched: '没有逐笔事件命中奖励条件',
  staircase_start_not_met: '未达到满档阶梯起点',
};

export const LEADERBOARD_ELIGIBILITY_LABELS: Record<string, string> = {
  eligible: '共同参与条件满足',
  rank_metric_missing: '缺少榜单分数事实',
  non_positive_score: '榜单分数不为正',
  participation_not_met: '未满足共同参与条件',
};

export const SETTLEMENT_OPERATOR_SYMBOLS: Record<string, string> = {
  gt: '>',
  gte: '≥',
  lt: '<',
  lte: '≤',
  eq: '=',
};

export const SETTLEMENT_METHOD_LABELS: Record<string, string> = {
  fixed_amount: '固定金额',
  percentage: '百分比',
  formula: '公式',
  tiered_hourly: '满档阶梯',
};

/**
 * Used when no name came with the data; a metric missing here too gets the general text in
 * `settlementMetricName`.
 */
const SETTLEMENT_METRIC_LABELS: Record<string, string> = {
  normal_mic: '普通麦序',
  host_mic: '主持麦序',
  black_mic: '黑麦',
  all_mic: '全麦',
  lights_out: '收光',
  task_completed: '任务',
};

/**
 * The first three are the variables of a formula. The others are named inputs, such as the start,
 * step and cap of a staircase, and the amount before rounding.
 */
export const EXPLANATION_INPUT_LABELS: Record<string, string> = {
  X: '主输入（X）',
  h: '有效小时（h）',
  B: '主项基数（B）',
  X_cny: '折算人民币',
  cny_per_unit: '每单位折算金额',
  event_count: '报备笔数',
  start: '阶梯起点',
  step: '阶梯步长',
  base_rate: '基础时薪',
  increment: '每档增加时薪',
  cap: '时薪上限',
  step_count: '达标阶梯数',
  unit_cny_per_hour: '本档时薪',
  raw_amount: '取整前金额',
};

/** How many recent periods can be looked at together. */
export const OVERVIEW_PERIOD_COUNTS = [1, 3, 6, 12] as const;

/**
 * Tests for an empty text, not for zero: the text '0' is truthy and is shown as an amount, while
 * an empty one becomes a dash.
 */
export const formatYuanAmount = (amount: string) => (amount ? `¥ ${formatDecimalText(amount)}` : '—');
/**
 * Puts the amount in as it stands, without formatting, and also accepts a missing one.
 */
export const formatYuanText = (amount: string | undefined) => (amount ? `¥ ${amount}` : '—');

/**
 * An unknown status is shown as its raw code, so it stays visible.
 */
export const settlementStatusShortLabel = (status: string) => SHORT_STATUS_LABELS[status] ?? status;

/**
 * Testing the type keeps a count of 0 as a real answer. Without a number, the reason goes before
 * the status, and empty texts are passed over.
 */
export const rosterCountText = ({ count, reason, status }: FinanceRoster) =>
  typeof count === 'number' ? `${count} 人` : reason || status || '不可用';

export function periodKindLabel({ kind, cycle }: Pick<PeriodRef, 'kind' | 'cycle'>): string {
  // The kind decides first, so the cycle is ignored for these two.
  if (kind === 'overnight') return '通宵福利';
  if (kind === 'newcomer') return '新人福利';
  // A cycle without a label comes back unchanged, and so does an empty one.
  return (cycle && SETTLEMENT_CYCLE_LABELS[cycle]) || cycle;
}

/**
 * A supplied name wins unless it is blank after trimming: with '  ' for normal_mic the built-in
 * 普通麦序 is used.
 */
export const settlementMetricName = (key: string, names?: Record<string, string>) =>
  names?.[key]?.trim() || SETTLEMENT_METRIC_LABELS[key] || '统计报备指标（历史名称未保存）';
