/*
 * Supplies the fields with which a calculation is edited, and the texts that go with its metrics.
 * The labelled fields are built on Field, which makes an id and hands it to a render function
 * together with an accessible name. Text fields and choices show just what their parent holds. The
 * number field also keeps the text being typed, and hands up numbers through onChange.
 */
import { Input } from 'antd';
import { type ReactNode, useId, useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { wholeNumber, wholeNumberField } from '../../../base/Utils/typedNumber';
import type { MetricBinding } from '../../core/records/benefitRules';
import type { MetricDefinition } from '../../core/records/dataCenter';
import { BINDING_UNIT_LABELS } from '../ruleModel';
import './calculationFields.css';

interface FieldProps {
  label: string;
  /**
   * The accessible name, for when the visible label is too short by itself. Left out, it is the
   * label.
   */
  name?: string;
  hint?: ReactNode;
  children: (props: { id: string; 'aria-label': string }) => ReactNode;
}

/**
 * The control is drawn by a function because the id is made here and must reach it, or the label
 * would point at nothing.
 */
function Field({ label, name = label, hint, children }: FieldProps) {
  const id = useId();
  return (
    <div className="zr-calculation-field">
      <label htmlFor={id}>{label}</label>
      {children({ id, 'aria-label': name })}
      {hint && <small>{hint}</small>}
    </div>
  );
}

interface TextFieldProps extends Omit<FieldProps, 'children'> {
  value: string;
  placeholder?: string;
  disabled: boolean;
  onChange: (text: string) => void;
}

export const TextField = ({ value, placeholder, disabled, onChange, ...field }: TextFieldProps) => (
  <Field {...field}>
    {(names) => (
      <Input
        {...names}
        value={value}
        placeholder={placeholder}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value)}
      />
    )}
  </Field>
);

interface NumberFieldProps extends Omit<FieldProps, 'children'> {
  value: number;
  min: number;
  max?: number;
  disabled: boolean;
  /** Hands its number up on leaving only: on the way to 12 there is a 1, and another field would follow that. */
  late?: boolean;
  onChange: (value: number) => void;
}

/** What is typed stays as it is until the field is left. One that is left empty has its earlier number again. */
export function NumberField(props: NumberFieldProps) {
  const { value, min, max = Number.MAX_SAFE_INTEGER, disabled, late = false, onChange, ...field } = props;
  // Undefined while nobody is typing; the field then shows value.
  const [edit, setEdit] = useState<{ text: string; before: number }>();
  const hand = ({ text, before }: { text: string; before: number }) => {
    // An emptied field counts as the number from before the edit: begun at 5, taken to 12 and then
    // cleared, it hands up 5 again.
    const number = text ? wholeNumber(text) : before;
    if (number !== value) onChange(number);
  };
  return (
    <Field {...field}>
      {(names) => (
        <Input
          {...names}
          {...wholeNumberField(min, max, (text) => {
            // The earlier number is fixed by the first change of an edit. Reading value each time
            // would pick up numbers that this same edit has already handed up.
            const next = { text, before: edit?.before ?? value };
            setEdit(next);
            if (!late) hand(next);
          })}
          value={edit?.text ?? value}
          disabled={disabled}
          onBlur={() => {
            // Clearing the state makes the field show value again. The edit read below is still
            // the one of this render, so a late number isn't lost.
            setEdit(undefined);
            if (late && edit) hand(edit);
          }}
        />
      )}
    </Field>
  );
}

interface SelectProps {
  value: string;
  entries: readonly { value: string; label: string; disabled?: boolean }[];
  disabled: boolean;
  onChange: (value: string) => void;
}

/**
 * Used without Field, it needs its aria-label from the caller.
 */
export const Select = ({
  entries,
  onChange,
  ...select
}: SelectProps & { id?: string; 'aria-label': string }) => (
  <span className="zr-calculation-select">
    <select {...select} onChange={(event) => onChange(event.target.value)}>
      {entries.map((entry) => (
        <option key={entry.value} value={entry.value} disabled={entry.disabled}>
          {entry.label}
        </option>
      ))}
    </select>
    <Icon name="down" size={14} />
  </span>
);

export const Choice = ({
  value,
  entries,
  disabled,
  onChange,
  ...field
}: SelectProps & Omit<FieldProps, 'children'>) => (
  <Field {...field}>
    {(names) => <Select {...names} value={value} entries={entries} disabled={disabled} onChange={onChange} />}
  </Field>
);

/**
 * The entry with the empty value comes first, so a key that is still '' shows the text of none.
 */
export const metricEntries = (metrics: readonly MetricDefinition[], none = '请选择指标') => [
  { value: '', label: none },
  ...metrics.map(({ key, name }) => ({ value: key, label: name })),
];

/**
 * Any source but settled_hour_slots is worded as report statistics, and a unit without a label as
 * unconfirmed.
 */
export const sourceText = (name: string, { source, unit }: MetricBinding) => (
  <span className="zr-calculation-source">
    <Icon name="check" size={12} />
    {`${name}：${source === 'settled_hour_slots' ? '有效整小时排档' : '报备统计'} · 单位：${BINDING_UNIT_LABELS[unit] ?? '未确认'}`}
  </span>
);
