import type { KeyboardEvent } from 'react';
import { isComposing } from './isComposing';

/**
 * Whether the user goes one step back in the part of the page that hears this. An Escape does nothing else when it has
 * ended a composition or taken back what was typed, and dialogs that the part has opened are below it only in the tree
 * of views.
 */
export function isStepBack(event: KeyboardEvent): boolean {
  const { key, target, currentTarget, nativeEvent } = event;
  const isFree = !isComposing(event) && !nativeEvent.defaultPrevented;
  return key === 'Escape' && isFree && currentTarget.contains(target as Node);
}
