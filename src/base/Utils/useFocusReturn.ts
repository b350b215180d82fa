import { useEffect, useState } from 'react';

interface Opened {
  opener: Element | null;
  /** The view over which it was opened, or whose place it took. */
  over?: Opened;
}

/** The views that are open, the top one last. */
const open: Opened[] = [];

/**
 * For a view that is there only while it is open, as a dialog that simply goes away: the focus returns to where it
 * was before, unless something else has taken it.
 */
export function useFocusReturn(): void {
  const [own] = useState<Opened>(() => ({ opener: document.activeElement, over: open.at(-1) }));
  useEffect(() => {
    open.push(own);
    return () => {
      open.splice(open.indexOf(own), 1);
      let first = own;
      while (first.over && !open.includes(first.over)) first = first.over;
      const isFree = document.activeElement === document.body;
      if (isFree && first.opener instanceof HTMLElement) first.opener.focus({ preventScroll: true });
    };
  }, [own]);
}
