import { isVisible } from './isVisible';

const candidates = 'button, a[href], input, select, textarea, summary, [tabindex]';

/** What the Tab key reaches inside this element, in its order. */
export function focusable(layer: HTMLElement): HTMLElement[] {
  return [...layer.querySelectorAll<HTMLElement>(candidates)].filter(
    (one) =>
      one.tabIndex >= 0 &&
      !one.matches(':disabled') &&
      !one.closest('[aria-hidden="true"]') &&
      isVisible(one, { visibilityProperty: true }),
  );
}

/** Lets the Tab key go round inside a layer that stands over the page. */
export function holdTab(
  event: Pick<KeyboardEvent, 'key' | 'shiftKey' | 'preventDefault'>,
  layer: HTMLElement,
): void {
  if (event.key !== 'Tab') return;
  const places = focusable(layer);
  const [first, last] = [places[0] ?? layer, places.at(-1) ?? layer];
  const focused = document.activeElement;
  // What had the focus may have gone, and the next key would begin with the page below.
  const isLost = focused === document.body;
  const leaves = isLost || (event.shiftKey ? focused === first || focused === layer : focused === last);
  if (!leaves) return;
  event.preventDefault();
  (event.shiftKey ? last : first).focus();
}
