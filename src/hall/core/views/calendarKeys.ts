import type { KeyboardEvent } from 'react';

/** The one day of a shown month at which the Tab key stops: the chosen one, if it is there. */
export const dayToStopAt = (chosen: string, month: string) =>
  chosen.startsWith(month) ? chosen : `${month}-01`;

/** From there the arrow keys lead to the others. Its buttons are the days, seven to a row. */
export function moveInDays(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }[event.key];
  if (!step) return;
  event.preventDefault();
  const days = [...event.currentTarget.querySelectorAll('button')];
  days[days.indexOf(document.activeElement as HTMLButtonElement) + step]?.focus();
}
