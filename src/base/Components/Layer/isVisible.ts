/** Safari lacks `checkVisibility` before 17.4. */
export const isVisible = (element: Element, options?: CheckVisibilityOptions): boolean =>
  element.checkVisibility?.(options) ?? element.getClientRects().length > 0;
