/*
 * Bridges gears and rounds in two ways: it rebuilds a gear as a round with its memberships, and it
 * tells whether a gear spans a given hour. lineupScene uses the first when it has no context, and
 * the second to find the gear that goes with a round. Both work from their arguments alone and
 * keep no state.
 */
import type {
  HallGear,
  HallQueueCycle,
  HallRuntimePermissions,
  HallSegment,
} from '../../core/records/runtime';

/** A round made from what older services send instead of rounds. It can be shown, but not signed up for. */
export function gearToQueueCycle(
  gear: HallGear | null | undefined,
  permissions: HallRuntimePermissions,
): HallQueueCycle | null {
  if (!gear) return null;
  // The same id goes on the round and on its memberships. Two rounds made from one gear therefore
  // share an id, which is how isSameCycle recognises them as one.
  const cycle_id = gear.session_id || gear.gear_id || '';
  return {
    cycle_id,
    state: gear.state,
    queue_version: gear.queue_version,
    max_member_count: gear.max_member_count,
    collection_open_at: gear.planned_start_at,
    collection_close_at: gear.normal_queue_deadline_at || gear.planned_end_at,
    insert_enabled: !!gear.insert_deadline_at,
    insert_deadline_at: gear.insert_deadline_at || null,
    repair_task_at: null,
    repair_close_at: gear.repair_queue_deadline_at || gear.planned_start_at,
    late_repair_task_value: '',
    coverage_start_at: gear.planned_start_at,
    coverage_end_at: gear.planned_end_at,
    normal_cancel_policy: 'before_collection_close',
    task_cancel_policy: 'before_collection_close',
    task_options: [],
    features: { fight_enabled: false, queue_delay_enabled: false },
    permissions,
    memberships: (gear.entries ?? [])
      .filter(({ queue_type }) => queue_type !== 'host')
      .map((entry) => ({
        membership_id: entry.entry_id,
        membership_no: entry.entry_no,
        cycle_id,
        uid: entry.uid,
        display_name: entry.display_name,
        operator_uid: entry.operator_uid,
        entry_kind: entry.queue_type === 'task' ? 'task' : 'normal',
        source_kind: entry.source_type ?? '',
        state: entry.state,
        position: entry.position,
        task_key: '',
        task_priority: null,
        task_value: entry.task_value,
        task: entry.task,
        top_card_type: entry.top_card_type,
        is_serving: false,
        version: entry.version,
        joined_at: entry.created_at,
        left_at: null,
        standby_at: null,
      })),
    standby_memberships: [],
  };
}

/** Whether the gear is the one to which this hour of a round belongs. */
export function gearMatchesBinding(
  gear: HallGear | null | undefined,
  segment: HallSegment | null | undefined,
  cycle: HallQueueCycle | null | undefined,
): boolean {
  if (!gear || (!segment && !cycle)) return false;
  // When both sides carry an id, the ids decide alone and the times are not looked at.
  if (segment?.occurrence_id && gear.session_id) return segment.occurrence_id === gear.session_id;
  const start = Date.parse(segment?.planned_start_at ?? cycle?.coverage_start_at ?? '');
  const end = Date.parse(segment?.planned_end_at ?? cycle?.coverage_end_at ?? '');
  // The gear has to contain the hour, not equal it: a gear from 20:00 to 22:00 matches 21:00 to
  // 22:00, but not 21:30 to 22:30. A missing or unreadable time parses to NaN, which fails both
  // comparisons and gives false.
  return Date.parse(gear.planned_start_at) <= start && Date.parse(gear.planned_end_at) >= end;
}
