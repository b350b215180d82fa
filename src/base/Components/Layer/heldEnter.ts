let pressed: EventTarget | null = null;

/**
 * A press of Enter may take the focus to the next question. If the key is held a moment too long, it must not answer
 * that one, too.
 */
export function followHeldEnter(): void {
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Enter') return;
      if (!event.repeat) pressed = event.target;
      else if (event.target !== pressed) {
        event.preventDefault();
        event.stopImmediatePropagation();
      }
    },
    true,
  );
}
