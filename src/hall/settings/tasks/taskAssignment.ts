/*
 * Turns the stored task values into one line of text and back, and offers ready lists in the same
 * form. Parsing stops at the first fault and then returns an empty list, so `error` must be looked
 * at before the list is used.
 */
import type { HallPublishInsertRules, HallSettingsOptions } from '../../core/records/settings';
import { formatTaskValueNumber } from '../../core/runtime/lineup';
import { formatTwoDecimals } from '../kit/rules';

export type TaskAssignment = HallPublishInsertRules['task_assignment'];

/**
 * Shared by all failed results, so nobody may change it in place.
 */
const empty: TaskAssignment = { schema_version: 1, items: [] };

/** The list as managers write it: "1.0<2.0<3.0". */
export function taskAssignmentText({ items }: TaskAssignment): string {
  return items
    .toSorted((a, b) => a.sort_order - b.sort_order)
    .map(({ value }) => formatTaskValueNumber(Number(value)))
    .join('<');
}

/** Where a line may end: after a value, and not inside it. Nobody sees it. */
export const withLineBreaks = (text: string) => text.replaceAll('<', '<\u200b');

/** Each step from itself up to 100. */
export const taskPresets = [50, 100, 20].map((step) => {
  // Steps are in hundredths: 50 gives 10,000 / 50 = 200 values, from 0.5 to 100.
  const values = Array.from({ length: 10_000 / step }, (_, index) =>
    formatTaskValueNumber(((index + 1) * step) / 100),
  );
  return { text: values.join('<'), caption: `${values.slice(0, 12).join('<')}...` };
});

/** Reads such a text; `error` says what is wrong with it. */
export function parseTaskAssignment(
  text: string,
  { task_assignment: limits }: Pick<HallSettingsOptions, 'task_assignment'>,
): { assignment: TaskAssignment; error: string } {
  const wrong = (error: string) => ({ assignment: empty, error });
  // Separators at the ends or in a row leave empty pieces, which are dropped; a blank text is thus
  // a valid, empty list.
  const pieces = text.split(/[<＜,，、\s\u200b]+/).filter(Boolean);
  if (pieces.length > limits.max_items) return wrong(`任务分值最多支持 ${limits.max_items} 个`);
  const [min, max] = [Number(limits.value.min), Number(limits.value.max)];
  const items: TaskAssignment['items'] = [];
  let previous = -1;
  for (const [index, piece] of pieces.entries()) {
    if (!/^(0|[1-9]\d*)(\.\d{1,2})?$/.test(piece)) return wrong(`“${piece}”不是有效分值，最多保留两位小数`);
    const number = Number(piece);
    if (number < min || number > max) {
      return wrong(`任务分值必须在 ${formatTaskValueNumber(min)} 到 ${formatTaskValueNumber(max)} 之间`);
    }
    // Compared as whole numbers, since 0.29 * 100 is slightly less than 29 in floating point.
    const hundredths = Math.round(number * 100);
    if (hundredths <= previous) return wrong('任务分值必须从小到大排列，且不能重复');
    previous = hundredths;
    const value = formatTwoDecimals(piece);
    items.push({
      key: `score_${value.replace('.', '_')}`,
      name: formatTaskValueNumber(number),
      value,
      enabled: true,
      sort_order: index,
    });
  }
  const assignment: TaskAssignment = { schema_version: 1, items };
  if (JSON.stringify(assignment).length > limits.max_bytes) {
    return wrong(`任务分值配置不能超过 ${limits.max_bytes} 字节`);
  }
  return { assignment, error: '' };
}
