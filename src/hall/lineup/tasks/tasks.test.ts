/*
 * Checks which tasks are offered for help, which preset values go with them, how a task value is
 * shown, and how a further page of records joins those already there. Rounds and places come from
 * the shared samples, and `task` builds the task to put in them. Unless a test overrides it, that
 * task is pending with 3.50 of 5.00 done, so 1.50 is left.
 */
import { expect, test } from 'vitest';
import type { HallTask } from '../../core/records/runtime';
import { DEFAULT_HALL_CYCLE_PERMISSIONS } from '../../core/runtime/lineup';
import { binding, contextOf, place, round } from '../rules/samples';
import { collectPendingHelpTasks, formatTaskValueDisplay, helpPresets } from './helpTasks';
import { withPage } from './RecordPages';

const permissions = { ...DEFAULT_HALL_CYCLE_PERMISSIONS, can_help_task: true };
const task = (task_id: string, more: Partial<HallTask> = {}): HallTask => ({
  task_id,
  version: '1',
  status: 'pending',
  task_value: '5.00',
  completed_value: '3.50',
  ...more,
});

test('tasks to help with: the round now served first, each once', () => {
  // Only the first place can count: the second task is completed, and the third place has none.
  const memberships = [
    place('a', 1, { task: task('1') }),
    place('b', 2, { task: task('2', { status: 'completed' }) }),
    place('c', 3),
  ];
  const serving = round({ permissions, memberships });
  const next = round({ cycle_id: 'c2', permissions, memberships: [place('a', 1, { task: task('3') })] });
  const labels = (...rounds: [typeof serving, typeof next]) =>
    collectPendingHelpTasks(contextOf(binding(rounds[0]), binding(rounds[1]))).map(
      ({ key, bindingLabel }) => `${key} ${bindingLabel}`,
    );
  expect(labels(serving, next)).toEqual(['c1:1:1 当前服务场次', 'c2:3:1 下一排麦场次']);
  // One round in both roles brings the same task id twice; the serving role is searched first, so
  // its label stays.
  expect(labels(serving, serving)).toEqual(['c1:1:1 当前服务场次']);
  expect(labels(round({ memberships }), next)).toEqual(['c2:3:1 下一排麦场次']);
});

test('values to help with never exceed what is left', () => {
  // 150 hundredths are left: of the presets 50 and 100 fit, and 150 itself joins them as the last
  // choice.
  expect(helpPresets(place('a', 1, { task: task('1') }))).toEqual(['0.5', '1', '1.5']);
  expect(helpPresets(place('a', 1, { task: task('1', { completed_value: '5' }) }))).toEqual([]);
});

test.each([
  ['5.00', '5.0'],
  ['5.50', '5.5'],
  ['5.25', '5.25'],
  ['', ''],
  ['待定', '待定'],
])('a task value of %j is shown as %j', (value, shown) => {
  expect(formatTaskValueDisplay(value)).toBe(shown);
});

test('a page of records is added once, and one that leads back is refused', () => {
  const record = (progress_id: string) => ({
    progress_id,
    version: '1',
    record_kind: 'self_progress' as const,
    task_value: '1',
    created_at: '',
    removable: true,
    status: '',
  });
  const start = { records: [record('1')], cursor: 'a', hasMore: true, seen: [] };
  const page = { group_no: 'g', items: [record('1'), record('2')], next_cursor: 'b', has_more: true };
  const next = withPage(start, page, 'g');
  expect(next.records.map(({ progress_id }) => progress_id)).toEqual(['1', '2']);
  // The cursor 'a' was the one `start` stood at, so accepting it again would send the paging round
  // in a circle. A page of another group must not mix in either.
  for (const broken of [{ next_cursor: 'a' }, { next_cursor: '' }, { items: [] }, { group_no: 'other' }]) {
    expect(() => withPage(next, { ...page, next_cursor: 'c', ...broken }, 'g')).toThrow('记录分页异常');
  }
  expect(withPage(next, { ...page, next_cursor: '', has_more: false }, 'g').hasMore).toBe(false);
});
