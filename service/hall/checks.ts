/*
 * Turns what a client sends as hall settings into values fit to store, or throws a refusal with a
 * sentence for people. Limits come from `hallOptions`, and decimals end up as text with two
 * places, so equal amounts are equal strings. `checkedFields` handles a group of simple rules by
 * comparing it with the present one, while task values, top-card types and statistic types have
 * checks of their own. Nothing is stored here; callers save what is returned.
 */
import { parseHundredths } from '../../src/base/Utils/hundredths.ts';
import type {
  HallPublishInsertRules,
  HallStatisticTypeFields,
  HallTaskAssignment,
  HallTaskAssignmentItem,
  HallTopCardTypeFields,
} from '../../src/hall/core/records/settings.ts';
import { Fields } from '../http/fields.ts';
import { invalid } from './access.ts';
import { hallOptions } from './defaults.ts';
import type { StatisticType } from './rows.ts';

const { numbers, text, enums, task_assignment, child_resources } = hallOptions;

const { decimal: _decimal, ...wholeNumbers } = numbers;
/**
 * Looked up by field name. The entries below the spread win over any of the same name in it.
 */
const ranges: Record<string, { min: number; max: number }> = {
  ...wholeNumbers,
  publish_start_minute: { min: 0, max: 59 },
  publish_end_minute: { min: 1, max: 60 },
  insert_deadline_minute: { min: 1, max: 119 },
  repair_deadline_minute: { min: 0, max: 59 },
  total_limit: numbers.top_total_limit,
};
const lengths: Record<string, { min_length: number; max_length: number }> = text;

/**
 * 250 becomes `2.50`, and 500 becomes `5.00`.
 */
export const twoDecimals = (hundredths: number) => (hundredths / 100).toFixed(2);

/** The changes of one group of rules: each field must be known, and of the sort and size that it has. */
export function checkedFields<Group extends object>(changes: unknown, now: Group): Partial<Group> {
  const fields = new Fields(changes);
  const checked: Record<string, unknown> = {};
  // Walks through the fields that the group has now, not through those sent, so a name that the
  // group lacks never reaches the result. `version` is passed over, since clients don't set it.
  for (const [name, before] of Object.entries(now)) {
    if (name === 'version' || !fields.has(name)) continue;
    const value = fields.any(name);
    // The present value decides the sort: a number sent as text is refused, not converted.
    if (typeof value !== typeof before) throw invalid('设置内容不符合要求');
    // Text may come back in another form than it was sent: `2.5` for a decimal field is saved as
    // `2.50`.
    checked[name] = typeof value === 'string' ? checkedText(name, value) : value;
    if (typeof value === 'number') checkNumber(name, value);
  }
  if (!Object.keys(checked).length) throw invalid('没有可以保存的设置');
  return checked as Partial<Group>;
}

function checkNumber(name: string, value: number): void {
  // A field without a range of its own is held to the one for minutes, so a new numeric setting
  // with other bounds needs an entry in `ranges`.
  const { min, max } = ranges[name] ?? numbers.minute;
  if (!Number.isInteger(value) || value < min || value > max) {
    throw invalid(`请输入 ${min} 到 ${max} 之间的整数`);
  }
}

function checkedText(name: string, value: string): string {
  if (name === 'insert_type') {
    if (!(enums.insert_type as string[]).includes(value)) throw invalid('请选择插队类型');
    return value;
  }
  const length = lengths[name];
  // A text field with no known length is taken for a decimal. A new setting that holds free text
  // therefore needs its lengths in `hallOptions`.
  if (!length) return checkedValue(value);
  // Blanks around the text don't help to reach the minimum but do count towards the maximum, and
  // they are kept in what is returned.
  if (value.trim().length < length.min_length || value.length > length.max_length) {
    throw invalid(`文字应为 ${length.min_length} 到 ${length.max_length} 个字`);
  }
  return value;
}

export function checkedValue(value: unknown): string {
  // Only text is accepted: `"5"` gives `5.00`, while the number 5 is refused.
  const hundredths = typeof value === 'string' ? parseHundredths(value) : null;
  if (hundredths === null) throw invalid('请输入大于 0、最多两位小数的数值');
  return twoDecimals(hundredths);
}

/** Sign-up ends before the hour is over, and inserting after that, both counted from the opening. */
export function checkPublishTimes(rules: Omit<HallPublishInsertRules, 'task_assignment'>): void {
  const { publish_start_minute: start, publish_end_minute: duration, insert_deadline_minute: insert } = rules;
  // Stopping at 118 leaves room for inserting, which may end at 119 at the latest. A start at 50
  // with 60 minutes gives 110 and passes; 59 with 60 gives 119 and does not.
  if (start + duration > 118) throw invalid('报名截止时间超出本档，请缩短报名时长');
  // Both bounds matter only while inserting is enabled. With a start at 50 and 60 minutes of
  // sign-up, `insert` can be 61 to 69: 60 is no later than the sign-up, and 70 would reach 120.
  if (rules.insert_enabled && (insert <= duration || start + insert > 119)) {
    throw invalid('插队截止时间必须晚于报名截止，并在本档结束之前');
  }
}

