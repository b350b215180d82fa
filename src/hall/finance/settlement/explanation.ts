/*
 * Turns a recorded settlement line into Chinese sentences, once as parts for a detailed view and
 * once as a single text. explainLine looks up the labels and builds the parts, and explanationText
 * joins them, so both tell the same story. Codes without a label fall back to the code itself or
 * to a general word, and missing values are named as missing.
 */
import { trimDecimalZeros } from '../../../base/Utils/decimals';
import type { SettlementCondition, SettlementLine } from '../../core/records/finance';
import {
  EXPLANATION_INPUT_LABELS,
  LEADERBOARD_ELIGIBILITY_LABELS,
  SETTLEMENT_LINE_REASON_LABELS,
  SETTLEMENT_METHOD_LABELS,
  SETTLEMENT_OPERATOR_SYMBOLS,
  settlementMetricName,
} from '../labels';
import { BINDING_UNIT_LABELS } from '../ruleModel';

/**
 * A missing or unknown unit is told as unconfirmed rather than left blank.
 */
export const unitLabel = (unit: string | undefined) =>
  (BINDING_UNIT_LABELS as Record<string, string>)[unit ?? ''] ?? '未确认单位';

export interface ConditionText {
  text: string;
  matched: boolean;
}

export const conditionResult = ({ matched }: ConditionText) => (matched ? '满足' : '不满足');

/** One line of a settlement in words. Everything is told as it was recorded: nothing is calculated here. */
export function explainLine(line: SettlementLine) {
  const { reason, conditions = [], metric_names: names, inputs = {}, leaderboard } = line;
  // Tells apart a line that had no input from one without conditions: only both together give the
  // note that no condition was checked.
  const withoutInput = reason === 'input_metric_missing';
  const conditionText = ({
    metric_key,
    actual,
    operator,
    value,
    matched,
  }: SettlementCondition): ConditionText => {
    const sign = SETTLEMENT_OPERATOR_SYMBOLS[operator] ?? '';
    // Only an absent or empty value is told as missing. The text "0" is not empty and stays a
    // value.
    const given = actual ? trimDecimalZeros(actual) : '缺失';
    return {
      text: `${settlementMetricName(metric_key, names)}：${given} ${sign} ${trimDecimalZeros(value)}`,
      matched,
    };
  };
  // Anything other than 'any', an absent mode included, is told as requiring all conditions.
  const mode = line.condition_mode === 'any' ? '需满足任一条件' : '需满足全部条件';
  const inputTexts = Object.entries(inputs).map(
    ([name, value]) => `${EXPLANATION_INPUT_LABELS[name] ?? '计算输入'} = ${trimDecimalZeros(value)}`,
  );
  // Empty texts stand for parts that don't apply. The notes are filtered here; the exclusion and
  // the staircase are left for the caller to skip.
  return {
    reason: SETTLEMENT_LINE_REASON_LABELS[reason] ?? reason,
    method: `${SETTLEMENT_METHOD_LABELS[line.settlement_method] ?? ''}：${line.settlement_value}`,
    notes: [
      withoutInput && conditions.length === 0
        ? '未执行条件判断（无参与指标）'
        : `条件匹配方式：${mode}（以本次计算记录为准）`,
      line.adjustment_kind === 'halve_once' ? '调整方式：对应主项最多减半一次。' : '',
      inputTexts.join('，') || (withoutInput ? '本周期无该项参与数据' : ''),
    ].filter(Boolean),
    board: leaderboard && {
      title: `榜单快照 · 分数指标：${settlementMetricName(leaderboard.metric_key, names)}`,
      standing: `分数：${leaderboard.score ? trimDecimalZeros(leaderboard.score) : '缺失'} ${unitLabel(leaderboard.binding?.unit)} · 名次：${leaderboard.rank || '未入榜'}`,
      eligibility: `共同资格：${LEADERBOARD_ELIGIBILITY_LABELS[leaderboard.reason] ?? leaderboard.reason}`,
      participation: (leaderboard.participation_conditions ?? []).map(conditionText),
      award: `${leaderboard.award_kind === 'ranked' ? '排名奖励' : '普惠奖励'} · 同榜排名奖：¥ ${leaderboard.ranked_award_amount}`,
      exclusion: leaderboard.excluded ? '本普惠已因同榜正额排名奖排除；排名奖励不递补。' : '',
    },
    staircase:
      line.settlement_method === 'tiered_hourly' ? '阶梯过程以本次计算记录为准；页面不重新计算金额。' : '',
    conditions: conditions.map(conditionText),
  };
}

/** The same as one text, for tables that hold a line in a row. */
export function explanationText(line: SettlementLine): string {
  const { notes, board, staircase, conditions } = explainLine(line);
  const told = (list: ConditionText[]) =>
    list.map((condition) => `${condition.text} · ${conditionResult(condition)}`);
  // Reason and method are left out of this text. Absent parts are dropped, then each loses its
  // closing "。" before "；" joins them, so that no "。；" appears in the middle.
  return [
    ...notes,
    ...(board
      ? [board.title, board.standing, board.eligibility, ...told(board.participation), board.award]
      : []),
    board?.exclusion,
    staircase,
    ...told(conditions),
  ]
    .filter(Boolean)
    .map((text) => text!.replace(/。$/, ''))
    .join('；');
}
