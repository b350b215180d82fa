import type { DataCenterGroup, DataScope } from '../../core/records/dataCenter';

/** How much can be compared at once: a result of each hall in each period. */
const MAX_HALLS = 20;
const MAX_RESULTS = 60;

const TOO_MANY = '厅数量与周期数最多为 60 个组合';

/** Everybody's money can be compared only where one may see it. */
export const comparableHalls = (halls: DataCenterGroup[], scope: DataScope): string[] =>
  halls
    .filter(({ permissions }) => scope === 'mine' || (permissions?.allowed_scopes.includes('all') ?? true))
    .map((hall) => hall.group_no);

export const canCompare = (halls: number, periods: number) => halls * periods <= MAX_RESULTS;

/** Ticks or unticks a hall; refused with a sentence. */
export function toggleHall(
  selected: string[],
  groupNo: string,
  periods: number,
): { selected: string[]; error: string } {
  if (selected.includes(groupNo))
    return { selected: selected.filter((other) => other !== groupNo), error: '' };
  if (selected.length >= MAX_HALLS) return { selected, error: '最多可比较 20 个厅' };
  if (!canCompare(selected.length + 1, periods)) return { selected, error: TOO_MANY };
  return { selected: [...selected, groupNo], error: '' };
}

/** Halls that are gone leave the choice; without any left it's the page's own hall again. */
export function keepListed(selected: string[], listed: string[], own: string): string[] {
  const kept = selected.filter((groupNo) => listed.includes(groupNo));
  if (kept.length === selected.length) return selected;
  if (kept.length > 0) return kept;
  return listed.includes(own) ? [own] : [];
}
