import { type RefObject, useEffect, useRef } from 'react';
import { focusable } from '../../../base/Components/Layer/holdTab';

/**
 * For a place that shows one view after another: the button that was pressed goes with its view, so the first field
 * or button of the next one takes the focus. On the way back it is the button that led there, which names that view
 * in `data-leads-to`.
 */
export function useNextFocus(view: string): RefObject<HTMLDivElement | null> {
  const place = useRef<HTMLDivElement>(null);
  const shown = useRef(view);
  useEffect(() => {
    const before = shown.current;
    shown.current = view;
    const { current } = place;
    // Whoever is somewhere else by now stays there.
    if (before === view || !current || !document.activeElement?.contains(current)) return;
    const opener = current.querySelector<HTMLElement>(`[data-leads-to="${CSS.escape(before)}"]`);
    (opener ?? current.querySelector<HTMLElement>('input:enabled') ?? focusable(current)[0])?.focus();
  }, [view]);
  return place;
}
