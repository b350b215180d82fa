import type { CursorPage, DecimalText, Instant, NamedMember, Version } from './common';
import type { HallAwaySession, HallReportSubmissionContext } from './reports';

/** What the reader may do in a hall. */
export interface HallRuntimePermissions {
  role: string;
  is_current_host: boolean;
  can_view_queue: boolean;
  can_queue_self: boolean;
  can_manage_queue: boolean;
  can_fight: boolean;
  can_help_task: boolean;
  can_view_all_reports: boolean;
  can_manage_top_cards: boolean;
  can_manage_hosts: boolean;
}

export interface HallLeaveCapability {
  enabled: boolean;
  can_leave: boolean;
  /** "feature_disabled", "hall_not_running", "already_away", "occurrence_host", "membership_required" or "". */
  disabled_reason: string;
  hall_running: boolean;
  reminder_text: string;
  return_minutes: number;
}

/** GET overview. `hall_enabled` is false for a group whose lineup mode is off, and for every ordinary group. */
export interface HallRuntimeOverview {
  hall_enabled: boolean;
  server_time: Instant;
  permissions: HallRuntimePermissions;
  leave_capability?: HallLeaveCapability;
  active_leave?: HallActiveLeave | null;
  active_away?: HallAwaySession | null;
  active_report?: HallActiveReport | null;
  current_gear?: HallGear | null;
  next_gear?: HallGear | null;
}

/** The reader's own leave, whichever record keeps it. */
export interface HallActiveLeave {
  status: string;
  /** "away" or "legacy_report". */
  source: string;
  resource_id: string;
  uid: string;
  leave_ordinal: number;
  reminder_text?: string;
  started_at: Instant;
  deadline_at: Instant;
  overdue_at?: Instant | null;
  resolution?: string;
  version: Version;
}

/** A leave that is kept as a report of the old form. */
export interface HallActiveReport {
  status: string;
  report_id: string;
  report_no: string;
  uid: string;
  reported_at: Instant;
  deadline_at: Instant;
  returned_at?: Instant | null;
  version: Version;
}

export interface HallGearSlot {
  slot_id?: string;
  slot_index: number;
  planned_start_at: Instant;
  planned_end_at: Instant;
}

/** A scheduled time of hosting. Its `version` changes with hosts and times only, never with a sign-up. */
export interface HallGear {
  session_id: string;
  gear_id?: string;
  version: Version;
  state: string;
  planned_start_at: Instant;
  planned_end_at: Instant;
  normal_queue_deadline_at?: Instant | null;
  insert_deadline_at?: Instant | null;
  repair_queue_deadline_at?: Instant | null;
  queue_version: Version;
  max_member_count: number;
  hosts: NamedMember[];
  slots: HallGearSlot[];
  entries: HallGearEntry[];
}

/** A place of the lineup in the form of older services. */
export interface HallGearEntry {
  entry_id: string;
  entry_no: string;
  uid: string;
  display_name: string;
  operator_uid?: string;
  queue_type: string;
  source_type?: string;
  state: string;
  position: number;
  task_value?: DecimalText;
  top_card_type?: string;
  version: Version;
  task?: HallTask | null;
  created_at?: Instant;
}

/** GET runtime-context. The fields after `report_submission` are the form of older services. */
export interface HallCycleRuntimeContext {
  server_time: Instant;
  /** Present, be it null, in the form of today; a context without both keys has the older form. */
  serving_binding?: HallRuntimeBinding | null;
  booking_binding?: HallRuntimeBinding | null;
  supplemental_bindings?: HallRuntimeBinding[];
  public_appearances?: HallPublicAppearance[];
  public_appearance_cache_valid_until?: Instant;
  report_submission?: HallReportSubmissionContext;
  schedule?: HallRuntimeSchedule | null;
  occurrence?: HallOccurrence | null;
  serving_segment?: HallSegment | null;
  booking_segment?: HallSegment | null;
  serving_cycle?: HallQueueCycle | null;
  booking_cycle?: HallQueueCycle | null;
}

/** How somebody is dressed for everyone; `appearance` is read by the decorations. */
export interface HallPublicAppearance {
  subject_uid: string;
  category: string;
  appearance: unknown;
}

export interface HallRuntimeSchedule {
  schedule_id: string;
}

export interface HallOccurrence {
  occurrence_id: string;
  schedule_id: string;
  version: Version;
  hosts: NamedMember[];
  state: string;
}

/** One hour of an occurrence; `segment_index` counts from 1. */
export interface HallSegment {
  segment_id: string;
  segment_index: number;
  occurrence_id: string;
  planned_start_at: Instant;
  planned_end_at: Instant;
}

/** A round of the lineup with the hour that it serves. */
export interface HallRuntimeBinding {
  schedule?: HallRuntimeSchedule | null;
  occurrence?: HallOccurrence | null;
  segment?: HallSegment | null;
  cycle?: HallQueueCycle | null;
}

