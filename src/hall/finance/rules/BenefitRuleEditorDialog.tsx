/*
 * Edits one benefit rule in a dialog and hands the finished rule to onConfirm. The dialog works on
 * its own copy of the rule; every render cleans that copy, checks its fields, its window and its
 * calculation, and disables confirming while any of these reports an error. Changes pass through
 * the functions of ruleDraft, which return the next rule for the state. Hours are also kept as
 * typed text beside the rule, so both must be reset together when the window changes. With a
 * completion draft the same dialog serves one rule after another and locks its fields between
 * them.
 */
import { Button, Input } from 'antd';
import { type ReactNode, useId, useState } from 'react';
import { useChanged, useLeave } from '../../../base/Service/unsent';
import { wholeNumberField } from '../../../base/Utils/typedNumber';
import type { BenefitRule, BenefitRuleOptions, OptionEntry } from '../../core/records/benefitRules';
import type { MetricDefinition } from '../../core/records/dataCenter';
import type { SettlementCycle, WindowKind } from '../../core/records/finance';
import { afterPress } from '../../core/views/afterPress';
import { HallDialog } from '../../core/views/HallDialog';
import { RULE_FIELD_ORDER, type RuleField, validateRuleFields } from '../fieldChecks';
import { validateBenefitRule } from '../ruleChecks';
import { DEFAULT_BENEFIT_RULE_OPTIONS, windowKindOf } from '../ruleModel';
import { CalculationConfigEditor } from './CalculationConfigEditor';
import { HallSelect } from './HallSelect';
import {
  cleanRule,
  copyOf,
  overnightError,
  withCategory,
  withFittingCalculation,
  withHour,
  withWindow,
} from './ruleDraft';
import './benefitRuleEditorDialog.css';

/** Rules that are completed one after another before any of them is saved. */
export interface CompletionDraft {
  /**
   * Its length is the number named on the button that saves the whole draft.
   */
  rules: BenefitRule[];
  /**
   * One entry left means that confirming the shown rule ends the draft.
   */
  remainingRuleNos: string[];
  /**
   * While true the fields are locked and a notice offers to go on with the next rule.
   */
  awaitingContinuation: boolean;
}

/**
 * What the page supplies. An empty metricsError means no failure, and onConfirm receives the
 * cleaned rule, not the raw copy.
 */
interface BenefitRuleEditorDialogProps {
  initialRule: BenefitRule;
  options: BenefitRuleOptions;
  metrics: MetricDefinition[];
  metricsLoading: boolean;
  metricsError: string;
  submitting: boolean;
  disabled: boolean;
  completionDraft?: CompletionDraft;
  onReloadMetrics: () => void;
  onContinueCompletion: () => void;
  onCancel: () => void;
  onConfirm: (rule: BenefitRule) => void;
}

