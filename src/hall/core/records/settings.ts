import type { DecimalText, Instant, Version } from './common';

/** GET settings. */
export interface HallGroupSettings {
  /** Version of the record as a whole. */
  config_version: Version;
  /** The options that belong to it. */
  options_version: Version;
  updated_at: Instant;
  permissions: HallSettingsPermissions;
  queue_mode: HallQueueMode;
  queue: HallQueueSettings;
  top_card: HallTopCardSettings;
  report: HallReportSettings;
}

export interface HallSettingsPermissions {
  can_edit_public_setting: boolean;
  can_toggle_queue_mode: boolean;
  can_edit_queue: boolean;
  can_edit_top_card: boolean;
  can_edit_report: boolean;
  can_copy_queue: boolean;
}

export interface HallQueueModeChange {
  enabled: boolean;
}

export interface HallQueueMode extends HallQueueModeChange {
  version: Version;
}

export interface HallQueueSettings {
  version: Version;
  publish_insert: HallPublishInsertRules;
  repair_queue: HallRepairQueueRules;
  other: HallOtherQueueRules;
}

export type HallQueueRuleGroup = 'publish_insert' | 'repair_queue' | 'other';

/** A write names one field of one group; the service merges it in. */
export type HallQueueChanges = {
  [Group in HallQueueRuleGroup]?: Partial<HallQueueSettings[Group]>;
};

export interface HallTaskAssignment {
  schema_version: 1;
  items: HallTaskAssignmentItem[];
}

export interface HallTaskAssignmentItem {
  key: string;
  /** The value as people read it, such as "2.5". */
  name: string;
  value: DecimalText;
  enabled: boolean;
  sort_order: number;
}

/** How much an insertion must offer at least. */
export type HallInsertType =
  'min_task_value' | 'max_task_value' | 'double_min_task_value' | 'min_task_plus_task_value' | 'none';

export interface HallPublishInsertRules {
  fight_enabled: boolean;
  task_assignment: HallTaskAssignment;
  mention_all_on_publish: boolean;
  /** Minute of the hour before the round at which sign-up opens. */
  publish_start_minute: number;
  /** How long sign-up stays open: a duration in minutes, despite its name. */
  publish_end_minute: number;
  insert_enabled: boolean;
  /** Counted from the opening. */
  insert_deadline_minute: number;
  insert_type: HallInsertType;
  task_value: DecimalText;
  insert_min_value: DecimalText;
  stop_task_update_after_deadline: boolean;
  task_accumulation_enabled: boolean;
}

/** Minutes here count from the start of the round's hour. */
export interface HallRepairQueueRules {
  task_cancel_minute: number;
  normal_cancel_minute: number;
  queue_delay_enabled: boolean;
  queue_size: number;
  speed_priority_enabled: boolean;
  speed_priority_count: number;
  speed_priority_task_value: DecimalText;
  random_speed_pick_enabled: boolean;
  repair_limit_enabled: boolean;
  repair_deadline_minute: number;
  overdue_repair_task_value: DecimalText;
}

export interface HallOtherQueueRules {
  continuous_queue_enabled: boolean;
  task_continuous_enabled: boolean;
  normal_continuous_enabled: boolean;
  buy8_enabled: boolean;
  buy8_deadline_minute: number;
  buy8_min_value: DecimalText;
  buy9_enabled: boolean;
  buy9_deadline_minute: number;
  buy9_min_value: DecimalText;
  substitution_enabled: boolean;
  queue_transfer_enabled: boolean;
  report_return_enabled: boolean;
  report_return_minutes: number;
  report_concurrent_limit: number;
  report_per_user_limit: number;
  report_reminder_text: string;
  report_auto_cancel_enabled: boolean;
}

export interface HallTopCardSettings {
  version: Version;
  total_limit: number;
  grant_enabled: boolean;
  refund_unused: boolean;
  types: HallTopCardType[];
}

/** What a write of a top-card type may name. */
export interface HallTopCardTypeFields {
  name: string;
  appearance: string;
  /** "" is the default skin. */
  effect_skin_id: string;
  /** The most cards of this type that count in one round. */
  amount: number;
  weight: DecimalText;
  valid_days: number;
  enabled: boolean;
  sort_order: number;
}

export interface HallTopCardType extends HallTopCardTypeFields {
  type_id: string;
  version: Version;
  effect_skin_release_version?: Version;
}

