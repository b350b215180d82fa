/** Opens the menu of an element from the keyboard, as a right click near its upper left corner would. */
export function askForMenu(element: Element): void {
  const { left, top } = element.getBoundingClientRect();
  const place = { clientX: left + 12, clientY: Math.max(top, 0) + 12 };
  element.dispatchEvent(new window.MouseEvent('contextmenu', { bubbles: true, cancelable: true, ...place }));
}
