import type { Version } from '../../src/hall/core/records/common.ts';
import type { DataCenterRecord, SettledMetric } from '../../src/hall/core/records/dataCenter.ts';
import type { HallBoughtSlot } from '../../src/hall/core/records/runtime.ts';
import type {
  HallOtherQueueRules,
  HallPublicFields,
  HallPublishInsertRules,
  HallQueueMode,
  HallRepairQueueRules,
  HallStatisticType,
  HallTaskAssignment,
  HallTopCardSettings,
  HallTopCardType,
} from '../../src/hall/core/records/settings.ts';
import { perStore } from '../store/perStore.ts';
import { defaultHall } from './defaults.ts';

/** Rows of the halls. Times are milliseconds, values whole hundredths, versions digits as text. */

/** The settings of a group. One without a row has the defaults. */
export interface Hall {
  group_no: string;
  config_version: Version;
  updated_at: number;
  mode: HallQueueMode;
  queue_version: Version;
  /** The task values are long and have a row of their own. */
  publish_insert: Omit<HallPublishInsertRules, 'task_assignment'>;
  repair_queue: HallRepairQueueRules;
  other: HallOtherQueueRules;
  top_card: Omit<HallTopCardSettings, 'types'>;
  report_version: Version;
  public: HallPublicFields & { version: Version };
}

export interface TopType extends HallTopCardType {
  group_no: string;
  /** Of a built-in type: "newcomer", "charm" and so on. */
  kind: string;
}

export interface StatisticType extends HallStatisticType {
  group_no: string;
}

/** Hosting at the same time every day. Minutes are those of the day in Beijing. */
export interface Schedule {
  schedule_id: string;
  group_no: string;
  version: Version;
  gear_type: 'normal' | 'overnight';
  start_minute: number;
  /** At or before the start: on the next day. */
  end_minute: number;
  host_uids: string[];
  fixed_member_uids: string[];
  /** Nothing that begins earlier follows from it. */
  since: number;
}

/** One day of a schedule. It has a row once the schedule is about to change, and keeps its hours. */
export interface Occurrence {
  occurrence_id: string;
  schedule_id: string;
  group_no: string;
  version: Version;
  start: number;
  end: number;
  /** Its hours before this one never were. */
  since: number;
  host_uids: string[];
  fixed_member_uids: string[];
}

/** A round that something has happened to; all others follow from schedule and rules. */
export interface Cycle {
  cycle_id: string;
  group_no: string;
  start: number;
  queue_version: Version;
  /** By how much sign-up was put off, when it began anew. */
  shift: number;
  opened: boolean;
}

export interface Place {
  membership_id: string;
  /** A short number for people. */
  membership_no: string;
  cycle_id: string;
  group_no: string;
  uid: string;
  operator_uid: string;
  entry_kind: 'normal' | 'task' | 'repair' | 'fixed';
  source_kind: string;
  /** "eligible", "standby", or how it ended. */
  state: string;
  position: number;
  /** Of its top card, in hundredths: the heavier stands higher. */
  weight: number;
  version: Version;
  task_key: string;
  task_value: string;
  task_id: string;
  card_id: string;
  top_card_type: string;
  bought_slot: HallBoughtSlot | '';
  joined_at: number;
  left_at: number;
  standby_at: number;
}

export interface Task {
  task_id: string;
  group_no: string;
  uid: string;
  cycle_id: string;
  version: Version;
  status: 'pending' | 'completed' | 'void';
  value: number;
  done: number;
  at: number;
}

/** Value passed at one time, and the tasks that it went to. */
export interface Progress {
  progress_id: string;
  group_no: string;
  uid: string;
  version: Version;
  record_kind: 'self_progress' | 'task_help';
  value: number;
  parts: [task: string, value: number][];
  status: 'active' | 'revoked';
  at: number;
}

export interface Card {
  card_id: string;
  group_no: string;
  version: Version;
  owner_uid: string;
  top_type_id: string;
  top_type_name: string;
  appearance: string;
  status: 'available' | 'used';
  /** 0: never. */
  expires_at: number;
  used_at: number;
  at: number;
}

export interface Away {
  away_id: string;
  away_no: string;
  group_no: string;
  uid: string;
  cycle_id: string;
  membership_id: string;
  version: Version;
  leave_ordinal: number;
  reminder_text: string;
  started_at: number;
  deadline_at: number;
  /** 0 while away. */
  ended_at: number;
  /** "returned", "replaced", "cancelled" or "cycle_ended". */
  resolution: string;
}

export interface Thanks {
  id: string;
  group_no: string;
  by: string;
  target_uid: string;
  title: string;
  today_waves: string;
  week_waves: string;
  remarks: string;
  created_at: number;
  expires_at: number;
  status: 'pending' | 'activated';
}

