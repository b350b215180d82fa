import type { MouseEvent } from 'react';

/** For `onMouseDown` of what is pressed beside the text box: the focus stays where one writes. */
export function keepFocus(event: MouseEvent): void {
  event.preventDefault();
}
