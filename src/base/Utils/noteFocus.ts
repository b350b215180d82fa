const RECEIVES = 'a[href], :is(button, input, select, textarea):not(:disabled), [tabindex]';

/**
 * Notes what has the focus and where it stands. If the focus gets lost, the returned function gives it back, or to what
 * has come to stand in that place: else the next press of Tab would begin with the top of the page.
 */
export function noteFocus(): () => void {
  const element = document.activeElement;
  const places: { parent: Element; index: number }[] = [];
  for (let child = element; child?.parentElement; child = child.parentElement) {
    places.push({ parent: child.parentElement, index: [...child.parentElement.children].indexOf(child) });
  }
  return () => {
    if (document.activeElement !== document.body) return;
    if (element?.isConnected) {
      (element as HTMLElement).focus({ preventScroll: true });
      return;
    }
    for (const { parent, index } of places) {
      if (!parent.isConnected) continue;
      const children = [...parent.children];
      const near = [...children.slice(index), ...children.slice(0, index).reverse()];
      const next = near.map(receiver).find(Boolean);
      if (next) return next.focus({ preventScroll: true });
    }
  };
}

/** Does what takes the element with the focus away, such as a row: the next one gets it. */
export async function keepingFocus(work: () => unknown): Promise<void> {
  const refocus = noteFocus();
  await work();
  // Once it is drawn, and before whatever stands around it would take the focus.
  setTimeout(refocus);
}

/**
 * Loads more of a list from the button below it. Whoever pressed it goes on with the first entry that came, and not
 * below them all.
 */
export async function goingOn(
  button: HTMLElement,
  entries: () => Iterable<Element>,
  load: () => Promise<unknown>,
): Promise<void> {
  const before = new Set(entries());
  await load();
  setTimeout(() => {
    const { activeElement } = document;
    if (activeElement !== button && activeElement !== document.body) return;
    const first = [...entries()].find((entry) => !before.has(entry));
    if (first) receiver(first)?.focus({ preventScroll: true });
  });
}

function receiver(element: Element): HTMLElement | null {
  return element.matches(RECEIVES) ? (element as HTMLElement) : element.querySelector<HTMLElement>(RECEIVES);
}
