import type { HallApiClient } from './api/HallApiClient';
import type { DataCenterGroup, DataScope } from './records/dataCenter';

const MAX_PAGES = 10;

/** All halls whose facts or money somebody may see. `tooMany` is the text for more than a screen can take. */
export async function listHalls(
  repository: Pick<HallApiClient, 'listDataCenterGroups'>,
  scope: DataScope,
  tooMany: string,
): Promise<DataCenterGroup[]> {
  const halls = new Map<string, DataCenterGroup>();
  let cursor: string | undefined;
  for (let page = 0; page < MAX_PAGES; page++) {
    const { items, next_cursor: next } = await repository.listDataCenterGroups({ scope, limit: 100, cursor });
    for (const hall of items) if (!halls.has(hall.group_no)) halls.set(hall.group_no, hall);
    if (!next) return [...halls.values()];
    if (next === cursor) throw new Error('厅列表分页异常，请重试');
    cursor = next;
  }
  throw new Error(tooMany);
}
