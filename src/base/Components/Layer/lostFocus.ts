/** Whoever takes care of the focus by themselves goes first. */
const PATIENCE_MS = 60;

const isFree = () => document.activeElement === document.body;
const focus = (element?: HTMLElement) => element?.focus({ preventScroll: true });

/**
 * What has the focus may go away or be disabled, and the keyboard would speak to nobody: not even Escape would reach
 * the dialog around it. So whatever stands around it takes the focus, and gives it back to what can be used again.
 */
export function followLostFocus(): void {
  let stop = () => {};
  window.addEventListener('focusout', (event) => {
    const lost = event.target as HTMLElement;
    if (event.relatedTarget || !isFree()) return;
    const wasDisabled = lost.matches(':disabled');
    const around = event.composedPath().slice(1) as HTMLElement[];
    setTimeout(() => {
      // A press on nothing leaves the focus nowhere, too, and may do so.
      if (!isFree() || (lost.isConnected && !wasDisabled)) return;
      const holder = around.find(
        (one) => one.isConnected && one.matches?.('[tabindex]:not([inert], [inert] *)'),
      );
      focus(holder);
      if (!wasDisabled) return;
      stop();
      const giveBack = () => {
        if (lost.matches(':disabled')) return;
        stop();
        if (isFree() || document.activeElement === holder) focus(lost);
      };
      const changes = new MutationObserver(giveBack);
      stop = () => changes.disconnect();
      changes.observe(lost, { attributeFilter: ['disabled'] });
      giveBack();
    }, PATIENCE_MS);
  });
}
