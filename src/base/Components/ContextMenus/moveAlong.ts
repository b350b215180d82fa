import type { KeyboardEvent } from 'react';
import { moveInMenu } from './moveInMenu';

/**
 * For `onKeyDown` of a row of buttons: arrow keys lead from one to the next, and press none. Tells whether the key was
 * one.
 */
export function moveAlong(event: KeyboardEvent<HTMLElement>): boolean {
  if (!(event.target instanceof HTMLButtonElement)) return false;
  const key = { ArrowLeft: 'ArrowUp', ArrowRight: 'ArrowDown' }[event.key] ?? event.key;
  const isMove = moveInMenu(key, event.currentTarget);
  if (isMove) event.preventDefault();
  return isMove;
}

/** The same where nothing happens before a choice is confirmed: as with radio buttons, the next one is chosen. */
export function chooseAlong(event: KeyboardEvent<HTMLElement>): void {
  if (moveAlong(event)) (document.activeElement as HTMLElement).click();
}
