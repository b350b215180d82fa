/*
 * Draws a search field that reports each edit through onChange and keeps no text in React state,
 * so filtering is left to the caller. What has been chosen stands inside the same label, before
 * the input.
 */
import type { KeyboardEvent } from 'react';
import { isComposing } from '../../Utils/isComposing';
import { Icon } from '../Look/Icon';
import { type Chosen, ChosenStrip } from './ChosenStrip';
import './form.css';

export interface SearchProps {
  placeholder?: string;
  disabled?: boolean;
  autoFocus?: boolean;
  /** Of a list of which several can be chosen. */
  chosen?: Chosen[];
  onChange?: (text: string) => void;
  onEnterPress?: () => void;
}

export function Search({
  placeholder,
  disabled,
  autoFocus,
  chosen = [],
  onChange,
  onEnterPress,
}: SearchProps) {
  // Enter that confirms a word in an input method belongs to the composition and must not set off
  // the search.
  const pressed = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && !isComposing(event)) onEnterPress?.();
  };
  return (
    <label className="zr-search">
      <ChosenStrip chosen={chosen} />
      <Icon name="search" size={16} />
      <input
        type="text"
        placeholder={placeholder}
        aria-label={placeholder}
        disabled={disabled}
        // biome-ignore lint/a11y/noAutofocus: only on pages that are there for the search
        autoFocus={autoFocus}
        onChange={(event) => onChange?.(event.target.value)}
        onKeyDown={pressed}
      />
    </label>
  );
}
