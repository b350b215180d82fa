import { useEffect } from 'react';
import { moveInMenu } from '../../../base/Components/ContextMenus/moveInMenu';
import { useMenu } from './useMenu';

/** A menu whose entries the keyboard reaches, too: it begins at the chosen one, and Tab goes back to the button. */
export function useChoiceMenu() {
  const found = useMenu<HTMLButtonElement>();
  const { open, anchorRef, menuRef, close } = found;
  useEffect(() => {
    const menu = menuRef.current;
    if (!open || !menu) return;
    const chosen = menu.querySelector<HTMLElement>('[aria-selected="true"], [aria-checked="true"]');
    // Entries may still be on their way.
    (chosen ?? menu.querySelector('button') ?? menu).focus();
    const typed = (event: KeyboardEvent) => {
      if (event.key === 'Tab') {
        close();
        anchorRef.current?.focus();
      } else if (!moveInMenu(event.key, menu)) return;
      event.preventDefault();
    };
    menu.addEventListener('keydown', typed);
    return () => menu.removeEventListener('keydown', typed);
  }, [open, anchorRef, menuRef, close]);
  return found;
}
