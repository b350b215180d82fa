const focus = (element?: HTMLElement) => element?.focus({ preventScroll: true });
let stop = () => {};

/**
 * For a focus that would be lost with its element, which has gone or is disabled: what stood around the element takes
 * it, and gives it back as soon as the element can be used again, unless the user has gone on elsewhere.
 */
export function focusAround(
  lost: HTMLElement,
  around: HTMLElement[],
  wasDisabled = lost.matches(':disabled'),
): void {
  const holder = around.find((one) => one.isConnected && one.matches?.('[tabindex]:not([inert], [inert] *)'));
  focus(holder);
  if (!wasDisabled) return;
  stop();
  const giveBack = () => {
    if (lost.matches(':disabled')) return;
    stop();
    if ([document.body, holder].includes(document.activeElement as HTMLElement)) focus(lost);
  };
  const moved = ({ target }: FocusEvent) => {
    // A question about what was pressed is on its way back.
    if (target !== holder && !(target as Element).closest('[aria-modal="true"]')) stop();
  };
  const changes = new MutationObserver(giveBack);
  stop = () => {
    changes.disconnect();
    document.removeEventListener('focusin', moved);
  };
  changes.observe(lost, { attributeFilter: ['disabled'] });
  document.addEventListener('focusin', moved);
  giveBack();
}
