/*
 * Builds the records that tests feed to the lineup rules, from a single place up to a whole
 * situation. The builders nest: places go into a round, a round into a binding, bindings into a
 * context, and situation runs lineupScene over the result. Overrides are spread last and
 * shallowly, so a nested object given in them replaces the default one whole.
 */
import type {
  HallCycleRuntimeContext,
  HallQueueCycle,
  HallQueueMembership,
  HallRuntimeBinding,
  HallRuntimeOverview,
} from '../../core/records/runtime';
import { DEFAULT_HALL_CYCLE_PERMISSIONS } from '../../core/runtime/lineup';
import type { Situation } from './checks';
import { lineupScene } from './scene';

// For tests: a round of which sign-up runs from 20:00 to 20:40, repairs to 20:50, and service from 21:00 to 22:00.

/** An instant of the day in Beijing. */
export const at = (clock: string) => new Date(`2024-05-01T${clock}:00+08:00`).toISOString();

/**
 * The id and the name follow from the uid, so "a" gives "m-a" and "A". Without overrides the place
 * is an eligible one without a task.
 */
export function place(uid: string, position: number, more: Partial<HallQueueMembership> = {}) {
  return {
    membership_id: `m-${uid}`,
    membership_no: String(position),
    cycle_id: 'c1',
    uid,
    display_name: uid.toUpperCase(),
    entry_kind: 'normal',
    source_kind: '',
    state: 'eligible',
    position,
    task_priority: null,
    is_serving: false,
    version: '1',
    ...more,
  } satisfies HallQueueMembership;
}

/** Somebody with a task of this tier: 0 for 5, 1 for 10, 2 for 20. */
export const tasked = (uid: string, position: number, tier: 0 | 1 | 2, more = {}) =>
  place(uid, position, {
    entry_kind: 'task',
    task_key: `t${tier}`,
    task_priority: tier,
    task_value: ['5.00', '10.00', '20.00'][tier],
    ...more,
  });

/**
 * Each call builds new arrays and objects, so a test that changes its round doesn't affect
 * another.
 */
export function round(more: Partial<HallQueueCycle> = {}): HallQueueCycle {
  // The options are out of order on purpose of nothing but their sort_order: enabledTaskOptions
  // turns them into t0, t1, t2 and drops the disabled one.
  return {
    cycle_id: 'c1',
    state: 'collecting',
    queue_version: '7',
    max_member_count: 3,
    collection_open_at: at('20:00'),
    collection_close_at: at('20:40'),
    insert_enabled: true,
    insert_deadline_at: at('20:55'),
    repair_task_at: at('20:45'),
    repair_close_at: at('20:50'),
    late_repair_task_value: '5.00',
    coverage_start_at: at('21:00'),
    coverage_end_at: at('22:00'),
    normal_cancel_policy: 'before_collection_close',
    task_cancel_policy: 'before_collection_close',
    task_options: [
      { key: 't2', name: '高', value: '20.00', sort_order: 2, enabled: true },
      { key: 't0', name: '低', value: '5.00', sort_order: 0, enabled: true },
      { key: 't1', name: '中', value: '10.00', sort_order: 1, enabled: true },
      { key: 'off', name: '停', value: '50.00', sort_order: 3, enabled: false },
    ],
    features: { fight_enabled: true, queue_delay_enabled: true },
    permissions: { ...DEFAULT_HALL_CYCLE_PERMISSIONS, can_fight: true },
    memberships: [],
    standby_memberships: [],
    ...more,
  };
}

/**
 * The segment takes its id and its times from the round: "c2" gives "s-c2" with the hours that c2
 * covers. A changed coverage therefore moves the segment too, unless the overrides bring their
 * own.
 */
export function binding(cycle: HallQueueCycle, more: Partial<HallRuntimeBinding> = {}): HallRuntimeBinding {
  return {
    occurrence: {
      occurrence_id: 'o1',
      schedule_id: 's1',
      version: '1',
      hosts: [{ uid: 'host', display_name: '南栀' }],
      state: 'running',
    },
    segment: {
      segment_id: `s-${cycle.cycle_id}`,
      segment_index: 1,
      occurrence_id: 'o1',
      planned_start_at: cycle.coverage_start_at,
      planned_end_at: cycle.coverage_end_at,
    },
    cycle,
    ...more,
  };
}

/**
 * Has no gears, so lineupScene finds no round at all when its context is null. The server time of
 * 20:10 lies within the sign-up of the default round.
 */
export const overview: HallRuntimeOverview = {
  hall_enabled: true,
  server_time: at('20:10'),
  permissions: DEFAULT_HALL_CYCLE_PERMISSIONS,
};

/**
 * The server time matters when nothing is being served: buildLineupTabs then accepts as next an
 * hour that starts at 20:10 or later.
 */
export function contextOf(
  serving: HallRuntimeBinding | null,
  booking: HallRuntimeBinding | null,
  supplemental: HallRuntimeBinding[] = [],
): HallCycleRuntimeContext {
  return {
    server_time: at('20:10'),
    serving_binding: serving,
    booking_binding: booking,
    supplemental_bindings: supplemental,
  };
}

/** "me" before the panel while the round is the next to be served. */
export function situation(cycle = round(), more: Partial<Situation> = {}): Situation {
  // The hour comes from the default round, so a test can change the coverage of its own round and
  // the tab still stands at 21:00 to 22:00.
  const { segment } = binding(round());
  return {
    scene: lineupScene(overview, contextOf(null, binding(cycle, { segment })), 'booking'),
    uid: 'me',
    now: at('20:10'),
    loading: false,
    syncError: '',
    busy: '',
    chosenKind: 'normal',
    taskValue: '10.00',
    ...more,
  };
}
