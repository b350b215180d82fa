import { type RefObject, useLayoutEffect, useState } from 'react';
import { afterPress } from '../../core/views/afterPress';

const [LEAST, MOST] = [55, 180];

/** Keeps a text area as high as its text, within bounds; one that isn't `active` has the height of its style. */
export function useGrowingHeight(
  ref: RefObject<HTMLTextAreaElement | null>,
  text: string,
  active = true,
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the element's height follows the text in it
  useLayoutEffect(() => {
    const area = ref.current;
    if (!area) return;
    area.style.height = active ? 'auto' : '';
    if (!active) return;
    // Without its borders it would always scroll a little.
    const borders = area.offsetHeight - area.clientHeight;
    area.style.height = `${Math.min(Math.max(area.scrollHeight + borders, LEAST), MOST)}px`;
  }, [ref, text, active]);
}

/** Follows `active`, but not before a press is over: what is pressed below would move away from under the pointer. */
export function useUntilReleased(active: boolean): boolean {
  const [held, setHeld] = useState(false);
  useLayoutEffect(() => {
    if (active) return setHeld(true);
    let isAsked = true;
    afterPress(() => isAsked && setHeld(false));
    return () => {
      isAsked = false;
    };
  }, [active]);
  return active || held;
}
