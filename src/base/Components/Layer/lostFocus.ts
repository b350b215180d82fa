import { focusAround } from '../../Utils/focusAround';
import { isComposing } from '../../Utils/isComposing';
import { isVisible } from './isVisible';

/** Whoever takes care of the focus by themselves goes first. */
const PATIENCE_MS = 60;

const isFree = () => document.activeElement === document.body;
const isDialogOpen = () =>
  [...document.querySelectorAll('[aria-modal="true"]')].some((one) => isVisible(one));

/**
 * What has the focus may go away or be disabled, and the keyboard would speak to nobody: not even Escape would reach
 * the dialog around it.
 */
export function followLostFocus(): void {
  let left: HTMLElement | null = null;
  window.addEventListener('focusout', (event) => {
    const lost = event.target as HTMLElement;
    if (event.relatedTarget || !isFree()) return;
    const wasDisabled = lost.matches(':disabled');
    const around = event.composedPath().slice(1) as HTMLElement[];
    left = lost.parentElement;
    setTimeout(() => {
      // A press on nothing leaves the focus nowhere, too, and may do so.
      if (isFree() && (!lost.isConnected || wasDisabled)) focusAround(lost, around, wasDisabled);
    }, PATIENCE_MS);
  });

  // Fields give their focus up when Enter has stored them. Tab goes on from there by itself, Escape doesn't.
  window.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.target !== document.body || event.defaultPrevented) return;
    if (isComposing(event) || isDialogOpen()) return;
    // What was lost may have stood in the page itself, which has heard the key already.
    if (left !== document.body)
      left?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  });
}
