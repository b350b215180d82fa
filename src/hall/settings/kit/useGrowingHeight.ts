import { type RefObject, useLayoutEffect, useState } from 'react';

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
    if (active) area.style.height = `${Math.min(Math.max(area.scrollHeight, LEAST), MOST)}px`;
  }, [ref, text, active]);
}

/** Follows `active`, but not before a press is over: what is pressed below would move away from under the pointer. */
export function useUntilReleased(active: boolean): boolean {
  const [held, setHeld] = useState(false);
  useLayoutEffect(() => {
    const isPressed = !active && document.documentElement.matches(':active');
    if (!isPressed) return setHeld(active);
    let timer: ReturnType<typeof setTimeout>;
    // The click follows right after it.
    const released = () => {
      timer = setTimeout(() => setHeld(false));
    };
    window.addEventListener('pointerup', released, { once: true });
    return () => {
      window.removeEventListener('pointerup', released);
      clearTimeout(timer);
    };
  }, [active]);
  return active || held;
}
