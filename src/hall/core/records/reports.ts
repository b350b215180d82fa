import type { HallBased, Instant, NamedMember, Version } from './common';
import type { HallStatisticMethod } from './settings';

/** What the runtime context says about reports. */
export interface HallReportSubmissionContext {
  available: boolean;
  write_available: boolean;
  /** 2 in the protocol of today. */
  schema_version: number;
  /** Names the round that a report belongs to; changes with it. */
  report_runtime_token: string;
  can_create_for_members: boolean;
  can_view_all: boolean;
  hall_running: boolean;
}

/** Some services send as a number what reads like one. */
export type ReportedValue = string | number | null;

export interface ReportSubmission {
  report_id: string;
  version: Version;
  status: string;
  statistic_type_id: string;
  statistic_name: string;
  statistic_method: HallStatisticMethod;
  report_type?: string;
  value?: ReportedValue;
  raw_value?: ReportedValue;
  numeric_value?: ReportedValue;
  text_value?: ReportedValue;
  content?: ReportedValue;
  member_uids: string[];
  member_profiles: NamedMember[];
  images: { asset_id: string }[];
  available_actions: string[];
  created_at: Instant;
}

export interface ReportSubmissionRequest {
  statistic_type_id: string;
  statistic_type_version: Version;
  value: string;
  member_uids: string[];
  image_asset_ids: string[];
  runtime_context: { schema_version: number; report_runtime_token: string };
}

export interface ReportRevocation {
  expected_version: Version;
  reason: string;
}

/** A report of the old form: all_mic, lights_out or black_mic. */
export interface LegacyReport {
  report_id: string;
  report_no: string;
  uid: string;
  display_name: string;
  report_type: string;
  status: string;
  report_count: number;
  reported_at: Instant;
  deadline_at?: Instant | null;
  returned_at?: Instant | null;
  version: Version;
}

/** Returning needs the version alone, revoking a reason, correcting everything. */
export interface LegacyReportChange {
  report_version: Version;
  reason?: string;
  report_type?: string;
  report_count?: number;
}

export interface LegacyReportQuery {
  scope: string;
  target_uid?: string;
  status?: string;
  report_type?: string;
  gear_id?: string;
  start_at?: Instant;
  end_at?: Instant;
  cursor?: string;
  limit?: number;
}

export interface ReportFeedQuery {
  cursor?: string;
  limit?: number;
  statistic_type_id?: string;
  legacy_report_type?: string;
  keyword?: string;
}

/** One entry of the common list: `submission` or `legacy`, as `source` says. */
export interface ReportFeedItem {
  record_id: string;
  source: string;
  sort_at: Instant;
  submission?: ReportSubmission;
  /** With some services the next two stand inside of it. */
  legacy?: LegacyReport & Pick<ReportFeedItem, 'legacy_report_type' | 'available_actions'>;
  legacy_report_type?: string;
  available_actions?: string[];
}

export interface HallAwaySession {
  away_id: string;
  /** Number to show of a leave that an old report stands for, else "". */
  away_no: string;
  uid: string;
  status: 'active' | 'overdue';
  /** 1 for the first leave of the day. */
  leave_ordinal: number;
  reminder_text: string;
  started_at: Instant;
  deadline_at: Instant;
  overdue_at: Instant | null;
  returned_at: Instant | null;
  resolution: string;
  version: Version;
}

export type HallGearType = 'normal' | 'overnight';

/** The hours that a hall opens every day; minutes of the day, 24:00 being 0. */
export interface HallGearPlan {
  gear_type: HallGearType;
  start_minute: number;
  end_minute: number;
  host_uids: string[];
  fixed_member_uids: string[];
}

export interface HallGearSchedule extends HallGearPlan {
  schedule_id: string;
  version: Version;
}

/** Hours that aren't named stay as they are. */
export type HallGearChange = HallBased &
  Partial<HallGearPlan> &
  Pick<HallGearPlan, 'host_uids' | 'fixed_member_uids'>;

export interface BatchQueueEntry {
  group_no: string;
  cycle_id: string;
  expected_version: Version;
  entry_kind: string;
  task_value: string;
}

export interface BatchReport {
  group_no: string;
  report_type: string;
}

export interface BatchAwaySession {
  group_no: string;
  expected_occurrence_id: string;
  cycle_id: string;
  membership_id: string;
  membership_version: Version;
}

export interface BatchResultItem {
  group_no: string;
  success: boolean;
  retryable: boolean;
  code?: string;
  message?: string;
}
