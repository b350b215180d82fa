/** Arrow keys go round through the entries of a menu, Home and End to its ends. Tells whether the key was one. */
export function moveInMenu(key: string, menu: Element | null): boolean {
  if (!menu) return false;
  const entries = [...menu.querySelectorAll<HTMLButtonElement>('button:enabled')];
  const at = entries.indexOf(document.activeElement as HTMLButtonElement);
  const next = { ArrowDown: at + 1, ArrowUp: at < 0 ? -1 : at - 1, Home: 0, End: -1 }[key];
  if (next === undefined) return false;
  entries.at(next % entries.length)?.focus();
  return true;
}
