/*
 * Renders the form section in which the automatic calculation of one benefit rule is started,
 * edited and removed. The outer component shows a status badge and, when unfolded, either a button
 * that creates an empty calculation or the inner form. That form works out from the rule which
 * blocks apply. Its edits build a new calculation object and hand it to onChange, so the fields
 * show a change only once the parent passes it back in. The metric catalogue comes from the parent
 * with its loading and error flags, and while it is unknown the metric choices are locked.
 */
import { Button, Checkbox } from 'antd';
import { useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { keepingFocus } from '../../../base/Utils/noteFocus';
import type { BenefitRule, RuleCalculation, StaircaseParameters } from '../../core/records/benefitRules';
import type { MetricDefinition } from '../../core/records/dataCenter';
import { normalizeCalculation, validateBenefitRule } from '../ruleChecks';
import {
  bindingForMetric,
  conditionsIn,
  emptyCalculation,
  formulaUsesHours,
  isAddonCategory,
  isHourMetric,
  scopeOf,
  settledHourBinding,
  windowKindOf,
} from '../ruleModel';
import { Conditions } from './Conditions';
import { Choice, metricEntries, NumberField, sourceText, TextField } from './calculationFields';
import { calculationState, mayExcludeWinners, rankMetrics, withStep } from './calculationState';
import { LeaderboardConfig } from './LeaderboardConfig';
import { cleanRule } from './ruleDraft';
import './calculationConfigEditor.css';

interface CalculationConfigEditorProps {
  rule: BenefitRule;
  metrics: MetricDefinition[];
  metricsLoading: boolean;
  /**
   * An empty string means that loading did not fail; any other text is shown with a retry button
   * and locks the metric choices.
   */
  metricsError: string;
  disabled: boolean;
  onReloadMetrics: () => void;
  /**
   * The settlement value lies on the rule and not in the calculation, so onChange can't carry it.
   * Without this callback the button that writes B/2 stays disabled.
   */
  onSettlementValueChange?: (value: string) => void;
  /** Without a calculation: it is removed. */
  onChange: (calculation?: RuleCalculation) => void;
}

/** How a rule is calculated. It keeps nothing of its own: each edit goes up whole. */
export function CalculationConfigEditor(props: CalculationConfigEditorProps) {
  const { rule, metrics, metricsLoading, metricsError, disabled, onChange } = props;
  const { calculation, category } = rule;
  // The initial value is read on the first mount only: a rule that already has a calculation
  // starts unfolded, one without starts folded. Later changes of the rule don't touch it.
  const [expanded, setExpanded] = useState(calculation !== undefined);
  // Only whether there is a kind matters here: it picks the note on when a change takes effect,
  // and it fixes the scope of a new calculation.
  const kind = windowKindOf(category);

  const configure = () => {
    setExpanded(true);
    // A window category wins over the other cases; of the rest, lights_out starts per event and
    // any other category per period.
    const scope = kind ? 'window' : category === 'lights_out' ? 'event' : 'period';
    // The scope is written after the spread so that it replaces whatever scope the empty
    // calculation brings. A settlement type that is still empty counts as single.
    onChange({ ...emptyCalculation(rule.settlement_type || 'single'), scope });
  };
  // A running load and a failed one count alike as unknown, so the badge doesn't call a rule
  // incomplete just because the metrics to check it against are not there.
  const [state, status] = statusOf(rule, metrics, metricsLoading || metricsError !== '');
  return (
    <section className="zr-calculation">
      <button
        type="button"
        className="zr-calculation-head"
        aria-expanded={expanded}
        onClick={() => setExpanded(!expanded)}
      >
        <strong>自动计算配置</strong>
        <span className={`zr-calculation-status is-${state}`}>{status}</span>
        <Icon name={expanded ? 'up' : 'down'} size={16} />
      </button>
      {expanded && (
        <div className="zr-calculation-body">
          <p className="zr-calculation-note">
            {kind
              ? '资格窗口规则将在下一上海日 00:00 的规则快照后生效，不改变已冻结的资格窗口结果。'
              : '保存的规则从下一个对应结算周期生效，不改变历史计算结果。'}
          </p>
          {calculation ? (
            <Form {...props} calculation={calculation} />
          ) : (
            <div className="zr-calculation-none">
              <p>此规则尚未配置自动计算，补齐后才能参与自动结算。</p>
              <Button
                color="primary"
                variant="filled"
                disabled={disabled}
                onClick={() => keepingFocus(configure)}
              >
                补齐自动计算
              </Button>
            </div>
          )}
        </div>
      )}
    </section>
  );
}

/**
 * Gives the suffix of the badge's CSS class and its text. The order matters: a rule without a
 * calculation is settled first, since the later steps read fields of the calculation.
 */
function statusOf(rule: BenefitRule, metrics: MetricDefinition[], unknown: boolean): [string, string] {
  const { calculation, settlement_method: method, settlement_value: value } = rule;
  if (!calculation) return ['none', '待配置计算'];
  const { inputStale, otherStale } = calculationState(calculation, method, value, metrics);
  // A stale input that is an hour metric doesn't count by itself, as the form lets the user
  // confirm it with a checkbox instead of choosing anew. Other stale sources count at once.
  const stale = (inputStale && !isHourMetric(calculation.input_metric_key)) || otherStale;
  // The rule is cleaned before it is validated, so the badge judges the cleaned form and not the
  // raw draft. While the catalogue is unknown this step is passed over, and "ready" then says no
  // more than that a calculation exists.
  if (!unknown && (stale || validateBenefitRule(cleanRule(rule), metrics))) return ['open', '待补齐计算配置'];
  return ['ready', '已配置'];
}

/**
 * Shared by two checkboxes. The one for X puts its own words in front; the one for hours cuts out
 * the leading 使用的 so that the sentence reads on after 确认该来源. Rewording the start of this text
 * means adapting that replace as well.
 */
const CONFIRM_HOURS = '使用的是有效整小时排档，不使用人工次数或历史会话计数。';
/**
 * Units as they appear in the label of the conversion factor: an input in count gives 元/次. A unit
 * that isn't listed, or no binding at all, falls back to 单位.
 */
const unitNames: Record<string, string> = { point: '点', count: '次', record: '条' };

/**
 * Mounted only while a calculation exists, which is why the prop is required here and optional on
 * the rule. It has no state; everything below is derived again from the props on each render.
 */
function Form(props: CalculationConfigEditorProps & { calculation: RuleCalculation }) {
  const { rule, calculation, metrics, metricsLoading, metricsError, disabled, onChange } = props;
  const { category, settlement_type: type, settlement_method: method, settlement_value: value } = rule;
  // One derived view of the calculation: which sources are stale, whether the stored condition
  // lists are valid, and which conditions to show. The fields below read these results rather than
  // judging the raw data themselves.
  const state = calculationState(calculation, method, value, metrics);
  const kind = windowKindOf(category);
  const isAddon = isAddonCategory(category);
  // Either sign of a window rule is enough to block the removal of the calculation: a
  // qualification window on the rule, or the window scope in the calculation.
  const locked = rule.qualification_window !== undefined || calculation.scope === 'window';
  // A board is needed by ranking rules, and also by a rule that leaves out the winners of one. It
  // brings up the leaderboard block and hides the reward group of a period.
  const hasBoard = type === 'ranking' || calculation.exclude_ranked_winners === true;
  const isUnknown = metricsLoading || metricsError !== '';
  // Stricter than disabled: fields that pick a metric also wait for the catalogue, because a
  // choice looks up its binding there. Plain text and number fields stay usable during a load or
  // after a failed one.
  const choosing = disabled || isUnknown;
  // Merges into the calculation of the current render. Two calls in one handler would both start
  // from that same object and the second would undo the first, so changes that belong together
  // have to go into a single call.
  const set = (changes: Partial<RuleCalculation>) => onChange({ ...calculation, ...changes });
  const { input_binding: input, staircase } = calculation;

  // Goes through normalizeCalculation instead of set, because a new scope may require other fields
  // to be brought into line. An empty type or method is passed as single or fixed_amount.
  const setScope = (scope: string) =>
    onChange(
      normalizeCalculation(
        { ...calculation, scope: scope as RuleCalculation['scope'] },
        type || 'single',
        method || 'fixed_amount',
        value,
      ),
    );
  // Switching on keeps the participation conditions that conditionsIn returns and sets the rank
  // range to 0 to 0, since such a rule takes no place on the board. Switching off has to take the
  // board's data along, or it would stay in the rule with no field left to edit it.
  const exclude = (excluded: boolean) => {
    if (excluded) {
      set({
        exclude_ranked_winners: true,
        rank_from: 0,
        rank_to: 0,
        participation_conditions: conditionsIn(calculation.participation_conditions),
      });
      return;
    }
    // Picked out only to be left behind: the new object lacks these three keys altogether, while
    // rank_metric_key stays as an empty string and the ranks as 0.
    const { leaderboard_key, participation_conditions, rank_binding, ...rest } = calculation;
    onChange({ ...rest, exclude_ranked_winners: false, rank_metric_key: '', rank_from: 0, rank_to: 0 });
  };
  // The staircase may not exist yet, so withStep gets whatever is there, undefined included, and
  // returns the parameters to store.
  const setStep = (key: keyof StaircaseParameters, text: string) =>
    set({ staircase: withStep(staircase, key, text) });

  // What is shown follows from type, method and category. A ranking rule by percentage whose X is
  // in count gets the leaderboard block and the 元/次 factor, but no tier field, which is for single
  // rules. With X in cny or hour the factor disappears as well.
  return (
    <>
      {metricsLoading && <p role="status">正在加载可用指标…</p>}
      {metricsError && (
        <p className="is-error" role="alert">
          {`指标加载失败：${metricsError}`}
          <Button size="small" onClick={props.onReloadMetrics}>
            重试
          </Button>
        </p>
      )}
      <div className="zr-calculation-grid">
        <Choice
          label="计算范围"
          value={scopeOf(calculation)}
          disabled={disabled}
          entries={
            kind
              ? [{ value: 'window', label: '资格窗口结算' }]
              : [
                  { value: 'event', label: '逐笔奖励', disabled: method === 'tiered_hourly' },
                  { value: 'period', label: '周期结算' },
                ]
          }
          onChange={setScope}
        />
        <RewardGroup
          calculation={calculation}
          hidden={isAddon || hasBoard}
          disabled={disabled}
          onChange={onChange}
        />
        {hasBoard && calculation.reward_group && (
          <p className="is-error is-wide" role="alert">
            榜单规则不能与周期奖励组同时配置。
            <Button
              size="small"
              disabled={disabled}
              onClick={() => {
                // The key is removed rather than emptied, so that the calculation is left as if no
                // group had ever been entered.
                const { reward_group: _, ...rest } = calculation;
                onChange(rest);
              }}
            >
              清除奖励组
            </Button>
          </p>
        )}
        <Choice
          label="X 的来源指标"
          value={calculation.input_metric_key}
          disabled={choosing}
          entries={metricEntries(metrics)}
          hint={input && sourceText('X 来源', input)}
          onChange={(key) => {
            // A rate belongs to the unit that it was typed for.
            const { input_cny_per_unit: _, ...rest } = calculation;
            // Key and binding change in the same step, so the binding belongs to the metric just
            // chosen and not to the one before.
            onChange({ ...rest, input_metric_key: key, input_binding: bindingForMetric(metrics, key) });
          }}
        />
        {state.showsHours && (
          <Choice
            label={formulaUsesHours(method, value) ? 'h 的有效已结算小时来源' : '有效已结算小时来源'}
            name="有效已结算小时来源"
            value={calculation.hours_metric_key}
            disabled={choosing}
            entries={metricEntries(
              metrics.filter(({ key }) => isHourMetric(key)),
              '请选择小时指标',
            )}
            onChange={(key) =>
              set({
                hours_metric_key: key,
                hours_binding: isHourMetric(key) ? settledHourBinding(key) : undefined,
              })
            }
          />
        )}
        {/* Without the catalogue nobody knows. */}
        {state.inputStale &&
          !isUnknown &&
          (isHourMetric(calculation.input_metric_key) ? (
            <Checkbox
              className="is-wide"
              aria-label="确认 X 使用有效已结算小时"
              disabled={disabled}
              checked={false}
              onChange={() => set({ input_binding: settledHourBinding(calculation.input_metric_key) })}
            >
              {`确认 X ${CONFIRM_HOURS}`}
            </Checkbox>
          ) : (
            <p className="is-error is-wide" role="alert">
              旧规则的 X 缺少权威来源与单位确认，请重新选择目录中的指标。
            </p>
          ))}
        {state.hoursStale && (
          <Checkbox
            className="is-wide"
            aria-label="确认有效已结算小时来源"
            disabled={disabled}
            checked={false}
            onChange={() => set({ hours_binding: settledHourBinding(calculation.hours_metric_key) })}
          >
            {`确认该来源${CONFIRM_HOURS.replace('使用的', '')}`}
          </Checkbox>
        )}
        {mayExcludeWinners(calculation, type, isAddon) && (
          <Checkbox
            className="is-wide"
            aria-label="排除同榜已获奖成员"
            disabled={disabled}
            checked={calculation.exclude_ranked_winners === true}
            onChange={(event) => exclude(event.target.checked)}
          >
            普惠排除同榜已获奖成员
            <small>仅在同榜本周期有正额排名奖时排除；不递补获奖名次。</small>
          </Checkbox>
        )}
        {type === 'single' && (
          <NumberField
            label="单项档位（最高达标档）"
            name="single 档位"
            min={0}
            max={1000}
            value={calculation.tier}
            disabled={disabled}
            onChange={(tier) => set({ tier })}
          />
        )}
      </div>
      {hasBoard && (
        <LeaderboardConfig
          calculation={calculation}
          ranked={type === 'ranking'}
          metrics={metrics}
          choices={rankMetrics(category, metrics)}
          valid={state.participationValid}
          conditions={state.shownParticipation}
          disabled={disabled}
          choosing={choosing}
          set={set}
        />
      )}
      <div className="zr-calculation-block">
        <strong>{calculation.condition_mode === 'any' ? '任一条件满足' : '全部条件满足'}</strong>
        <small>最多 12 个；不解析“最低要求”自由文本</small>
        <Choice
          label="条件满足方式"
          value={calculation.condition_mode ?? 'all'}
          disabled={disabled || !state.conditionsValid}
          entries={[
            { value: 'all', label: '全部条件满足' },
            { value: 'any', label: '任一条件满足', disabled: state.shownConditions.length === 0 },
          ]}
          onChange={(mode) => set({ condition_mode: mode as RuleCalculation['condition_mode'] })}
        />
        <Conditions
          name="条件"
          add="添加条件"
          conditions={state.shownConditions}
          valid={state.conditionsValid}
          metrics={metrics}
          disabled={disabled}
          choosing={choosing}
          bindingOf={(key) =>
            key === calculation.input_metric_key ? undefined : bindingForMetric(metrics, key)
          }
          onChange={(conditions) =>
            set({ conditions, ...(conditions.length === 0 && { condition_mode: 'all' as const }) })
          }
        />
      </div>
      {method === 'percentage' && input?.unit !== 'cny' && input?.unit !== 'hour' && (
        <TextField
          label={`元/${unitNames[input?.unit ?? ''] ?? '单位'} 折算系数`}
          name="元/单位折算系数"
          placeholder="例如 0.25"
          value={calculation.input_cny_per_unit ?? ''}
          disabled={disabled}
          onChange={(text) => set({ input_cny_per_unit: text })}
        />
      )}
      {method === 'tiered_hourly' && (
        <div className="zr-calculation-block">
          <strong>满档阶梯参数</strong>
          <small>起点/步长按 X 业务单位；基础值、递增和封顶按元/小时。</small>
          <div className="zr-calculation-steps">
            {staircaseFields.map(([key, label, placeholder]) => (
              <TextField
                key={key}
                label={label}
                name={`满档阶梯 ${key}`}
                placeholder={placeholder}
                value={staircase?.[key] ?? ''}
                disabled={disabled}
                onChange={(text) => setStep(key, text)}
              />
            ))}
          </div>
          <small>
            X 小于起点时不命中；填写封顶时按
            min(基础值＋步数×递增，封顶)，留空则不封顶；最终金额以服务端为准。
          </small>
        </div>
      )}
      {isAddon && method === 'formula' && (
        <div className="zr-calculation-block">
          <strong>主项调整</strong>
          <small>
            普通麦序/主持福利各自主项仅减半一次，先减半后再处理其他附加；必要输入不完整时不会出具正式人民币结算结果。
          </small>
          <small>
            附加项公式可使用 B；“主项减半一次”中 B 表示原主项金额，其他附加公式中 B 表示当前净额。
          </small>
          <Button
            size="small"
            disabled={disabled || !props.onSettlementValueChange}
            onClick={() => props.onSettlementValueChange?.('B/2')}
          >
            主项减半一次
          </Button>
        </div>
      )}
      <div className="zr-calculation-block">
        <Button size="small" disabled={disabled || locked} onClick={() => keepingFocus(() => onChange())}>
          改为待配置计算
        </Button>
        {locked && <small>资格窗口规则须保留自动计算；如需停用，请删除整条规则。</small>}
      </div>
    </>
  );
}

/**
 * Each row holds the key, the label and the placeholder, in the order on screen. The key also goes
 * into the field's name and selects the value that setStep changes. Only the cap is offered as
 * optional.
 */
const staircaseFields: [keyof StaircaseParameters, string, string][] = [
  ['start', '起点 X（X 业务单位）', '严格十进制'],
  ['step', '步长 X（X 业务单位）', '严格十进制'],
  ['base_rate', '基础值（元/小时）', '严格十进制'],
  ['increment', '每步递增（元/小时）', '严格十进制'],
  ['cap', '封顶（元/小时，可选）', '可留空'],
];

interface RewardGroupProps {
  calculation: RuleCalculation;
  /** A period's group is offered to main items without a board only. */
  hidden: boolean;
  disabled: boolean;
  onChange: (calculation: RuleCalculation) => void;
}

/**
 * Looked up by the scope of the calculation. An entry is spread whole into TextField, so its
 * property names have to match the props of that component.
 */
const rewardGroups = {
  event: {
    label: '逐笔奖励组',
    name: '逐笔奖励组',
    placeholder: '例如 new_user_reward',
    hint: '逐笔按同一奖励组取最高档位，每笔独立四舍五入；条件与 X 同指标时按单笔判断。',
  },
  window: {
    label: '资格窗口奖励组',
    name: '资格窗口奖励组',
    placeholder: '例如 overnight_reward',
    hint: '资格窗口独立结算，奖励组必填；通宵按完整整点，新人仅本厅首次进入后的 7×24 小时一次。',
  },
  period: {
    label: '周期奖励组（可选）',
    name: '周期奖励组',
    placeholder: '留空按分类合并；例如 normal_bonus',
    hint: '留空沿用分类分组；填写后仅与相同周期奖励组比较最高档位。',
  },
};

/**
 * The field for the reward group, worded for the scope. Clearing it depends on the scope too: for
 * a period the key is dropped, so clearing normal_bonus leaves no reward_group at all, while for
 * event and window an empty string is stored.
 */
function RewardGroup({ calculation, hidden, disabled, onChange }: RewardGroupProps) {
  const scope = scopeOf(calculation);
  // Hiding applies to period groups alone; event and window rules show the field even for add-ons
  // and boards.
  if (scope === 'period' && hidden) return null;
  // The default keeps the input controlled when there is no group yet, and rest is the calculation
  // without the key, ready for the case in which the text is cleared.
  const { reward_group: group = '', ...rest } = calculation;
  return (
    <TextField
      {...rewardGroups[scope]}
      value={group}
      disabled={disabled}
      onChange={(text) =>
        onChange(scope === 'period' && !text ? rest : { ...calculation, reward_group: text })
      }
    />
  );
}
