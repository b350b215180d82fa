/**
 * Puts the rows of a list into this order by moving as few of them as possible. For a row that comes to the top, React
 * moves all that it passes instead, and the browser builds each of them anew.
 */
export function arrangeRows(list: HTMLElement, keys: string[]): void {
  const focused = document.activeElement as HTMLElement;
  let rows: Map<string, HTMLElement> | undefined;
  let next = list.firstElementChild as HTMLElement | null;
  for (const key of keys) {
    if (next?.dataset.key !== key) {
      rows ??= new Map(Array.from(list.children as Iterable<HTMLElement>, (row) => [row.dataset.key!, row]));
      const row = rows.get(key)!;
      // Where only the one in between has gone, it is moved when its turn comes.
      if (next?.nextElementSibling !== row) {
        list.insertBefore(row, next);
        continue;
      }
      next = row;
    }
    next = next!.nextElementSibling as HTMLElement | null;
  }
  // A row that is moved loses it.
  if (list.contains(focused) && focused !== document.activeElement) focused.focus({ preventScroll: true });
}
