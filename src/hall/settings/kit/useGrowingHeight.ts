import { type RefObject, useLayoutEffect } from 'react';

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
