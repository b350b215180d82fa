/** Gives the page to one element of the body until the returned function is called: nothing else hears or scrolls. */
export function holdPage(root: HTMLElement, onEscape: () => void): () => void {
  const before = document.activeElement;
  const { body } = document;
  const { overflow } = body.style;
  body.style.overflow = 'hidden';
  // Taken once: whatever joins the body later isn't in this list and counts as above. The root
  // must already be a direct child of the body, or the child around it would become inert too.
  const held = [...body.children];
  const others = held.filter((element) => element !== root);
  // The old values are read before they are overwritten; null means that the attribute wasn't
  // there and has to be removed again.
  const attributes = ['inert', 'aria-hidden'].flatMap((name) =>
    others.map((element) => ({ element, name, value: element.getAttribute(name) })),
  );
  for (const { element, name } of attributes) element.setAttribute(name, name === 'inert' ? '' : 'true');

  /** A call may come above all this, and holds the focus and the keys itself. */
  const isAbove = (target: EventTarget | null) =>
    target !== body && !held.some((element) => element.contains(target as Node));
  const buttons = () => [...root.querySelectorAll<HTMLButtonElement>('button:enabled')];
  // The last enabled button is taken as the main one.
  const focusMain = () => buttons().at(-1)?.focus();
  const pressed = (event: KeyboardEvent) => {
    if (isAbove(event.target)) return;
    // The default stays: Enter presses the button that has the focus.
    event.stopPropagation();
    if (event.key === 'Escape') onEscape();
    if (event.key !== 'Tab') return;
    event.preventDefault();
    const all = buttons();
    // Wraps at both ends: with two buttons, Shift+Tab on the first gives -1, then (-1 + 2) % 2 =
    // 1. Without buttons the index is NaN and nothing is focused.
    const at = all.indexOf(document.activeElement as HTMLButtonElement) + (event.shiftKey ? -1 : 1);
    all[(at + all.length) % all.length]?.focus();
  };
  const focused = ({ target }: FocusEvent) => {
    if (!root.contains(target as Node) && !isAbove(target)) focusMain();
  };
  const stay = (event: Event) => event.preventDefault();
  const capture = { capture: true };
  // Browsers may treat wheel and touchmove listeners on the window as passive, and then
  // preventDefault does nothing.
  const active = { capture: true, passive: false };
  window.addEventListener('keydown', pressed, capture);
  document.addEventListener('focusin', focused, capture);
  window.addEventListener('wheel', stay, active);
  window.addEventListener('touchmove', stay, active);
  return () => {
    window.removeEventListener('keydown', pressed, capture);
    document.removeEventListener('focusin', focused, capture);
    window.removeEventListener('wheel', stay, active);
    window.removeEventListener('touchmove', stay, active);
    body.style.overflow = overflow;
    for (const { element, name, value } of attributes) {
      if (value === null) element.removeAttribute(name);
      else element.setAttribute(name, value);
    }
    // Comes last, because an element that is still inert can't take the focus.
    if (before instanceof HTMLElement && before.isConnected) before.focus();
  };
}
