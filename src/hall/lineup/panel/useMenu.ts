/*
 * Keeps whether a menu is open and closes it from outside. The caller attaches both refs, and the
 * document listeners exist just while the menu is open.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';

interface Menu<Anchor> {
  open: boolean;
  anchorRef: RefObject<Anchor | null>;
  menuRef: RefObject<HTMLDivElement | null>;
  toggle(): void;
  close(): void;
}

/** A menu that a press elsewhere or Escape closes; Escape brings the focus back to its trigger. */
export function useMenu<Anchor extends HTMLElement>(): Menu<Anchor> {
  const [open, setOpen] = useState(false);
  const anchorRef = useRef<Anchor>(null);
  const menuRef = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!open) return;
    const pressed = ({ target }: MouseEvent) => {
      // The trigger counts as inside. Otherwise pressing it would close the menu on mousedown, and
      // a toggle on the click that follows would open it again.
      const inside = [anchorRef, menuRef].some(({ current }) => current?.contains(target as Node));
      if (!inside) setOpen(false);
    };
    const typed = ({ key }: KeyboardEvent) => {
      if (key !== 'Escape') return;
      setOpen(false);
      anchorRef.current?.focus();
    };
    document.addEventListener('mousedown', pressed);
    document.addEventListener('keydown', typed);
    return () => {
      document.removeEventListener('mousedown', pressed);
      document.removeEventListener('keydown', typed);
    };
  }, [open]);
  return { open, anchorRef, menuRef, toggle: () => setOpen((shown) => !shown), close: () => setOpen(false) };
}
