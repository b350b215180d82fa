import type { CursorPage, DecimalText, Instant, NamedMember, Pagination, Version } from './common';

export type DataScope = 'mine' | 'all';

/** A hall whose facts or money the reader may see. */
export interface DataCenterGroup {
  group_no: string;
  name?: string | null;
  role?: 'owner' | 'manager' | 'other';
  permissions?: { allowed_scopes: DataScope[] };
  /** The reader is no longer in it, and only finds there what was counted until then. */
  left?: true;
}

/** What produces facts. */
export const FactSource = {
  settledHour: 'hall.queue-segment.settle',
  report: 'hall.report_submission.create',
  task: 'hall.task.progress',
  manual: 'hall.data_center.manual.create',
} as const;

export interface MetricDefinition {
  key: string;
  column_id?: string;
  name: string;
  unit?: string;
  /** "cny", "point", "count", "record" or another one. */
  business_unit?: string;
  method?: string;
  /** "text", else the metric is a number. */
  value_type?: string;
  source?: string;
  /** "inactive" for one that was switched off. */
  status?: string;
  snapshot_status?: string;
  /** Where the benefit rules take its values from. */
  authority_profile?: string;
}

/** The filter of all reads; `endAt` is exclusive. */
export interface DataCenterQuery {
  scope?: DataScope;
  targetUid?: string;
  hostUids?: string[];
  gearId?: string;
  slotId?: string;
  periodKey?: string;
  keyword?: string;
  metricKeys?: string[];
  startAt?: Instant;
  endAt?: Instant;
  page?: number;
  cursor?: string;
  includeRevoked?: boolean;
  limit?: number;
}

/** The same as it travels: lists of facts have cursors, tables have pages. */
export interface DataCenterParam {
  scope: DataScope;
  target_uid?: string;
  host_uids?: string;
  gear_id?: string;
  slot_id?: string;
  period_key?: string;
  keyword?: string;
  metric_keys?: string;
  start_at?: Instant;
  end_at?: Instant;
  page?: number;
  cursor?: string;
  include_revoked?: boolean;
  limit?: number;
}

export interface DataCenterMetricValue {
  column_id?: string;
  key: string;
  numeric_value?: DecimalText;
  record_count?: DecimalText;
}

/** Whom something counts for, with a name if the service knows one. */
export interface CountedMember {
  uid: string;
  display_name?: string | null;
}

export interface DataCenterRow extends CountedMember {
  metrics: DataCenterMetricValue[];
  /** Daily details only. */
  period?: { key: string; label: string; slot_id?: string };
}

export interface DataCenterStatisticCard {
  column_id?: string;
  key: string;
  name: string;
  unit?: string;
  status?: string;
  snapshot_status?: string;
  current_value: DecimalText;
  comparable: boolean;
  change_percent?: DecimalText | null;
  /** "up", "down" or another word for no change. */
  change_direction?: string;
}

/** The answer of summaries and daily details. */
export interface DataCenterTable {
  items: DataCenterRow[];
  pagination: Pick<Pagination, 'total' | 'limit'>;
  permissions: { can_view_member_identity: boolean };
  metric_definitions: MetricDefinition[];
  overview?: { statistic_cards?: DataCenterStatisticCard[]; cards?: DataCenterStatisticCard[] };
  query?: { start_at: Instant; end_at: Instant };
}

/** One fact, with names and units as they were when it arose. */
export interface DataCenterRecord extends CountedMember {
  record_id: string;
  metric_key: string;
  metric_name_snapshot?: string | null;
  metric_unit_snapshot?: string | null;
  business_unit_snapshot?: string | null;
  snapshot_status?: string;
  original_keyword?: string;
  normalized_keyword?: string;
  statistic_method: string;
  raw_value: string;
  numeric_value?: DecimalText | null;
  /** For texts only. */
  text_value?: string | null;
  occurred_at: Instant;
  revoked: boolean;
  revision: Version;
  source_type: string;
  source_id: string;
  gear_id?: string;
  slot_id?: string;
  business_date: string;
  period_key: string;
  primary_host_uid?: string;
  secondary_host_uid?: string;
  config_version?: Version;
  last_correction?: {
    type: string;
    reason: string;
    previous_revision: Version;
    new_revision: Version;
    created_at: Instant;
  } | null;
}

export type DataCenterRecordPage = CursorPage<DataCenterRecord>;

export interface NewDataCenterRecord {
  uid: string;
  metric_key: string;
  value: string;
  reason: string;
  /** With the zone of Beijing, "…+08:00". */
  occurred_at: Instant;
}

export interface RecordRevocation {
  expected_revision: Version;
  reason: string;
}

export interface RecordReplacement extends RecordRevocation {
  value: string;
}

export interface RecordCorrection {
  correction_id: string;
  created_at: Instant;
  actor_uid: string;
  type: 'manual_create' | 'manual_replace' | 'manual_revoke' | 'replace' | 'revoke' | 'transfer';
  reason: string;
  previous_snapshot?: Record<string, unknown> | null;
  new_snapshot?: Record<string, unknown> | null;
}

export type SettledMetric = 'normal_mic' | 'host_mic';

/** An hour of service after its settlement: who counts for it. */
export interface SettledHour {
  start_at: Instant;
  end_at: Instant;
  revision: Version;
  entries: (CountedMember & { metric_key: SettledMetric; included: boolean; overridden: boolean })[];
}

export interface SettledHourChange {
  uid: string;
  metric_key: SettledMetric;
  action: 'include' | 'exclude' | 'reset';
}

export interface SettledHourCorrection {
  base_revision: Version;
  reason: string;
  changes: SettledHourChange[];
}

export interface SettledHourRevision {
  revision: Version;
  created_at: Instant;
  actor_uid: string;
  reason: string;
  changes: SettledHourChange[];
}

/** A gear of the filter, with whoever hosted it. */
export interface DataCenterGearOption {
  gear_id: string;
  hosts: NamedMember[];
}