/** One rule with all that is wrong with it. It saves nothing itself. */
export function BenefitRuleEditorDialog(props: BenefitRuleEditorDialogProps) {
  const { initialRule, options, metrics, metricsLoading, metricsError } = props;
  const { submitting, disabled, completionDraft: draft, onCancel, onConfirm } = props;
  // Read on the first render only. A later initialRule does not replace the copy, so the caller
  // must give the dialog a new key to show another rule.
  const [rule, setRule] = useState(() => copyOf(initialRule));
  // Fields that have lost the focus at least once. Their errors are shown; those of untouched
  // fields stay hidden but still keep the rule from being confirmed.
  const [left, setLeft] = useState<ReadonlySet<RuleField>>(new Set());
  // The hours as typed, which may be text that is no valid hour. An absent end means that the
  // stored hour is shown.
  const [typedHours, setTypedHours] = useState<{ start_hour?: string; end_hour?: string }>({});
  // The typed hours count as a change too, since their text can differ from what the rule holds.
  const isChanged = useChanged({ rule, typedHours });
  // A draft holds other rules that were changed before this one.
  const leave = useLeave(isChanged || !!draft, onCancel);
  const { category, calculation } = rule;
  // The category, not the stored window, decides whether a rule settles by window. It replaces the
  // choice of a cycle with the window fields.
  const kind = windowKindOf(category);
  const paused = draft?.awaitingContinuation ?? false;
  const remaining = draft?.remainingRuleNos.length ?? 0;
  // Stops the editing and confirming. Cancelling is held back only while submitting, so a paused
  // or read-only dialog can still be left.
  const locked = submitting || disabled || paused;

  const overnight = rule.qualification_window?.overnight;
  // Typed text wins even when it is empty, so a cleared field stays clear instead of showing the
  // stored hour again. A stored 0 shows as 0, and a missing hour as an empty field.
  const hours = (['start_hour', 'end_hour'] as const).map(
    (end) => typedHours[end] ?? String(overnight?.[end] ?? ''),
  );
  // The same cleaned rule is checked and handed over, so the fields that pass are the ones
  // confirmed. The window check takes the raw rule together with the typed hours.
  const clean = cleanRule(rule);
  const errors = validateRuleFields(clean, options);
  const windowError = overnightError(rule, hours);
  // Stays empty for a rule without a calculation, which therefore does not wait for the metrics.
  // With one, a catalogue that is loading or failed blocks confirming, because the calculation
  // cannot be checked against it.
  let calculationError = '';
  if (calculation && metricsLoading) calculationError = '正在加载计算指标';
  else if (calculation && metricsError) calculationError = '计算指标加载失败，请重试';
  else if (calculation) calculationError = validateBenefitRule(clean, metrics);
  // Takes the field errors in their fixed order, then the window, then the calculation. Its only
  // use is to block confirming, so any text that is not empty will do.
  const firstError =
    RULE_FIELD_ORDER.map((field) => errors[field]).find(Boolean) || windowError || calculationError;

  // The set is extended from its latest state, so two fields left in quick succession are both
  // kept. It is copied because React would ignore a set that was changed in place.
  const touch = (field: RuleField) => afterPress(() => setLeft((fields) => new Set([...fields, field])));
  const errorOf = (field: RuleField) => (left.has(field) ? errors[field] : '');
  // Every plain field change lets withFittingCalculation look at the calculation again, since the
  // type, method and value of a rule bear on it. Setting the rule directly would skip that.
  const change = (changes: Partial<BenefitRule>) => setRule(withFittingCalculation({ ...rule, ...changes }));

  // Submitting comes before the draft texts. With 5 rules in a draft and 1 remaining the button
  // offers to save all 5; with 3 remaining it goes on to the next. A paused draft keeps the plain
  // text on its locked button.
  let confirmText = '确认';
  if (submitting) confirmText = '保存中...';
  else if (draft && !paused)
    confirmText = remaining === 1 ? `保存全部 ${draft.rules.length} 条` : '确认并检查下一条';

  const text = (field: RuleField, label: string, placeholder: string, hint?: string) => (
    <TextField
      label={label}
      placeholder={placeholder}
      value={rule[field] ?? ''}
      hint={hint}
      error={errorOf(field)}
      disabled={locked}
      onBlur={() => touch(field)}
      onChange={(value) => change({ [field]: value })}
    />
  );
  // Unlike text, this takes its own onChange: the category needs more than a changed field, and
  // the other choices must narrow the string to their type.
  const choice = (
    field: RuleField,
    label: string,
    placeholder: string,
    entries: readonly OptionEntry[],
    onChange: (value: string) => void,
  ) => (
    <ChoiceField
      label={label}
      placeholder={placeholder}
      value={rule[field] ?? ''}
      entries={entries}
      error={errorOf(field)}
      disabled={locked}
      onBlur={() => touch(field)}
      onChange={onChange}
    />
  );

  // The handlers repeat the conditions of the buttons, so a cancel or confirm that reaches them by
  // another way is held back as well. Cancelling goes through leave, which takes unsent changes
  // and an open draft into account.
  return (
    <HallDialog
      title={initialRule.item_name ? '编辑福利规则' : '新增福利规则'}
      size="benefit-rule"
      hideClose
      confirmText={confirmText}
      confirmDisabled={locked || firstError !== ''}
      onCancel={() => !submitting && leave()}
      onConfirm={() => !locked && !firstError && onConfirm(clean)}
    >
      <div className="zr-rule-editor">
        {paused && (
          <div className="zr-rule-editor-paused" role="status">
            <strong>当前修改已保存在本地草稿，尚未提交服务器。</strong>
            <span>{`仍有 ${remaining} 条自动计算规则需要补齐权威来源与单位。`}</span>
            <Button size="small" disabled={submitting || disabled} onClick={props.onContinueCompletion}>
              继续补齐下一条
            </Button>
          </div>
        )}
        {choice('category', '项目总名称', '请选择分类', options.categories, (value) => {
          // Hours typed for the former category would otherwise cover those of the rule that
          // withCategory returns.
          setTypedHours({});
          setRule(withCategory(rule, value));
        })}
        {choice('settlement_type', '结算类型', '请选择结算类型', options.settlement_types, (value) =>
          change({ settlement_type: value as BenefitRule['settlement_type'] }),
        )}
        {text('item_name', '项目名称', '如：麦序3、收光100')}
        {text('minimum_requirement', '最低要求', '如：>5、无')}
        <div className="is-wide">
          {choice('settlement_method', '结算方式', '请选择结算方式', options.settlement_methods, (value) =>
            change({ settlement_method: value as BenefitRule['settlement_method'] }),
          )}
        </div>
        {kind ? (
          <div className="zr-rule-field">
            <span>结算周期</span>
            <p>资格窗口独立结算，不使用日、周或月周期。</p>
          </div>
        ) : (
          choice('settlement_cycle', '结算周期', '请选择结算时间', options.settlement_cycles, (value) =>
            change({ settlement_cycle: value as SettlementCycle }),
          )
        )}
        {kind && (
          <WindowFields
            kind={kind}
            shown={rule.qualification_window?.kind ?? ''}
            entries={options.qualification_windows ?? DEFAULT_BENEFIT_RULE_OPTIONS.qualification_windows!}
            hours={hours}
            error={windowError}
            disabled={locked}
            onChoose={(window) => {
              // Choosing a window drops the typed text for the same reason: the fields must show
              // the hours of the new window.
              setTypedHours({});
              setRule(withWindow(rule, window));
            }}
            onHour={(end, value) => {
              // The text is kept as typed while withHour updates the rule, so the field does not
              // jump to another form of the number during typing. The other end keeps its own
              // text.
              setTypedHours({ ...typedHours, [end]: value });
              setRule(withHour(rule, end, value));
            }}
          />
        )}
        {text('settlement_value', '结算值', '金额/百分比/公式表达式', valueHint(rule))}
        {text('related_project_name', '关联项目名称', '如：魅力值（X）、时长（h）')}
        {text('related_requirement', '关联要求', '如：100r≤X<200r')}
        <div className="is-wide">
          <CalculationConfigEditor
            rule={rule}
            metrics={metrics}
            metricsLoading={metricsLoading}
            metricsError={metricsError}
            disabled={locked}
            onReloadMetrics={props.onReloadMetrics}
            onSettlementValueChange={(value) => change({ settlement_value: value })}
            onChange={(next) => setRule(withFittingCalculation({ ...rule, calculation: next }, next))}
          />
        </div>
        {calculationError && (
          <p className="zr-rule-editor-error is-wide" role="alert">
            {calculationError}
          </p>
        )}
      </div>
    </HallDialog>
  );
}

