import { focusAround } from '../../Utils/focusAround';

/** Whoever takes care of the focus by themselves goes first. */
const PATIENCE_MS = 60;

const isFree = () => document.activeElement === document.body;

/**
 * What has the focus may go away or be disabled, and the keyboard would speak to nobody: not even Escape would reach
 * the dialog around it.
 */
export function followLostFocus(): void {
  window.addEventListener('focusout', (event) => {
    const lost = event.target as HTMLElement;
    if (event.relatedTarget || !isFree()) return;
    const wasDisabled = lost.matches(':disabled');
    const around = event.composedPath().slice(1) as HTMLElement[];
    setTimeout(() => {
      // A press on nothing leaves the focus nowhere, too, and may do so.
      if (isFree() && (!lost.isConnected || wasDisabled)) focusAround(lost, around, wasDisabled);
    }, PATIENCE_MS);
  });
}