export function checkedTaskValues(value: unknown): HallTaskAssignment {
  const list = new Fields<HallTaskAssignment>(value).any('items');
  if (!Array.isArray(list)) throw invalid('任务分值不符合要求');
  if (list.length > task_assignment.max_items) {
    throw invalid(`任务分值最多支持 ${task_assignment.max_items} 个`);
  }
  // Keys must differ within the list, while two items may share a name or a value.
  const keys = new Set<string>();
  const items = list.map((item, index) => {
    const fields = new Fields<HallTaskAssignmentItem>(item);
    const key = fields.text('key', undefined, 64);
    if (keys.has(key)) throw invalid('任务分值不能重复');
    keys.add(key);
    // An item without a name goes by its key, one without an order keeps its position in the list,
    // and only an explicit `false` disables it.
    return {
      key,
      name: fields.name('name', 64) || key,
      value: checkedValue(fields.any('value')),
      enabled: fields.any('enabled') !== false,
      sort_order: fields.int('sort_order', index),
    };
  });
  const checked: HallTaskAssignment = { schema_version: 1, items };
  if (JSON.stringify(checked).length > task_assignment.max_bytes) throw invalid('任务分值配置过长');
  return checked;
}

/** All fields of a top-card type; `weight` must be a task value, or the one that it has. */
export function checkedTopType(changes: unknown, weights: string[]): HallTopCardTypeFields {
  const fields = new Fields<HallTopCardTypeFields>(changes);
  const name = fields.name('name');
  const { min_length, max_length } = text.top_type_name;
  if (name.length < min_length || name.length > max_length) {
    throw invalid(`名称应为 ${min_length} 到 ${max_length} 个字`);
  }
  // Brought to two decimals before the comparison, so `2` matches a listed `2.00`. The entries of
  // `weights` must already have that form.
  const weight = checkedValue(fields.any('weight'));
  if (!weights.includes(weight)) throw invalid('权重需要是当前的任务分值之一');
  // No default is passed for these three, and each is held to its own range.
  const whole = (field: 'amount' | 'valid_days' | 'sort_order', range: { min: number; max: number }) => {
    const value = fields.int(field);
    if (value < range.min || value > range.max)
      throw invalid(`请输入 ${range.min} 到 ${range.max} 之间的整数`);
    return value;
  };
  return {
    name,
    appearance: fields.text('appearance', 'navy', 32),
    effect_skin_id: fields.text('effect_skin_id', '', 100),
    amount: whole('amount', numbers.top_type_amount),
    weight,
    valid_days: whole('valid_days', numbers.top_type_valid_days),
    enabled: fields.any('enabled') !== false,
    sort_order: whole('sort_order', numbers.sort_order),
  };
}

/** Names of the lineup's own statistics. */
const reserved = ['普通麦序', '主持麦序', '通宵麦序', '任务'];
/**
 * Names that differ only in case or spacing count as the same: ` Night  Shift ` and `night shift`
 * collide.
 */
const alike = (name: string) => name.trim().replace(/\s+/g, ' ').toLowerCase();
const isText = (method: string) => method === 'text';

export function checkedStatisticType(
  changes: unknown,
  others: StatisticType[],
  before?: StatisticType,
): HallStatisticTypeFields {
  const fields = new Fields<HallStatisticTypeFields>(changes);
  // A mere switch on or off takes all else from `before` and skips the checks below, so an item
  // can be disabled even if its name or unit would not pass today. Here only an explicit `true`
  // enables.
  if (before && fields.has('enabled') && !fields.has('name')) {
    const { name, method, business_unit, collect_screenshot } = before;
    return { name, method, business_unit, collect_screenshot, enabled: fields.any('enabled') === true };
  }
  const name = fields.name('name');
  const { min_length, max_length } = text.statistic_type_name;
  if (name.length < min_length || name.length > max_length) {
    throw invalid(`名称应为 ${min_length} 到 ${max_length} 个字`);
  }
  // `others` must not contain the item being edited, or it would collide with its own name.
  if ([...reserved, ...others.map((other) => other.name)].some((other) => alike(other) === alike(name))) {
    throw invalid('同一个群内的麦序/统计项名称不能重复');
  }
  const method = enums.statistic_method.find((one) => one === fields.any('method'));
  if (!method) throw invalid('请选择统计方式');
  // Methods that count can be exchanged for one another; only the step between counting and text
  // is closed, in both directions.
  if (before && isText(before.method) !== isText(method)) {
    throw invalid('已创建统计项不能切换数值/文本类别，请新建统计项');
  }
  const unit = fields.text('business_unit', '', 32);
  // Once a unit is set, each full edit has to send the same one again; leaving it out reads as
  // empty and is refused. An item that has none yet can still get one.
  if (before?.business_unit && before.business_unit !== unit) {
    throw invalid('业务单位已确认；如需修改请新建统计项');
  }
  const allowed = isText(method) ? ['record'] : ['cny', 'point', 'count'];
  // A unit outside the list passes only if the item already had it, so older items remain
  // editable.
  if (!allowed.includes(unit) && !(before && unit === before.business_unit)) throw invalid('请选择业务单位');
  return {
    name,
    method,
    business_unit: unit,
    collect_screenshot: fields.any('collect_screenshot') === true,
    enabled: fields.any('enabled') !== false,
  };
}

/**
 * To be called with the count before adding: with room for 20, a count of 19 passes and 20 is
 * refused.
 */
export function checkRoom(count: number, sort: keyof typeof child_resources): void {
  const { max_items } = child_resources[sort];
  if (count >= max_items) throw invalid(`最多添加 ${max_items} 项`);
}
