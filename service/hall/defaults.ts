/*
 * Supplies what a hall starts out with: its settings, task values, types of top card and the
 * statistic for tasks, along with the options that tell pages which limits and dependencies hold.
 * The functions that take a group number build new objects at each call, while the task values and
 * the options are made once on loading and shared by all who import them. The ids of the built-in
 * types are computed from group and kind, so nothing has to be stored to find them again. A
 * default should stay within the ranges given in the options.
 */
import { createHash } from 'node:crypto';
import type {
  HallSettingsOptions,
  HallTaskAssignment,
  HallTopCardTypeFields,
} from '../../src/hall/core/records/settings.ts';
import type { Hall, StatisticType, TopType } from './rows.ts';

/** Raised with every change of the options below, or pages go on with those that they know. */
export const OPTIONS_VERSION = '1';
/**
 * Versions are strings and are compared with the base_version of a write, so a fresh record is
 * first changed against this value.
 */
export const FIRST_VERSION = '1';

/**
 * Lineup mode starts switched off. The sections publish_insert, repair_queue and other have no
 * version of their own and go by queue_version, while mode, top card, report and public each carry
 * one. Amounts are strings with two decimals, whereas minutes and counts are plain numbers.
 */
export function defaultHall(group_no: string): Hall {
  return {
    group_no,
    config_version: FIRST_VERSION,
    updated_at: 0,
    mode: { enabled: false, version: FIRST_VERSION },
    queue_version: FIRST_VERSION,
    publish_insert: {
      fight_enabled: true,
      mention_all_on_publish: false,
      publish_start_minute: 0,
      publish_end_minute: 50,
      insert_enabled: true,
      insert_deadline_minute: 60,
      insert_type: 'min_task_value',
      task_value: '1.00',
      insert_min_value: '1.00',
      stop_task_update_after_deadline: false,
      task_accumulation_enabled: true,
    },
    repair_queue: {
      task_cancel_minute: 10,
      normal_cancel_minute: 10,
      queue_delay_enabled: true,
      queue_size: 8,
      speed_priority_enabled: false,
      speed_priority_count: 2,
      speed_priority_task_value: '5.00',
      random_speed_pick_enabled: false,
      repair_limit_enabled: false,
      repair_deadline_minute: 10,
      overdue_repair_task_value: '1.00',
    },
    other: {
      continuous_queue_enabled: false,
      task_continuous_enabled: true,
      normal_continuous_enabled: false,
      buy8_enabled: false,
      buy8_deadline_minute: 10,
      buy8_min_value: '10.00',
      buy9_enabled: false,
      buy9_deadline_minute: 10,
      buy9_min_value: '20.00',
      substitution_enabled: true,
      queue_transfer_enabled: true,
      report_return_enabled: true,
      report_return_minutes: 15,
      report_concurrent_limit: 2,
      report_per_user_limit: 3,
      report_reminder_text: '离场请先和主持说一声，按时回来',
      report_auto_cancel_enabled: false,
    },
    top_card: { version: FIRST_VERSION, total_limit: 3, grant_enabled: true, refund_unused: true },
    report_version: FIRST_VERSION,
    public: {
      version: FIRST_VERSION,
      member_join_notice_enabled: false,
      welcome_text: '',
      member_leave_notice_enabled: false,
      member_leave_notice_text: '',
    },
  };
}

/**
 * The position in the list becomes the sort order. Values that agree to two decimals get the same
 * key, so the caller has to pass distinct ones.
 */
export function taskValuesOf(values: number[]): HallTaskAssignment {
  return {
    schema_version: 1,
    items: values.map((value, sort_order) => {
      // The text serves three ends: 2.5 becomes the value 2.50, the key score_2_50 and the name
      // 2.5. Only one closing zero is cut from the name, so 10 is shown as 10.0.
      const text = value.toFixed(2);
      return {
        key: `score_${text.replace('.', '_')}`,
        name: text.replace(/0$/, ''),
        value: text,
        enabled: true,
        sort_order,
      };
    }),
  };
}

/**
 * Keys run from score_1_00 to score_20_00. This is one shared object, so whoever wants to alter it
 * for a single hall needs a copy.
 */
export const defaultTaskValues = taskValuesOf([1, 2, 5, 10, 20]);

/**
 * Days stand before amount, and as both are numbers a swap would pass the type check. The order of
 * the rows is the sort order; the kind goes into the id, so renaming one gives its type a new id
 * in every hall.
 */
const kinds: [kind: string, name: string, weight: string, days: number, amount: number][] = [
  ['newcomer', '新人置顶', '10.00', 7, 1],
  ['charm', '魅力置顶', '20.00', 30, 2],
  ['lights_out', '收光置顶', '10.00', 7, 1],
  ['all_mic', '全麦置顶', '10.00', 7, 1],
  ['daily_rank', '日榜置顶', '5.00', 3, 1],
  ['weekly_rank', '周榜置顶', '20.00', 7, 1],
  ['active', '活跃置顶', '5.00', 3, 2],
];

/** Pages work out the same ids, to know which type is which kind. */
export function builtInTypeID(groupNo: string, kind: string): string {
  // The first 32 hex digits are half of the SHA-256 hash. The bar keeps group and kind apart in
  // the hashed text, and any change to this format breaks the match with the ids that pages work
  // out.
  return `top_default_${createHash('sha256').update(`${groupNo}|${kind}`).digest('hex').slice(0, 32)}`;
}

