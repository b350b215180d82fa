import type { KeyboardEvent } from 'react';

/** Whether a key belongs to the input method: the Enter that chooses a word must not send half a message. */
export function isComposing(event: KeyboardEvent | globalThis.KeyboardEvent): boolean {
  const key = 'nativeEvent' in event ? event.nativeEvent : event;
  // Some browsers report the key that ends a composition after its end, but still with this code.
  return key.isComposing || key.keyCode === 229;
}
