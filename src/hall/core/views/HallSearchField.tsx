/*
 * Draws a search icon and an input whose text is the caller's `value`. Each change goes to
 * `onChange` as a plain string, and the caller must store it, or the typed text will not stay.
 */
import { Icon } from '../../../base/Components/Look/Icon';
import './hallSearchField.css';

export interface HallSearchFieldProps {
  value: string;
  label: string;
  placeholder?: string;
  disabled?: boolean;
  onChange: (text: string) => void;
}

export function HallSearchField({ value, label, placeholder, disabled, onChange }: HallSearchFieldProps) {
  return (
    <span className="zr-hall-search-field">
      <Icon name="search" size={16} />
      <input
        type="search"
        value={value}
        aria-label={label}
        placeholder={placeholder}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value)}
      />
    </span>
  );
}
