import { useEffect, useRef } from 'react';

const isControl = (element: HTMLElement) => element.matches('button, input, textarea, a');

/**
 * Buttons that charge or order are closed meanwhile, or give way to what comes next, and would take the keyboard's
 * focus with them. At each drawing of its caller it returns to the button that is open again, or to where it was
 * before.
 */
export function useHeldFocus(): void {
  /** Where the focus has been since the last press of the pointer, the latest last. */
  const places = useRef<HTMLElement[]>([]);

  useEffect(() => {
    const come = ({ target }: FocusEvent) => {
      setTimeout(() => {
        // An open dialog sends it back at once.
        if (target !== document.activeElement || !isControl(target as HTMLElement)) return;
        const earlier = places.current.filter((place) => place !== target && place.isConnected);
        places.current = [...earlier, target as HTMLElement];
      });
    };
    const press = () => {
      places.current = [];
    };
    document.addEventListener('focusin', come);
    document.addEventListener('pointerdown', press, true);
    return () => {
      document.removeEventListener('focusin', come);
      document.removeEventListener('pointerdown', press, true);
    };
  }, []);

  useEffect(() => {
    // What stands around a button that is closed keeps the focus for it.
    const holder = document.activeElement as HTMLElement;
    if (isControl(holder) || !document.hasFocus()) return;
    const isOpen = (place: HTMLElement) => holder.contains(place) && !place.matches(':disabled');
    const last = places.current.at(-1);
    if (last?.isConnected && !isOpen(last)) return;
    places.current.findLast(isOpen)?.focus({ preventScroll: true });
  });
}
