/*
 * Keeps the open state of a menu and hands out the two refs by which it tells inside from outside.
 * Each change runs through `setOpen`, which also tells the caller. The listeners on the document
 * exist only while the menu is open, so both refs must be attached to the trigger and the menu by
 * then.
 */
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';

interface Menu<Anchor> {
  open: boolean;
  anchorRef: RefObject<Anchor | null>;
  menuRef: RefObject<HTMLDivElement | null>;
  show(): void;
  toggle(): void;
  close(): void;
}

/** A menu that a press elsewhere or Escape closes; Escape brings the focus back to its trigger. */
export function useMenu<Anchor extends HTMLElement>(onOpenChange?: (open: boolean) => void): Menu<Anchor> {
  const [open, change] = useState(false);
  // Holds the newest callback, so that `setOpen` can stay the same function and a new callback on
  // each render does not take the listeners off and on again.
  const told = useRef(onOpenChange);
  useEffect(() => {
    told.current = onOpenChange;
  });
  const setOpen = useCallback((next: boolean) => {
    change(next);
    told.current?.(next);
  }, []);
  const anchorRef = useRef<Anchor>(null);
  const menuRef = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!open) return;
    const pressed = ({ target }: MouseEvent) => {
      // The trigger counts as inside. Otherwise the press would close the menu and the click after
      // it would toggle it open again.
      const inside = [anchorRef, menuRef].some(({ current }) => current?.contains(target as Node));
      if (!inside) setOpen(false);
    };
    const typed = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // The dialog around it stays.
      event.stopPropagation();
      setOpen(false);
      anchorRef.current?.focus();
    };
    document.addEventListener('mousedown', pressed);
    // Capturing, so that Escape is heard here before it gets to the elements below the document.
    document.addEventListener('keydown', typed, true);
    return () => {
      document.removeEventListener('mousedown', pressed);
      document.removeEventListener('keydown', typed, true);
    };
  }, [open, setOpen]);
  const close = useCallback(() => setOpen(false), [setOpen]);
  return { open, anchorRef, menuRef, show: () => setOpen(true), toggle: () => setOpen(!open), close };
}
