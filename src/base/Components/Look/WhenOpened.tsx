import { type ReactNode, useLayoutEffect, useState } from 'react';

interface WhenOpenedProps {
  open: boolean;
  /** Draws the dialog, open or closed. */
  children: (open: boolean) => ReactNode;
}

/**
 * A dialog of the kit that costs nothing until it is first opened, and then stays, to close as it opened.
 * It is made closed and opened at once: only so the kit notes what had the focus before it.
 */
export function WhenOpened({ open, children }: WhenOpenedProps) {
  const [made, setMade] = useState(false);
  useLayoutEffect(() => {
    if (open) setMade(true);
  }, [open]);
  return (open || made) && children(open && made);
}