/** One round of the mic lineup. */
export interface HallQueueCycle {
  cycle_id: string;
  /** scheduled, collecting, locked, serving, settled, closed, completed, expired or cancelled, in any case. */
  state: string;
  /** Sent back as `expected_version` by every write of the lineup. */
  queue_version: Version;
  max_member_count: number;
  collection_open_at: Instant;
  collection_close_at: Instant;
  insert_enabled?: boolean;
  insert_deadline_at?: Instant | null;
  repair_task_at?: Instant | null;
  /** Null: the round has no time of repair. */
  repair_close_at?: Instant | null;
  late_repair_task_value: DecimalText;
  coverage_start_at: Instant;
  coverage_end_at: Instant;
  task_update_deadline_at?: Instant | null;
  stop_task_update_after_deadline?: boolean;
  normal_cancel_policy: HallCancelPolicy;
  task_cancel_policy: HallCancelPolicy;
  normal_cancel_deadline_at?: Instant | null;
  task_cancel_deadline_at?: Instant | null;
  task_options: HallTaskOption[];
  features: HallCycleFeatures;
  permissions: HallRuntimePermissions;
  memberships: HallQueueMembership[];
  standby_memberships: HallQueueMembership[];
}

export type HallCancelPolicy = 'never' | 'until_cycle_end' | 'before_collection_close';

export interface HallCycleFeatures {
  fight_enabled: boolean;
  /** Whoever is displaced moves to the standby list. */
  queue_delay_enabled: boolean;
  bought_slots?: HallBoughtSlotRule[];
}

export type HallBoughtSlot = 'buy8' | 'buy9';

export interface HallBoughtSlotRule {
  slot: HallBoughtSlot;
  /** The least task value that may buy it. */
  min_value: DecimalText;
  deadline_at: Instant;
}

/** A task value to choose; a higher `sort_order` is a stronger tier. */
export interface HallTaskOption {
  key: string;
  name: string;
  value: DecimalText;
  sort_order: number;
  enabled: boolean;
}

export interface HallTask {
  task_id: string;
  version: Version;
  status: string;
  task_value: DecimalText;
  completed_value: DecimalText;
}

/** An away as the lineup shows it at its place. */
export interface HallMembershipAway {
  status: string;
  away_no: string;
  version: Version;
  replace_disabled_reason?: string;
}

/** One place of a round, regular or standing by. */
export interface HallQueueMembership {
  membership_id: string;
  membership_no: string;
  cycle_id: string;
  uid: string;
  display_name: string;
  operator_uid?: string;
  /** normal, task, repair or fixed. */
  entry_kind: string;
  /** top_card, fight, insert, proxy, transfer … */
  source_kind: string;
  /** eligible, standby, serving, or one that no longer holds a place. */
  state: string;
  /** Counts from 1. */
  position: number;
  task_key?: string;
  task_priority?: number | null;
  task_value?: DecimalText;
  task?: HallTask | null;
  /** The kind of the card, such as "newcomer", never the id of its type. */
  top_card_type?: string;
  bought_slot?: HallBoughtSlot | '';
  is_serving: boolean;
  away?: HallMembershipAway | null;
  version: Version;
  joined_at?: Instant;
  left_at?: Instant | null;
  standby_at?: Instant | null;
}

/** The answer of an insertion, a fight and a bought place. */
export interface HallPlaceOutcome {
  /** "joined": a free place was taken and nobody displaced. */
  outcome: string;
  target_membership?: HallQueueMembership | null;
}

export interface HallTaskProgressRecord {
  progress_id: string;
  version: Version;
  record_kind: 'self_progress' | 'task_help';
  task_value: DecimalText;
  created_at: Instant;
  removable: boolean;
  status: string;
}

/** GET tasks/mine. */
export interface HallMyTasks {
  tasks_version: Version;
  summary: { remaining_total: DecimalText; today_total: DecimalText; week_total: DecimalText };
  progress_records: HallTaskProgressRecord[];
  progress_records_next_cursor?: string;
  progress_records_has_more?: boolean;
}

export interface HallTaskProgressPage extends CursorPage<HallTaskProgressRecord> {
  group_no: string;
}

export interface HallTopCard {
  card_id: string;
  version: Version;
  owner_uid: string;
  display_name: string;
  top_type_id: string;
  top_type_name: string;
  appearance: string;
  /** "available", "used", "expired" … */
  status: string;
  usable?: boolean;
  unavailable_reason?: string;
  /** A year 9999 stands for "never". */
  expires_at: Instant;
}

export interface HallTopCardGrant {
  owner_uid: string;
  top_type_id: string;
  count: number;
  permanent: boolean;
  expires_at: Instant;
}

export interface HallConversationMetadataRequest {
  group_nos: string[];
}

/** What the list of conversations shows of a group. */
export interface HallConversationMetadataItem {
  group_no: string;
  platform_name?: string;
  platform_room_id?: string;
  guild_name?: string;
  guild_verified?: boolean;
  verification_state?: string;
  /** "QUEUEING", "SCHEDULING", "RESTING", or "" for a group that never was a hall. */
  hall_state?: string;
}