/** What somebody has in one hall. */
export interface Visitor {
  group_no: string;
  uid: string;
  /** Of the first entry: joining again doesn't change it. */
  entered_at: number;
  tasks_version: Version;
}

/** A record of the data centre, with names and units as they were when it arose. */
export type Fact = Omit<DataCenterRecord, 'last_correction'> &
  Record<
    | 'group_no'
    | 'metric_name_snapshot'
    | 'metric_unit_snapshot'
    | 'business_unit_snapshot'
    | 'numeric_value'
    | 'text_value',
    string
  >;

/** Who counts for an hour of service. */
export interface HallHour {
  group_no: string;
  slot_id: string;
  cycle_id: string;
  start: number;
  end: number;
  revision: Version;
  entries: HourEntry[];
}

export interface HourEntry {
  uid: string;
  metric_key: SettledMetric;
  included: boolean;
  /** A correction has decided it. */
  overridden: boolean;
  /** Absent for somebody whom a correction added. */
  settled?: true;
}

/** How far a hall has lived: whatever was due by then is done. */
export interface HallClock {
  at: number;
}

class HallRows {
  readonly places = new Groups<Place>();
  readonly tasks = new Groups<Task>();
  readonly facts = new Groups<Fact>();
  readonly hours = new Groups<HallHour>();
  readonly progress = new Groups<Progress>();
  readonly schedules = new Groups<Schedule>();
  readonly occurrences = new Groups<Occurrence>();
  readonly topTypes = new Groups<TopType>();
  readonly statisticTypes = new Groups<StatisticType>();
  readonly cards = new Groups<Card>();
  readonly aways = new Groups<Away>();
  /** The halls in which somebody has ever done what counts. */
  readonly hallsOfPeople = new Map<string, Set<string>>();

  noteHall({ uid, group_no }: Fact): void {
    const halls = this.hallsOfPeople.get(uid);
    if (halls) halls.add(group_no);
    else this.hallsOfPeople.set(uid, new Set([group_no]));
  }
}

/** Rows by what they belong to, such as the places of a round. */
export class Groups<T> {
  private readonly rows = new Map<string, Map<string, T>>();

  of(key: string): T[] {
    return [...(this.rows.get(key)?.values() ?? [])];
  }

  *entries(): Generator<[string, T[]]> {
    for (const key of this.rows.keys()) yield [key, this.of(key)];
  }

  readonly watch =
    (keyOf: (row: T) => string) =>
    (next: T | undefined, before: T | undefined, key: string): void => {
      const group = keyOf((next ?? before) as T);
      const rows = this.rows.get(group) ?? new Map<string, T>();
      if (next) this.rows.set(group, rows.set(key, next));
      else rows.delete(key);
    };
}

export const hallRows = perStore((store) => {
  const by = new HallRows();
  const groupNo = (row: { group_no: string }) => row.group_no;
  const watchFacts = by.facts.watch(groupNo);
  return {
    halls: store.table<Hall>('halls', undefined, defaultHall('')),
    taskValues: store.table<HallTaskAssignment>('hallTaskValues'),
    topTypes: store.table<TopType>('hallTopTypes', by.topTypes.watch(groupNo)),
    statisticTypes: store.table<StatisticType>('hallStatisticTypes', by.statisticTypes.watch(groupNo)),
    schedules: store.table<Schedule>('hallSchedules', by.schedules.watch(groupNo)),
    occurrences: store.table<Occurrence>('hallOccurrences', by.occurrences.watch(groupNo)),
    cycles: store.table<Cycle>('hallCycles'),
    places: store.table<Place>(
      'hallPlaces',
      by.places.watch(({ cycle_id }) => cycle_id),
    ),
    tasks: store.table<Task>('hallTasks', by.tasks.watch(groupNo)),
    progress: store.table<Progress>(
      'hallProgress',
      by.progress.watch(({ group_no, uid }) => `${group_no}|${uid}`),
    ),
    cards: store.table<Card>('hallCards', by.cards.watch(groupNo)),
    aways: store.table<Away>('hallAways', by.aways.watch(groupNo)),
    thanks: store.table<Thanks>('hallThanks'),
    visitors: store.table<Visitor>('hallVisitors'),
    facts: store.table<Fact>('hallFacts', (next, before, key) => {
      watchFacts(next, before, key);
      if (next && !before) by.noteHall(next);
    }),
    hours: store.table<HallHour>('hallHours', by.hours.watch(groupNo)),
    clocks: store.table<HallClock>('hallClocks'),
    by,
  };
});
