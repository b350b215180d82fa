import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import type {
  HallGroupSettings,
  HallPublicSetting,
  HallTaskAssignment,
} from '../../src/hall/core/records/settings.ts';
import { expectVersion } from '../http/versions.ts';
import type { Service } from '../Service.ts';
import { groupKey } from '../store/channels.ts';
import type { Store } from '../store/Store.ts';
import {
  defaultHall,
  defaultTaskValues,
  defaultTopTypes,
  FIRST_VERSION,
  OPTIONS_VERSION,
  taskStatistic,
} from './defaults.ts';
import { type Hall, hallRows, type StatisticType, type TopType } from './rows.ts';

export function hallOf(store: Store, groupNo: string): Readonly<Hall> {
  return hallRows(store).halls.get(groupNo) ?? defaultHall(groupNo);
}

/** Whether lineup mode was ever on here. */
export const wasHall = ({ mode }: Hall) => mode.version !== FIRST_VERSION;

export function taskValues(store: Store, groupNo: string): Readonly<HallTaskAssignment> {
  return hallRows(store).taskValues.get(groupNo) ?? defaultTaskValues;
}

export function topTypesOf(store: Store, groupNo: string): TopType[] {
  const { halls, by } = hallRows(store);
  return halls.get(groupNo) ? by.topTypes.of(groupNo) : defaultTopTypes(groupNo);
}

/** In the order of the list; the last one is the service's own. */
export function statisticTypesOf(store: Store, groupNo: string): StatisticType[] {
  const own = hallRows(store).by.statisticTypes.of(groupNo);
  return [...own, taskStatistic(groupNo)].sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0));
}

/** What several reads and writes of the settings answer with. */
export function sections(store: Store, groupNo: string) {
  const hall = hallOf(store, groupNo);
  const { config_version, mode, queue_version, publish_insert, repair_queue, other, top_card } = hall;
  const settings: Omit<HallGroupSettings, 'permissions'> = {
    config_version,
    options_version: OPTIONS_VERSION,
    updated_at: new Date(hall.updated_at).toISOString(),
    queue_mode: mode,
    queue: {
      version: queue_version,
      publish_insert: { ...publish_insert, task_assignment: taskValues(store, groupNo) },
      repair_queue,
      other,
    },
    top_card: { ...top_card, types: topTypesOf(store, groupNo) },
    report: { version: hall.report_version, statistic_types: statisticTypesOf(store, groupNo) },
  };
  return settings;
}

export function settingsView(store: Store, uid: string, groupNo: string): HallGroupSettings {
  const manages = !!store.member(groupNo, uid)?.role;
  return {
    ...sections(store, groupNo),
    permissions: {
      can_edit_public_setting: manages,
      can_toggle_queue_mode: manages,
      can_edit_queue: manages,
      can_edit_top_card: manages,
      can_edit_report: manages,
      can_copy_queue: manages,
    },
  };
}

export function publicView(store: Store, uid: string, groupNo: string): HallPublicSetting {
  const can_edit_public_setting = !!store.member(groupNo, uid)?.role;
  const { member_leave_notice_text, ...rest } = hallOf(store, groupNo).public;
  return {
    ...rest,
    // Absent until somebody has written one: pages then show what is said without it.
    ...(member_leave_notice_text && { member_leave_notice_text }),
    permissions: { can_edit_public_setting },
  };
}

/** Refuses a settings write that was based on something older. */
export function expectBase(version: string, sent: unknown): void {
  expectVersion({ version }, sent, HallErrorCode.settingsConflict);
}

/** From the first change on a group has a row of its own, and with it the types that all others share. */
export function ownHall(store: Store, groupNo: string): Readonly<Hall> {
  const { halls, topTypes } = hallRows(store);
  const known = halls.get(groupNo);
  if (known) return known;
  for (const type of defaultTopTypes(groupNo)) topTypes.put(`${groupNo}|${type.type_id}`, type);
  return halls.put(groupNo, defaultHall(groupNo));
}

/** Changes settings and tells everybody in the group. Pages show what they read afterwards. */
export function changeHall(service: Service, groupNo: string, change: Partial<Hall>): void {
  const { store, clock, events } = service;
  ownHall(store, groupNo);
  const config_version = String(store.next());
  hallRows(store).halls.patch(groupNo, { ...change, config_version, updated_at: clock.now() });
  const param = { schema_version: 1, group_no: groupNo, config_version };
  events.command({ group: groupNo }, { channel: groupKey(groupNo), cmd: 'hallGroupSettingsUpdated', param });
}
