import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect } from 'react';
import { holdTab } from '../../base/Components/Layer/holdTab';
import { isComposing } from '../../base/Utils/isComposing';

/**
 * Keeps the keyboard in a dialog over the page, from the element that gets the focus first until it goes back to
 * where it was. The dialog takes the handlers that this returns.
 */
export function useModalKeys(
  dialog: RefObject<HTMLElement | null>,
  first: RefObject<HTMLElement | null>,
  onEscape: () => void,
) {
  useEffect(() => {
    const before = document.activeElement;
    const { overflow } = document.body.style;
    document.body.style.overflow = 'hidden';
    first.current?.focus({ preventScroll: true });
    return () => {
      document.body.style.overflow = overflow;
      if (before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, [first]);

  // Dialogs and lists that the content opens elsewhere in the document have keys of their own.
  const isOwn = ({ target }: { target: EventTarget }) => !!dialog.current?.contains(target as Element);

  return {
    onKeyDown(event: KeyboardEvent) {
      if (!isOwn(event)) return;
      if (event.key !== 'Escape') {
        holdTab(event, dialog.current!);
      } else if (!isComposing(event) && !(event.target as Element).matches('[aria-expanded="true"]')) {
        event.stopPropagation();
        onEscape();
      }
    },
    /**
     * A click on a notice above the dialog would leave the focus nowhere, and Escape unheard. What is disabled for a
     * moment gets it back by itself.
     */
    onBlur(event: FocusEvent) {
      const lost = !event.relatedTarget && document.activeElement === document.body;
      if (lost && isOwn(event) && !event.target.matches(':disabled')) dialog.current!.focus();
    },
  };
}
