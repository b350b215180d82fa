const masks = '.ant-modal-wrap, .zr-hall-data-center-dialog-mask';
const controls = 'button, a, [role="button"], [role="menuitem"], [role="option"]';
/** Whoever leaves more time means it, as in removing one entry after the other. */
const DOUBLE_CLICK_MS = 300;

/**
 * The second press of a double click doesn't count where the first one has brought something else under the
 * pointer: beside a new dialog it would close it again, on a button it would answer what nobody has read yet.
 */
export function holdSecondPresses(): void {
  let first: Element | null = null;
  let last = 0;
  let pause = 0;
  const press = (event: MouseEvent) => {
    const target = event.target as Element;
    if (event.detail > 1 && target.matches(masks)) event.stopPropagation();
    if (event.detail <= 1) first = target.closest(controls);
    pause = event.timeStamp - last;
    last = event.timeStamp;
  };
  const click = (event: MouseEvent) => {
    const control = (event.target as Element).closest(controls);
    if (event.detail <= 1 || !control || control === first || pause > DOUBLE_CLICK_MS) return;
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener('mousedown', press, true);
  window.addEventListener('click', click, true);
}
