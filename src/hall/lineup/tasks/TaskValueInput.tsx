/*
 * A controlled field that passes text up only while it could still become a number of at most
 * eight digits and two decimals; the caller holds the value.
 */
import { typedNumber } from '../../../base/Utils/typedNumber';

interface TaskValueInputProps {
  label: string;
  value: string;
  invalid?: boolean;
  disabled: boolean;
  placeholder?: string;
  onChange: (text: string) => void;
  onEnter: () => void;
}

/** Takes only what can still become a task value. */
export function TaskValueInput(props: TaskValueInputProps) {
  const { label, value, invalid, disabled, placeholder = '请输入任务值', onChange, onEnter } = props;
  return (
    <input
      className="zr-hall-task-input"
      inputMode="decimal"
      maxLength={11}
      value={value}
      placeholder={placeholder}
      aria-label={label}
      aria-invalid={invalid || undefined}
      disabled={disabled}
      onChange={({ target }) => {
        const text = typedNumber(target.value);
        // "12." passes so that typing can go on, while "1.234" doesn't: the value then stays as it
        // was and React shows the old text.
        if (/^\d{0,8}(\.\d{0,2})?$/.test(text)) onChange(text);
      }}
      onKeyDown={({ key }) => {
        if (key === 'Enter') onEnter();
      }}
    />
  );
}
