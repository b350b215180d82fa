/*
 * Turns stored rounds, places, tasks and absences into the records that pages read. `contextView`
 * describes the present round, the next one and later ones with people in them, each built up from
 * `bindingView` down to `placeView`; `overviewView` gives the same rounds in the older shape of
 * gears. States such as serving, collecting or overdue are not stored but worked out from the
 * time. Hence each view reads the clock once and hands `now` down, so that all parts of an answer
 * agree.
 */
import { formatHundredths } from '../../src/base/Utils/hundredths.ts';
import type { HallAwaySession } from '../../src/hall/core/records/reports.ts';
import type {
  HallCycleRuntimeContext,
  HallGear,
  HallGearEntry,
  HallOccurrence,
  HallPublicAppearance,
  HallQueueCycle,
  HallQueueMembership,
  HallRuntimeBinding,
  HallRuntimeOverview,
  HallRuntimePermissions,
  HallSegment,
  HallTask,
} from '../../src/hall/core/records/runtime.ts';
import { coveredOption, enabledTaskOptions } from '../../src/hall/lineup/rules/places.ts';
import { wornAppearance } from '../decorations/rows.ts';
import { openOldLeave } from '../reports/rows.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { missing } from './access.ts';
import { leaveCapability } from './away.ts';
import {
  cycleOf,
  named,
  nameIn,
  nextRound,
  openAways,
  placesOf,
  reportToken,
  roundAt,
  roundsIn,
  roundTimes,
  standbyOf,
} from './lookups.ts';
import { HOUR, iso, MINUTE, type Round, roundsOfOccurrence, segmentID } from './rounds.ts';
import { type Away, hallRows, type Occurrence, type Place, type Task } from './rows.ts';
import { hallOf, taskValues, wasHall } from './settings.ts';

/**
 * How long pages may keep the appearances of one answer, counted from its `server_time`.
 */
const APPEARANCES_MS = MINUTE;

/**
 * A time of 0 counts as none, just like null.
 */
const isoOrNull = (at: number | null) => (at ? iso(at) : null);

/** `hosts`: of the round that it is about, or of the present one. */
export function permissionsIn(
  store: Store,
  uid: string,
  groupNo: string,
  hosts: string[],
): HallRuntimePermissions {
  // Somebody who isn't a member gets role 0 and so the name 'member'. The role is also the index
  // into the names below: 1 is the owner, 2 a manager.
  const role = store.member(groupNo, uid)?.role ?? 0;
  const hosting = hosts.includes(uid);
  // Hosts run their round without a role in the group, but top cards and hosts are left to those
  // with one. Hosting also takes away queueing and fighting, even from an owner.
  const runs = hosting || role > 0;
  return {
    role: ['member', 'owner', 'manager'][role]!,
    is_current_host: hosting,
    can_view_queue: true,
    can_queue_self: !hosting,
    can_manage_queue: runs,
    can_fight: !hosting,
    can_help_task: runs,
    can_view_all_reports: runs,
    can_manage_top_cards: role > 0,
    can_manage_hosts: role > 0,
  };
}

/**
 * The deadline itself already counts as overdue.
 */
export const isOverdue = ({ deadline_at }: Away, now: number) => now >= deadline_at;

export function taskView({ task_id, version, status, value, done }: Task): HallTask {
  const values = { task_value: formatHundredths(value), completed_value: formatHundredths(done) };
  return { task_id, version, status, ...values };
}

/** By the task values of now. Below all of them there is still a tier, or nobody could ever take the place. */
function tierOf(store: Store, place: Place): number | null {
  // Null marks a place without a task value, as distinct from the -1 below for a value that no
  // enabled option covers.
  if (!place.task_value) return null;
  const options = enabledTaskOptions({ task_options: taskValues(store, place.group_no).items });
  return coveredOption(options, place)?.sort_order ?? -1;
}

export function placeView(store: Store, place: Place, now: number): HallQueueMembership {
  // `card_id` and `weight` are taken out so that they don't reach pages through `rest`. A new
  // field of a place does, unless it is named here.
  const {
    joined_at,
    left_at,
    standby_at,
    task_id,
    group_no,
    card_id: _card,
    weight: _weight,
    ...rest
  } = place;
  const { tasks, cycles } = hallRows(store);
  const task = tasks.get(task_id);
  // Matched by place, not by person: somebody with places in two rounds is shown as away only in
  // the one they left.
  const away = openAways(store, group_no).find(({ membership_id }) => membership_id === place.membership_id);
  // Without a row for its cycle the start is infinite, so no moment counts as serving. Otherwise
  // the place serves for one hour, the end excluded.
  const start = cycles.get(place.cycle_id)?.start ?? Number.POSITIVE_INFINITY;
  return {
    ...rest,
    task_priority: tierOf(store, place),
    display_name: nameIn(store, group_no, place.uid),
    task: task ? taskView(task) : null,
    is_serving: place.state === 'eligible' && now >= start && now < start + HOUR,
    away: away
      ? {
          status: isOverdue(away, now) ? 'overdue' : 'active',
          away_no: away.away_no,
          version: away.version,
          replace_disabled_reason: '',
        }
      : null,
    joined_at: iso(joined_at),
    left_at: isoOrNull(left_at),
    standby_at: isoOrNull(standby_at),
  };
}