/**
 * The hint follows the method, and for formulas and amounts also whether a calculation exists:
 * with one it asks for a full expression or a plain amount, without one it also mentions forms
 * such as 10r or *4.
 */
function valueHint({ settlement_method: method, calculation }: BenefitRule): string {
  if (!method) return '固定方式填金额、百分比填比例、公式填表达式';
  if (method === 'tiered_hourly') return '满档阶梯不填写结算值';
  if (method === 'percentage') return '输入大于 0、不超过 100 的百分比，例如 10%';
  if (method === 'formula')
    return calculation ? '使用完整表达式，如 X*8；附加项可用 B/2' : '支持变量 X、h 及四则运算';
  return calculation ? '填写人民币金额，例如 10 或 10.50' : '支持金额或倍率，例如 10、10r、*4';
}

/**
 * The children are a function, because the control needs the ids that Labelled makes for its label
 * and message.
 */
interface LabelledProps {
  label: string;
  hint?: string;
  error?: string;
  children: (names: { id: string; messageId?: string }) => ReactNode;
}

/**
 * Ties a label, one control and one message together. An error takes the place of the hint under
 * the same id, so the control's description follows without a change of its own.
 */
function Labelled({ label, hint, error, children }: LabelledProps) {
  const id = useId();
  // Undefined without a message, so that aria-describedby does not point to an element that is not
  // there.
  const messageId = error || hint ? `${id}-message` : undefined;
  return (
    <div className="zr-rule-field">
      <label htmlFor={id}>{label}</label>
      {children({ id, messageId })}
      {error ? (
        <small id={messageId} className="is-error" role="alert">
          {error}
        </small>
      ) : (
        hint && <small id={messageId}>{hint}</small>
      )}
    </div>
  );
}

