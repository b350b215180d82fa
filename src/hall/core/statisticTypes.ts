import type { HallStatisticType } from './records/settings';

/** The service counts it by itself; nobody edits or reports it. */
export function isSystemStatisticType({ source, read_only, reportable }: HallStatisticType): boolean {
  return source === 'system' || read_only === true || reportable === false;
}

export function isStatisticTypeEnabled({ enabled }: HallStatisticType): boolean {
  return enabled !== false;
}

export function isReportableStatisticType(type: HallStatisticType): boolean {
  return isStatisticTypeEnabled(type) && !isSystemStatisticType(type);
}

/** Items without a place come last. */
export function sortBySortOrder<Item extends { sort_order?: number }>(items: Item[]): Item[] {
  const place = ({ sort_order: order }: Item) => (Number.isFinite(order) ? (order as number) : Infinity);
  return items.toSorted((a, b) => (place(a) === place(b) ? 0 : place(a) - place(b)));
}