/** Worked out from the time. */
export function cycleState(store: Store, round: Round, now: number): string {
  const { open, close } = roundTimes(store, round);
  // The order matters, since the start and end of the round win over the times for signing up.
  // With sign-up from 18:00 to 19:50 and a round from 20:00 to 21:00, 17:59 is scheduled, 18:00
  // collecting, 19:50 locked, 20:00 serving and 21:00 settled.
  if (now >= round.end) return 'settled';
  if (now >= round.start) return 'serving';
  if (now < open) return 'scheduled';
  return now < close ? 'collecting' : 'locked';
}

export function cycleView(store: Store, uid: string, round: Round, now: number): HallQueueCycle {
  const { cycle_id, occurrence } = round;
  const { group_no, host_uids } = occurrence;
  const { publish_insert, repair_queue, other } = hallOf(store, group_no);
  const times = roundTimes(store, round);
  // Only slots that are switched on are listed. Their deadline counts from the start of the round:
  // 10 minutes on a round from 20:00 means 20:10.
  const bought = (['buy8', 'buy9'] as const)
    .filter((slot) => other[`${slot}_enabled`])
    .map((slot) => ({
      slot,
      min_value: other[`${slot}_min_value`],
      deadline_at: iso(round.start + other[`${slot}_deadline_minute`] * MINUTE),
    }));
  // The insert and repair task times may be missing and are then null. Without a repair task time
  // the late value is empty as well, so pages don't announce a price that never applies.
  // Permissions go by the hosts of this round, which may differ from those on now.
  return {
    cycle_id,
    state: cycleState(store, round, now),
    queue_version: cycleOf(store, round).queue_version,
    max_member_count: repair_queue.queue_size,
    collection_open_at: iso(times.open),
    collection_close_at: iso(times.close),
    insert_enabled: publish_insert.insert_enabled,
    insert_deadline_at: isoOrNull(times.insert),
    repair_task_at: isoOrNull(times.repairTask),
    repair_close_at: iso(times.repairClose),
    late_repair_task_value: times.repairTask ? repair_queue.overdue_repair_task_value : '',
    coverage_start_at: iso(round.start),
    coverage_end_at: iso(round.end),
    task_update_deadline_at: iso(times.taskUpdate),
    stop_task_update_after_deadline: publish_insert.stop_task_update_after_deadline,
    normal_cancel_policy: 'before_collection_close',
    task_cancel_policy: 'before_collection_close',
    normal_cancel_deadline_at: iso(times.normalCancel),
    task_cancel_deadline_at: iso(times.taskCancel),
    task_options: taskValues(store, group_no).items.filter(({ enabled }) => enabled),
    features: {
      fight_enabled: publish_insert.fight_enabled,
      queue_delay_enabled: repair_queue.queue_delay_enabled,
      bought_slots: bought,
    },
    permissions: permissionsIn(store, uid, group_no, host_uids),
    memberships: placesOf(store, cycle_id).map((place) => placeView(store, place, now)),
    standby_memberships: standbyOf(store, cycle_id).map((place) => placeView(store, place, now)),
  };
}

export function segmentView({ cycle_id, index, start, end, occurrence }: Round): HallSegment {
  return {
    segment_id: segmentID(cycle_id),
    segment_index: index,
    occurrence_id: occurrence.occurrence_id,
    planned_start_at: iso(start),
    planned_end_at: iso(end),
  };
}

function occurrenceView(store: Store, occurrence: Occurrence, now: number): HallOccurrence {
  const { occurrence_id, schedule_id, group_no, version, host_uids, start, end } = occurrence;
  // Judged by the whole occurrence, which may span several rounds: one of its later rounds can
  // still be collecting while this says running. The end itself is closed.
  const state = now < start ? 'scheduled' : now < end ? 'running' : 'closed';
  return { occurrence_id, schedule_id, version, state, hosts: named(store, group_no, host_uids) };
}