interface RuleFieldProps extends Omit<LabelledProps, 'children'> {
  value: string;
  placeholder: string;
  disabled: boolean;
  onBlur: () => void;
  onChange: (value: string) => void;
}

/**
 * The rest of the props is what Labelled needs: label, hint and error. The error is also read
 * here, to mark the input itself.
 */
const TextField = ({ value, placeholder, disabled, onBlur, onChange, ...labelled }: RuleFieldProps) => (
  <Labelled {...labelled}>
    {({ id, messageId }) => (
      <Input
        id={id}
        value={value}
        placeholder={placeholder}
        disabled={disabled}
        status={labelled.error ? 'error' : undefined}
        aria-invalid={!!labelled.error}
        aria-describedby={messageId}
        onBlur={onBlur}
        onChange={(event) => onChange(event.target.value)}
      />
    )}
  </Labelled>
);

/**
 * The same frame as TextField around a HallSelect, which gets the message id as errorId and the
 * label as its accessible name.
 */
const ChoiceField = ({
  entries,
  onBlur,
  onChange,
  value,
  placeholder,
  disabled,
  ...labelled
}: RuleFieldProps & { entries: readonly OptionEntry[] }) => (
  <Labelled {...labelled}>
    {({ id, messageId }) => (
      <HallSelect
        buttonId={id}
        ariaLabel={labelled.label}
        variant="form"
        value={value}
        placeholder={placeholder}
        options={entries}
        disabled={disabled}
        invalid={!!labelled.error}
        errorId={messageId}
        onBlur={onBlur}
        onChange={onChange}
      />
    )}
  </Labelled>
);

/**
 * The kind is what the category demands and shown is what the rule holds, or an empty string
 * before a window is chosen. The hours are the start and then the end.
 */
interface WindowFieldsProps {
  kind: WindowKind;
  shown: string;
  entries: readonly OptionEntry<WindowKind>[];
  hours: string[];
  error: string;
  disabled: boolean;
  onChoose: (kind: WindowKind) => void;
  onHour: (end: 'start_hour' | 'end_hour', value: string) => void;
}

/**
 * The select offers just the window that fits the category, so a window of another kind cannot be
 * picked here. The two hour fields share one error, since it may concern the pair, and both are
 * marked by it.
 */
function WindowFields({ kind, shown, entries, hours, error, disabled, onChoose, onHour }: WindowFieldsProps) {
  return (
    <div className="zr-rule-window is-wide">
      <strong>资格窗口配置</strong>
      <Labelled label="资格窗口">
        {({ id }) => (
          <HallSelect
            buttonId={id}
            ariaLabel="资格窗口"
            variant="form"
            placeholder="请选择资格窗口"
            value={shown}
            options={entries.filter((entry) => entry.value === kind)}
            disabled={disabled}
            onChange={(value) => onChoose(value as WindowKind)}
          />
        )}
      </Labelled>
      {shown === 'overnight' ? (
        (['start_hour', 'end_hour'] as const).map((end, index) => (
          <Labelled key={end} label={index === 0 ? '开始整点' : '结束整点'}>
            {({ id }) => (
              <Input
                id={id}
                {...wholeNumberField(0, 23, (text) => onHour(end, text))}
                aria-label={index === 0 ? '通宵开始整点' : '通宵结束整点'}
                value={hours[index]}
                disabled={disabled}
                status={error ? 'error' : undefined}
              />
            )}
          </Labelled>
        ))
      ) : (
        <p>新人窗口为成员在本厅首次进入后的 7×24 小时，仅结算一次。</p>
      )}
      {error && (
        <p className="zr-rule-editor-error" role="alert">
          {error}
        </p>
      )}
    </div>
  );
}
