import { useEffect, useState } from 'react';

/**
 * For a view that is there only while it is open, as a dialog that simply goes away: the focus returns to where it
 * was before, unless something else has taken it.
 */
export function useFocusReturn(): void {
  const [opener] = useState(() => document.activeElement);
  useEffect(
    () => () => {
      const isFree = document.activeElement === document.body;
      if (isFree && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    },
    [opener],
  );
}