export interface HallReportSettings {
  version: Version;
  statistic_types: HallStatisticType[];
}

export type HallStatisticMethod = 'numeric_sum' | 'group_sum' | 'text';

export interface HallStatisticTypeFields {
  name: string;
  method: HallStatisticMethod;
  /** "cny", "point", "count", "record", or "" while nobody has confirmed one. */
  business_unit: string;
  collect_screenshot: boolean;
  enabled: boolean;
}

export interface HallStatisticType extends HallStatisticTypeFields {
  type_id: string;
  version: Version;
  /** "system": managed by the service. */
  source?: string;
  read_only?: boolean;
  reportable?: boolean;
  sort_order?: number;
}

/** GET settings/public: the fields that concern whoever enters or leaves. */
export interface HallPublicFields {
  member_join_notice_enabled: boolean;
  welcome_text: string;
  member_leave_notice_enabled: boolean;
  member_leave_notice_text?: string;
}

export interface HallPublicSetting extends HallPublicFields {
  version: Version;
  permissions: { can_edit_public_setting: boolean };
}

export interface HallNumberRange {
  min: number;
  max: number;
  step: number;
}

export interface HallLengthRange {
  min_length: number;
  max_length: number;
}

export interface HallDecimalRange {
  min: DecimalText;
  max: DecimalText;
  step: DecimalText;
}

/** GET settings/options: what a group may use, and the bounds of each field. */
export interface HallSettingsOptions {
  options_version: Version;
  capabilities: HallCapabilities;
  /** A child is shown only while its parent switch is on; both are paths such as "queue.other.buy8_enabled". */
  dependencies: { parent: string; children: string[] }[];
  numbers: Record<
    | 'minute'
    | 'queue_size'
    | 'speed_priority_count'
    | 'report_return_minutes'
    | 'report_concurrent_limit'
    | 'report_per_user_limit'
    | 'top_total_limit',
    HallNumberRange & { unit: string }
  > &
    Record<'top_type_amount' | 'top_type_valid_days' | 'sort_order', HallNumberRange> & {
      decimal: HallDecimalRange;
    };
  text: Record<
    | 'welcome_text'
    | 'member_leave_notice_text'
    | 'report_reminder_text'
    | 'statistic_type_name'
    | 'top_type_name',
    HallLengthRange
  >;
  enums: { insert_type: HallInsertType[]; statistic_method: HallStatisticMethod[] };
  task_assignment: { max_items: number; max_bytes: number; value: { min: DecimalText; max: DecimalText } };
  child_resources: Record<'statistic_types' | 'top_card_types', { max_items: number }>;
}

export interface HallCapabilities {
  write_enabled: boolean;
  /** Without it clients ignore the commands about settings. */
  cmd_enabled: boolean;
  mode_enable_enabled: boolean;
  copy_enabled: boolean;
  top_card_types: boolean;
  statistic_types: boolean;
  queue_continuity_enabled: boolean;
  queue_speed_priority_enabled: boolean;
  queue_bought_slot_enabled: boolean;
  queue_bought_slot_billing_enabled: boolean;
}

/** The answer of a section's write: that section with the versions that it raised. */
export type HallSectionUpdate<Section extends 'queue_mode' | 'queue' | 'top_card' | 'report'> = Pick<
  HallGroupSettings,
  'config_version' | 'updated_at' | Section
>;

/** A group whose lineup rules may be copied. */
export interface HallManagedGroup {
  group_no: string;
  name: string;
  avatar?: string;
  queue_version: Version;
}

export interface HallQueueCopy {
  source_group_no: string;
  source_version: Version;
  target_base_version: Version;
  rule_groups: string[];
}

export interface HallTopCardSkin {
  skin_id: string;
  name: string;
  description: string;
  schema_version: number;
  status: string;
  is_free: boolean;
  release_version: Version;
  mode: 'static' | 'pag';
  cover: { url: string };
  fallback: { url: string };
  use_effect: HallSkinEffect | null;
  queue_effect: null;
}

export interface HallSkinEffect {
  engine: 'pag';
  effect_id: string;
  width: number;
  height: number;
  duration_ms: number;
}

export interface HallTopCardSkinPage {
  items: HallTopCardSkin[];
  total: number;
  page_size: number;
}
