import { Icon } from '../Look/Icon';
import './form.css';

export interface CheckboxProps {
  checked?: boolean;
  /** What is chosen with it. */
  label?: string;
  /** Without it the mark only shows the state of what surrounds it. */
  onCheck?: () => void;
}

/** A round check mark. */
export function Checkbox({ checked = false, label = '选择', onCheck }: CheckboxProps) {
  const className = `zr-checkbox${checked ? ' is-checked' : ''}`;
  const tick = checked ? <Icon name="check" size={14} /> : null;
  if (!onCheck) {
    return (
      <span className={className} aria-hidden="true">
        {tick}
      </span>
    );
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: the kit of small marks has no native look
    <button
      type="button"
      role="checkbox"
      aria-checked={checked}
      aria-label={label}
      className={className}
      onClick={() => onCheck()}
    >
      {tick}
    </button>
  );
}