/**
 * Joins one round with the occurrence it belongs to. All of it uses the same `now`, so the state
 * of the occurrence and that of the cycle can't come from different moments.
 */
export function bindingView(store: Store, uid: string, round: Round, now: number): HallRuntimeBinding {
  const { occurrence } = round;
  return {
    schedule: { schedule_id: occurrence.schedule_id },
    occurrence: occurrenceView(store, occurrence, now),
    segment: segmentView(round),
    cycle: cycleView(store, uid, round, now),
  };
}

/** What the people of these rounds wear in a lineup: by how they signed up, and while they are away. */
function appearancesIn(service: Service, bindings: (HallRuntimeBinding | null)[]): HallPublicAppearance[] {
  // Missing rounds are skipped, so callers may pass null for a present or next round that doesn't
  // exist.
  const places = bindings.flatMap((binding) =>
    binding?.cycle ? [...binding.cycle.memberships, ...binding.cycle.standby_memberships] : [],
  );
  // Keyed by person and category, so somebody with places in several rounds is listed once for
  // each category.
  const shown = new Map<string, HallPublicAppearance>();
  for (const { uid, entry_kind, away } of places) {
    // Repair places count as task places here; all other kinds use the normal look.
    const queue = ['task', 'repair'].includes(entry_kind) ? 'task_queue' : 'normal_queue';
    // Being away adds a second category and doesn't replace the first, so pages have both at hand
    // when the person comes back.
    for (const category of away ? ([queue, 'away_report'] as const) : ([queue] as const)) {
      const appearance = wornAppearance(service, uid, category);
      if (appearance) shown.set(`${uid}|${category}`, { subject_uid: uid, category, appearance });
    }
  }
  return [...shown.values()];
}

export function contextView(service: Service, uid: string, groupNo: string): HallCycleRuntimeContext {
  const { store, clock } = service;
  // Refuses only groups where the mode was never on. One that has switched it off still gets its
  // rounds, and `report_submission.available` tells the difference.
  if (!wasHall(hallOf(store, groupNo))) throw missing('该群聊没有开启过排档');
  const now = clock.now();
  const serving = roundAt(store, groupNo, now);
  const booking = nextRound(store, groupNo, now);
  // Looks 12 hours past the end of the next round. Later rounds are sent only if somebody has a
  // place or is on standby there; the sum of 0 drops empty ones. Without a next round there are
  // none.
  const later = booking
    ? roundsIn(store, groupNo, booking.end, booking.end + 12 * HOUR).filter(
        ({ cycle_id }) => placesOf(store, cycle_id).length + standbyOf(store, cycle_id).length,
      )
    : [];
  const bind = (round: Round) => bindingView(store, uid, round, now);
  // The right to see all reports goes by the present hosts. Each binding works out its own
  // permissions from the hosts of its round.
  const { can_view_all_reports } = permissionsIn(store, uid, groupNo, serving?.occurrence.host_uids ?? []);
  const serving_binding = serving ? bind(serving) : null;
  const booking_binding = booking ? bind(booking) : null;
  const supplemental_bindings = later.map(bind);
  const bindings = [serving_binding, booking_binding, ...supplemental_bindings];
  // Reports can be written only while a round is running: `write_available` and `hall_running`
  // both follow from `serving`, whereas `available` just says that the mode is on.
  return {
    server_time: iso(now),
    serving_binding,
    booking_binding,
    supplemental_bindings,
    public_appearances: appearancesIn(service, bindings),
    public_appearance_cache_valid_until: iso(now + APPEARANCES_MS),
    report_submission: {
      available: hallOf(store, groupNo).mode.enabled,
      write_available: !!serving,
      schema_version: 2,
      report_runtime_token: reportToken(serving),
      can_create_for_members: can_view_all_reports,
      can_view_all: can_view_all_reports,
      hall_running: !!serving,
    },
  };
}

function gearView(store: Store, round: Round, now: number): HallGear {
  const { occurrence, cycle_id } = round;
  const { group_no, version } = occurrence;
  // The deadlines, queue version and entries belong to this round. The state, planned times and
  // slots are those of the whole occurrence, so two rounds of one occurrence differ only in the
  // former.
  const times = roundTimes(store, round);
  return {
    session_id: occurrence.occurrence_id,
    version,
    state: now < occurrence.start ? 'scheduled' : 'open',
    planned_start_at: iso(occurrence.start),
    planned_end_at: iso(occurrence.end),
    normal_queue_deadline_at: iso(times.close),
    insert_deadline_at: isoOrNull(times.insert),
    repair_queue_deadline_at: iso(times.repairClose),
    queue_version: cycleOf(store, round).queue_version,
    max_member_count: hallOf(store, group_no).repair_queue.queue_size,
    hosts: named(store, group_no, occurrence.host_uids),
    slots: roundsOfOccurrence(occurrence).map((one) => ({
      slot_id: segmentID(one.cycle_id),
      slot_index: one.index,
      planned_start_at: iso(one.start),
      planned_end_at: iso(one.end),
    })),
    entries: placesOf(store, cycle_id).map((place) => gearEntry(placeView(store, place, now))),
  };
}

