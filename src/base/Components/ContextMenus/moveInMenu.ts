/** Arrow keys go round through the entries of a menu. Tells whether the key was one. */
export function moveInMenu(key: string, menu: Element | null): boolean {
  const step = { ArrowDown: 1, ArrowUp: -1 }[key];
  if (!step || !menu) return false;
  const entries = [...menu.querySelectorAll('button')];
  const at = entries.indexOf(document.activeElement as HTMLButtonElement);
  const next = at < 0 && step < 0 ? entries.length - 1 : (at + step + entries.length) % entries.length;
  entries[next]?.focus();
  return true;
}
