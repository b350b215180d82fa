import { useLayoutEffect, useReducer } from 'react';

/**
 * Draws the view again at each signal, and whenever the returned function is called. `signal` is what subscribes
 * and returns the way to stop; it must stay the same function from drawing to drawing.
 */
export function useRedraw(signal?: (changed: () => void) => () => void): () => void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useLayoutEffect(() => signal?.(redraw), [signal]);
  return redraw;
}
