/*
 * Renders an editable list of metric conditions, one row each with metric, operator, value and a
 * delete button, and a button that adds a row. It holds no state: every edit builds a new array
 * and passes it to onChange. The caller decides through bindingOf which source is stored with a
 * chosen metric.
 */
import { Button, Input } from 'antd';
import { Icon } from '../../../base/Components/Look/Icon';
import { keepingFocus } from '../../../base/Utils/noteFocus';
import type { CalculationCondition, MetricBinding } from '../../core/records/benefitRules';
import type { MetricDefinition } from '../../core/records/dataCenter';
import { CONDITION_OPERATORS } from '../ruleModel';
import { metricEntries, Select } from './calculationFields';
import './conditions.css';

/**
 * Reaching this number only disables the add button; a longer list that comes in is still shown in
 * full and can be shortened.
 */
const MAX_CONDITIONS = 12;

interface ConditionsProps {
  name: string;
  add: string;
  conditions: CalculationCondition[];
  /**
   * When false, only adding is blocked; the rows passed in can still be edited and deleted.
   */
  valid: boolean;
  metrics: MetricDefinition[];
  disabled: boolean;
  choosing: boolean;
  /**
   * Asked when a metric is chosen, and the answer is stored with the condition. Undefined
   * overwrites the earlier binding, so none is left over from another metric.
   */
  bindingOf: (key: string) => MetricBinding | undefined;
  onChange: (conditions: CalculationCondition[]) => void;
}

/** Limits that metrics have to keep, one a row. */
export function Conditions(props: ConditionsProps) {
  const { name, add, conditions, valid, metrics, disabled, choosing, bindingOf, onChange } = props;
  // Copies the list and the one row that changes; the other rows keep their identity, and the
  // array from the props is not mutated.
  const change = (index: number, changes: Partial<CalculationCondition>) =>
    onChange(conditions.map((condition, at) => (at === index ? { ...condition, ...changes } : condition)));
  // A new row starts with no metric, the operator gte and no value, so it is incomplete until it
  // is filled in. Metric choices obey choosing, the other controls disabled.
  return (
    <>
      {conditions.map((condition, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: conditions have no names, and keep nothing of their own
        <div key={index} className="zr-calculation-condition">
          <Select
            aria-label={`${name} ${index + 1} 指标`}
            value={condition.metric_key}
            entries={metricEntries(metrics)}
            disabled={choosing}
            onChange={(key) => change(index, { metric_key: key, binding: bindingOf(key) })}
          />
          <Select
            aria-label={`${name} ${index + 1} 比较`}
            value={condition.operator}
            entries={CONDITION_OPERATORS}
            disabled={disabled}
            onChange={(operator) => change(index, { operator: operator as CalculationCondition['operator'] })}
          />
          <Input
            aria-label={`${name} ${index + 1} 值`}
            placeholder="严格十进制"
            value={condition.value}
            disabled={disabled}
            onChange={(event) => change(index, { value: event.target.value })}
          />
          <Button
            type="text"
            aria-label={`删除${name} ${index + 1}`}
            disabled={disabled}
            onClick={() => keepingFocus(() => onChange(conditions.filter((_, at) => at !== index)))}
          >
            删除
          </Button>
        </div>
      ))}
      <Button
        size="small"
        color="primary"
        variant="filled"
        icon={<Icon name="plus" size={12} />}
        disabled={disabled || !valid || conditions.length >= MAX_CONDITIONS}
        onClick={() => onChange([...conditions, { metric_key: '', operator: 'gte', value: '' }])}
      >
        {add}
      </Button>
    </>
  );
}