function gearEntry(place: HallQueueMembership): HallGearEntry {
  // Renames five fields for the older shape and picks the others one by one. Whatever else
  // `placeView` returns, such as `away` or `is_serving`, is left out on purpose of the type: a new
  // field has to be added in both lists.
  const { membership_id, membership_no, entry_kind, source_kind, joined_at, ...rest } = place;
  const { uid, display_name, operator_uid, state, position, task_value, top_card_type, version, task } = rest;
  return {
    entry_id: membership_id,
    entry_no: membership_no,
    queue_type: entry_kind,
    source_type: source_kind,
    created_at: joined_at,
    ...{ uid, display_name, operator_uid, state, position, task_value, top_card_type, version, task },
  };
}

export function overviewView(service: Service, uid: string, groupNo: string): HallRuntimeOverview {
  const { store, clock } = service;
  const now = clock.now();
  const serving = roundAt(store, groupNo, now);
  const next = nextRound(store, groupNo, now);
  // Only the caller's own absence, though the open ones of the whole group are searched.
  const away = openAways(store, groupNo).find((one) => one.uid === uid);
  // Looked up apart from `away`: `active_leave` and `active_away` both describe the absence,
  // `active_report` this older leave. Each is null without its source.
  const report = openOldLeave(store, uid, groupNo, now);
  return {
    hall_enabled: hallOf(store, groupNo).mode.enabled,
    server_time: iso(now),
    permissions: permissionsIn(store, uid, groupNo, serving?.occurrence.host_uids ?? []),
    leave_capability: leaveCapability(store, uid, groupNo, now),
    active_leave: away
      ? {
          status: isOverdue(away, now) ? 'overdue' : 'active',
          source: 'away',
          resource_id: away.away_id,
          uid,
          leave_ordinal: away.leave_ordinal,
          reminder_text: away.reminder_text,
          started_at: iso(away.started_at),
          deadline_at: iso(away.deadline_at),
          overdue_at: isOverdue(away, now) ? iso(away.deadline_at) : null,
          resolution: '',
          version: away.version,
        }
      : null,
    active_away: away ? awayView(away, now) : null,
    active_report: report
      ? {
          status: 'active',
          report_id: report.report_id,
          report_no: report.report_no,
          uid,
          reported_at: iso(report.reported_at),
          deadline_at: iso(report.deadline_at),
          returned_at: null,
          version: report.version,
        }
      : null,
    current_gear: serving ? gearView(store, serving, now) : null,
    next_gear: next ? gearView(store, next, now) : null,
  };
}

export function awayView(away: Away, now: number): HallAwaySession {
  const { away_id, away_no, uid, leave_ordinal, reminder_text, version, resolution } = away;
  // Worked out once for both fields below, so `overdue_at` is set exactly when the status is
  // overdue. It holds the deadline, not the time of asking. While the absence goes on,
  // `returned_at` is null.
  const overdue = isOverdue(away, now);
  return {
    away_id,
    away_no,
    uid,
    status: overdue ? 'overdue' : 'active',
    leave_ordinal,
    reminder_text,
    started_at: iso(away.started_at),
    deadline_at: iso(away.deadline_at),
    overdue_at: overdue ? iso(away.deadline_at) : null,
    returned_at: isoOrNull(away.ended_at),
    resolution,
    version,
  };
}

/** Whether people are on the mic, signing up, or at rest. */
export function hallState({ store, clock }: Service, groupNo: string): string {
  const now = clock.now();
  const serving = roundAt(store, groupNo, now);
  // A running round with at least one place settles it, even if people can sign up for the next
  // one at the same time. An empty running round falls through to the check below.
  if (serving && placesOf(store, serving.cycle_id).length) return 'QUEUEING';
  // Either round may be open for signing up. Opening time is included and closing time is not: for
  // 18:00 to 19:50, 18:00 is SCHEDULING and 19:50 is RESTING. A missing round counts as not open.
  const open = [serving, nextRound(store, groupNo, now)].some((round) => {
    const times = round && roundTimes(store, round);
    return times && times.open <= now && now < times.close;
  });
  return open ? 'SCHEDULING' : 'RESTING';
}
