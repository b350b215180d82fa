import { useEffect, useState } from 'react';
import { focusAround } from './focusAround';

interface Opened {
  /** What had the focus, and all that it stood in. */
  path: HTMLElement[];
  /** The view over which it was opened, or whose place it took. */
  over?: Opened;
}

/** The views that are open, the top one last. */
const open: Opened[] = [];

function openedNow(): Opened {
  const path: HTMLElement[] = [];
  for (let one = document.activeElement; one; one = one.parentElement) path.push(one as HTMLElement);
  return { path, over: open.at(-1) };
}

/**
 * For a view that is there only while it is open, as a dialog that simply goes away: the focus returns to where it
 * was before, unless something else has taken it.
 */
export function useFocusReturn(): void {
  const [own] = useState(openedNow);
  useEffect(() => {
    open.push(own);
    return () => {
      open.splice(open.indexOf(own), 1);
      let first = own;
      while (first.over && !open.includes(first.over)) first = first.over;
      const isFree = () => document.activeElement === document.body;
      const [opener, ...around] = first.path;
      if (!isFree() || !opener) return;
      opener.focus({ preventScroll: true });
      // It has gone, or waits for what was asked.
      if (isFree()) focusAround(opener, around);
    };
  }, [own]);
}
