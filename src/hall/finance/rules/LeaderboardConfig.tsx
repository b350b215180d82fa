/*
 * Renders the leaderboard part of a calculation: the board's key, the metric for its scores, the
 * rank range and the conditions for taking part. It serves both rules that reward ranks and rules
 * that only leave out a board's winners, which get no rank fields. Edits go up as partial changes
 * through set, and the parent merges them into the calculation.
 */
import type { CalculationCondition, RuleCalculation } from '../../core/records/benefitRules';
import type { MetricDefinition } from '../../core/records/dataCenter';
import { bindingForMetric } from '../ruleModel';
import { Conditions } from './Conditions';
import { Choice, metricEntries, NumberField, sourceText, TextField } from './calculationFields';

interface LeaderboardConfigProps {
  calculation: RuleCalculation;
  /**
   * True for a ranking rule; false for one that shares the board merely to exclude its winners,
   * whose ranks stay at 0.
   */
  ranked: boolean;
  metrics: MetricDefinition[];
  /**
   * The metrics offered for the score. The binding of the one chosen is still looked up in the
   * full list of metrics.
   */
  choices: MetricDefinition[];
  /**
   * False shows the warning about the participation conditions and blocks adding new ones.
   */
  valid: boolean;
  conditions: CalculationCondition[];
  disabled: boolean;
  choosing: boolean;
  /**
   * Fields that depend on each other, such as the score metric and its binding, have to be passed
   * in one call.
   */
  set: (changes: Partial<RuleCalculation>) => void;
}

/** Whose scores a reward by rank goes by, and who takes part. */
export function LeaderboardConfig({
  calculation,
  ranked,
  metrics,
  choices,
  valid,
  conditions,
  disabled,
  choosing,
  set,
}: LeaderboardConfigProps) {
  // May be missing, as before a metric is chosen; the hint with the source is then left out.
  const { rank_binding: binding } = calculation;
  return (
    <div className="zr-calculation-block">
      <strong>{ranked ? '榜单奖励配置' : '普惠同榜配置'}</strong>
      <small>同厅同周期同榜使用相同分数来源和共同参与条件；不同榜独立结算。</small>
      <div className="zr-calculation-grid">
        <TextField
          label="榜单标识"
          placeholder="例如 weekly_mic_rank"
          value={calculation.leaderboard_key ?? ''}
          disabled={disabled}
          onChange={(text) => set({ leaderboard_key: text })}
        />
        <Choice
          label="榜单分数指标"
          value={calculation.rank_metric_key}
          disabled={choosing}
          entries={metricEntries(choices)}
          hint={binding && sourceText('榜单分数来源', binding)}
          onChange={(key) => set({ rank_metric_key: key, rank_binding: bindingForMetric(metrics, key) })}
        />
        {ranked ? (
          <>
            <NumberField
              late
              min={1}
              label="名次从"
              value={calculation.rank_from}
              disabled={disabled}
              onChange={(rank) => set({ rank_from: rank })}
            />
            <NumberField
              late
              min={1}
              label="名次至"
              value={calculation.rank_to}
              disabled={disabled}
              onChange={(rank) => set({ rank_to: rank })}
            />
          </>
        ) : (
          <small className="is-wide">普惠规则不占用名次；名次区间固定为 0。</small>
        )}
      </div>
      <strong>共同参与条件（全部满足）</strong>
      <small>最多 12 个，每项均绑定权威来源；只影响入榜资格，不作为奖项条件。</small>
      {!valid && (
        <p className="is-error" role="alert">
          共同参与条件数据无效，请重新选择后保存。
        </p>
      )}
      <Conditions
        name="共同参与条件"
        add="添加共同参与条件"
        conditions={conditions}
        valid={valid}
        metrics={metrics}
        disabled={disabled}
        choosing={choosing}
        bindingOf={(key) => bindingForMetric(metrics, key)}
        onChange={(next) => set({ participation_conditions: next })}
      />
    </div>
  );
}
