import type { KeyboardEvent } from 'react';

/** Whether a key belongs to the input method: the Enter that chooses a word must not send half a message. */
export function isComposing({ nativeEvent }: KeyboardEvent): boolean {
  // Some browsers report the key that ends a composition after its end, but still with this code.
  return nativeEvent.isComposing || nativeEvent.keyCode === 229;
}
