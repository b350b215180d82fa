import type { KeyboardEvent } from 'react';
import { moveInMenu } from './moveInMenu';

/** For `onKeyDown` of a row of buttons: arrow keys lead from one to the next, and press none. */
export function moveAlong(event: KeyboardEvent<HTMLElement>): void {
  if (!(event.target instanceof HTMLButtonElement)) return;
  const key = { ArrowLeft: 'ArrowUp', ArrowRight: 'ArrowDown' }[event.key] ?? event.key;
  if (moveInMenu(key, event.currentTarget)) event.preventDefault();
}
