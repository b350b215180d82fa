import type { KeyboardEvent } from 'react';

/**
 * For `onKeyDown` around buttons or boxes of which there may be thousands: arrow keys lead from one to the next, and
 * the Tab key past them all.
 */
export function moveInEntries(event: KeyboardEvent<HTMLElement>): void {
  const all = event.currentTarget.querySelectorAll<HTMLElement>('button, [type="checkbox"]');
  const entries = [...all].filter((one) => !one.matches(':disabled'));
  const at = entries.indexOf(event.target as HTMLElement);
  if (at < 0) return;
  const last = entries.length - 1;
  if (event.key === 'Tab') {
    // The browser goes on from there.
    entries[event.shiftKey ? 0 : last].focus({ preventScroll: true });
    return;
  }
  const [before, after] = [Math.max(0, at - 1), Math.min(at + 1, last)];
  const keys = {
    ArrowUp: before,
    ArrowLeft: before,
    ArrowDown: after,
    ArrowRight: after,
    Home: 0,
    End: last,
  };
  const next = keys[event.key as keyof typeof keys];
  if (next === undefined) return;
  event.preventDefault();
  entries[next].focus();
}
