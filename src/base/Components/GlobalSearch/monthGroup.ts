/**
 * Cuts a list into runs of the same calendar month in local time, labelled for display; the month
 * of now gets a label of its own.
 */
export interface MonthGroup<Item> {
  label: string;
  items: Item[];
}

export function monthGroupLabel(seconds: number, now: Date): string {
  const date = new Date(seconds * 1000);
  const year = date.getFullYear();
  const month = date.getMonth();
  return year === now.getFullYear() && month === now.getMonth() ? '这个月' : `${year}年${month + 1}月`;
}

/** Keeps the order: a month that comes back after another one starts a new group. */
export function groupByMonth<Item extends { timestamp?: number }>(
  items: Item[],
  now = new Date(),
): MonthGroup<Item>[] {
  const groups: MonthGroup<Item>[] = [];
  for (const item of items) {
    // An item without a time counts as second 0 and so falls under 1970年1月, or 1969年12月 where
    // local time is behind UTC.
    const label = monthGroupLabel(item.timestamp ?? 0, now);
    const last = groups.at(-1);
    if (last?.label === label) last.items.push(item);
    else groups.push({ label, items: [item] });
  }
  return groups;
}
