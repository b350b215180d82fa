let pressed: EventTarget | null = null;

/**
 * A press of Enter or Space may take the focus to the next question. If the key is held a moment too long, it must not
 * answer that one, too. Nor does a dialog that fades out hear another press: it would send once more what it has sent.
 */
export function followHeldEnter(): void {
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Enter' && event.key !== ' ') return;
      const target = event.target as Element;
      if (!event.repeat) pressed = target;
      if (target === pressed && !target.closest('.ant-zoom-leave')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
