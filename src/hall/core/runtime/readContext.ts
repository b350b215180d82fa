import type { HallApiClient } from '../api/HallApiClient';
import { HallApiError } from '../api/HallApiError';
import type { HallCycleRuntimeContext } from '../records/runtime';

/** The rounds of a group; nothing for one that never was a hall, or whose service keeps none. */
export async function readRuntimeContext(
  repository: Pick<HallApiClient, 'getCycleRuntimeContext'>,
  groupNo: string,
): Promise<HallCycleRuntimeContext | undefined> {
  try {
    return (await repository.getCycleRuntimeContext(groupNo)) || undefined;
  } catch (failure) {
    if (HallApiError.from(failure).status === 404) return undefined;
    throw failure;
  }
}
