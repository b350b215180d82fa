import type { KeyboardEvent } from 'react';

/**
 * Makes a piece of a text act as a button. A real one would take its words out of what the reader selects
 * and copies.
 */
export function pressable(action: () => void) {
  return {
    role: 'button',
    tabIndex: 0,
    onClick: action,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key !== 'Enter' && event.key !== ' ') return;
      event.preventDefault();
      action();
    },
  };
}
