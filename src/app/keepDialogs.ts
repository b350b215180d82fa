const masks = '.ant-modal-wrap, .zr-hall-data-center-dialog-mask';

/** The second press of a double click that has opened a dialog lands beside it, and would close it again. */
export function keepDialogs(): void {
  const hold = (event: MouseEvent) => {
    if (event.detail > 1 && (event.target as Element).matches(masks)) event.stopPropagation();
  };
  window.addEventListener('mousedown', hold, true);
}