export function defaultTopTypes(group_no: string): TopType[] {
  return kinds.map(([kind, name, weight, valid_days, amount], sort_order) => {
    const fields: HallTopCardTypeFields = {
      name,
      appearance: 'navy',
      effect_skin_id: kind === 'newcomer' ? 'builtin_newcomer_light_1' : '',
      amount,
      weight,
      valid_days,
      enabled: true,
      sort_order,
    };
    // Name, weight and position play no part in the id, so they can change without the type
    // becoming another one.
    const type_id = builtInTypeID(group_no, kind);
    return { ...fields, type_id, group_no, kind, version: FIRST_VERSION, effect_skin_release_version: '1' };
  });
}

/**
 * Both the id of the statistic below and the metric_key of the facts about completed tasks.
 */
export const TASK_METRIC = 'task_completed';

/** Counted by the service itself: nobody edits or reports it. */
export function taskStatistic(group_no: string): StatisticType {
  // The sort order lies above the 9999 that the options allow, so in ascending order this one
  // comes after all types that keep to the limit.
  return {
    group_no,
    type_id: TASK_METRIC,
    version: FIRST_VERSION,
    name: '任务',
    method: 'numeric_sum',
    business_unit: 'point',
    collect_screenshot: false,
    enabled: true,
    source: 'system',
    read_only: true,
    reportable: false,
    sort_order: 10_000,
  };
}

const range = (min: number, max: number, unit: string) => ({ min, max, step: 1, unit });
const length = (min_length: number, max_length: number) => ({ min_length, max_length });
/**
 * Writes out full paths: queue.other with buy8_enabled gives the parent queue.other.buy8_enabled,
 * and its children get the same prefix.
 */
const under = (group: string, parent: string, children: string[]) => ({
  parent: `${group}.${parent}`,
  children: children.map((child) => `${group}.${child}`),
});

/**
 * The paths under dependencies put queue before sections that lie at the top level of the hall's
 * record. A renamed setting has to be renamed here as well, since these are plain strings that no
 * type ties to the fields.
 */
export const hallOptions: HallSettingsOptions = {
  options_version: OPTIONS_VERSION,
  capabilities: {
    write_enabled: true,
    cmd_enabled: true,
    mode_enable_enabled: true,
    copy_enabled: true,
    top_card_types: true,
    statistic_types: true,
    queue_continuity_enabled: true,
    queue_speed_priority_enabled: true,
    queue_bought_slot_enabled: true,
    queue_bought_slot_billing_enabled: false,
  },
  dependencies: [
    under('queue.publish_insert', 'insert_enabled', [
      'insert_deadline_minute',
      'insert_type',
      'insert_min_value',
    ]),
    under('queue.repair_queue', 'speed_priority_enabled', [
      'speed_priority_count',
      'speed_priority_task_value',
      'random_speed_pick_enabled',
    ]),
    under('queue.repair_queue', 'repair_limit_enabled', [
      'repair_deadline_minute',
      'overdue_repair_task_value',
    ]),
    under('queue.other', 'continuous_queue_enabled', [
      'task_continuous_enabled',
      'normal_continuous_enabled',
    ]),
    under('queue.other', 'buy8_enabled', ['buy8_deadline_minute', 'buy8_min_value']),
    under('queue.other', 'buy9_enabled', ['buy9_deadline_minute', 'buy9_min_value']),
    under('queue.other', 'report_return_enabled', [
      'report_return_minutes',
      'report_concurrent_limit',
      'report_per_user_limit',
      'report_reminder_text',
      'report_auto_cancel_enabled',
    ]),
    under('public', 'member_join_notice_enabled', ['welcome_text']),
    under('public', 'member_leave_notice_enabled', ['member_leave_notice_text']),
  ],
  numbers: {
    minute: range(0, 60, 'minute'),
    queue_size: range(1, 50, 'count'),
    speed_priority_count: range(1, 10, 'count'),
    report_return_minutes: range(1, 120, 'minute'),
    report_concurrent_limit: range(1, 20, 'count'),
    report_per_user_limit: range(1, 20, 'count'),
    top_total_limit: range(0, 50, 'count'),
    decimal: { min: '0.01', max: '99999999.99', step: '0.01' },
    top_type_amount: { min: 1, max: 50, step: 1 },
    top_type_valid_days: { min: 1, max: 365, step: 1 },
    sort_order: { min: 0, max: 9999, step: 1 },
  },
  text: {
    welcome_text: length(0, 200),
    member_leave_notice_text: length(0, 200),
    report_reminder_text: length(1, 200),
    statistic_type_name: length(1, 20),
    top_type_name: length(1, 20),
  },
  enums: {
    insert_type: ['max_task_value', 'min_task_value', 'double_min_task_value', 'min_task_plus_task_value'],
    statistic_method: ['numeric_sum', 'group_sum', 'text'],
  },
  task_assignment: { max_items: 500, max_bytes: 65_536, value: { min: '0.01', max: '99999999.99' } },
  child_resources: { statistic_types: { max_items: 30 }, top_card_types: { max_items: 30 } },
};
