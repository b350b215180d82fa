import { ZRApp } from '../../base/Service/ZRApp';
import type { DataScope } from '../core/records/dataCenter';

/** Sent when the data centre is opened, also while it is open. */
export const HALL_DATA_CENTER_ACTIVATE_EVENT = 'hall-data-center:activate';

/** The facts that a sum on another screen was made of. */
export interface DataCenterSourceQuery {
  groupNo: string;
  scope: DataScope;
  targetUid?: string;
  /** Instants; the end is exclusive. */
  startAt: string;
  endAt: string;
  metricKeys?: string[];
}

let waiting: DataCenterSourceQuery | undefined;

/** Opens the data centre with these facts. */
export function openDataCenterSource(query: DataCenterSourceQuery): void {
  waiting = { ...query, metricKeys: query.metricKeys && [...query.metricKeys] };
  ZRApp.mittBus.emit('main:navigate-menu', 'hall-data-center');
  ZRApp.mittBus.emit(HALL_DATA_CENTER_ACTIVATE_EVENT);
}

export const peekDataCenterSource = () => waiting;

export function clearDataCenterSource(): void {
  waiting = undefined;
}
