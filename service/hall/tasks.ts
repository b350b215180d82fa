/*
 * Keeps what members owe for their places in a lineup and what has been passed for it. Values are
 * counted in whole hundredths and turned into text only for pages and facts. Passing, by oneself
 * or with help, runs through `record`, which spreads a value over tasks, stores which task got how
 * much and adds a fact. Taking back a record uses those stored parts to undo exactly that. Writes
 * first compare the version the page sent, then change rows, and tell the group last.
 */
import { formatHundredths, parseHundredths } from '../../src/base/Utils/hundredths.ts';
import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import { FactSource } from '../../src/hall/core/records/dataCenter.ts';
import type { HallMyTasks, HallTaskProgressRecord } from '../../src/hall/core/records/runtime.ts';
import { isPaidFor } from '../finance/periods.ts';
import { Refusal } from '../http/Refusal.ts';
import { expectVersion } from '../http/versions.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { denied, invalid, missing } from './access.ts';
import { TASK_METRIC } from './defaults.ts';
import { addFact, micMetrics, revokeFact } from './facts.ts';
import { nextRound, roundAt } from './lookups.ts';
import { beijingDay, dayStart, iso, type Round } from './rounds.ts';
import { hallRows, type Progress, type Task } from './rows.ts';
import { tell } from './signals.ts';
import { permissionsIn } from './views.ts';

const PAGE = 20;

/**
 * What a place owes. An existing task grows instead: what was done for it counts on. So does what somebody has passed
 * for a place of this round that was given up, or they would be paid for it as often as they leave and come back.
 */
export function addTask(service: Service, uid: string, round: Round, value: string, existing = ''): string {
  // Returns the id of the row that was written. A reused row keeps its id, `done` and time but
  // gets the new value and `uid`: with 500 done, a new value of 800 leaves 300 to pass, while a
  // new value of 400 is completed at once.
  const { store, clock } = service;
  const { tasks, by } = hallRows(store);
  const { cycle_id, occurrence } = round;
  const { group_no } = occurrence;
  // Records that were taken back don't count here, so a given-up task is found again only while an
  // active record of this member still has a part in it.
  const passed = progressOf(store, group_no, uid)
    .filter(({ status }) => status === 'active')
    .flatMap(({ parts }) => parts.map(([taskID]) => taskID));
  const isGivenUp = (task: Task) =>
    task.status === 'void' && task.cycle_id === cycle_id && passed.includes(task.task_id);
  // The task named by the caller wins. The search among given-up ones is for a place that comes
  // without a task.
  const known = tasks.get(existing) ?? by.tasks.of(group_no).find(isGivenUp);
  const version = String(store.next());
  const { task_id = `task_${version}`, done = 0, at = clock.now() } = known ?? {};
  const hundredths = parseHundredths(value) ?? 0;
  const status = done > 0 && done >= hundredths ? 'completed' : 'pending';
  tasks.put(task_id, { task_id, group_no, uid, cycle_id, version, value: hundredths, done, at, status });
  tasksChanged(service, group_no, uid);
  return task_id;
}

/** Also one that was done: taking back what was passed for it must not make it owed again. */
export function dropTask(service: Service, taskID: string): void {
  // `done` stays on the void row, which is what lets `addTask` pick it up again. Dropping a task
  // twice changes nothing.
  const { tasks } = hallRows(service.store);
  const task = tasks.get(taskID);
  if (!task || task.status === 'void') return;
  tasks.patch(taskID, { status: 'void', version: String(service.store.next()) });
  tasksChanged(service, task.group_no, task.uid);
}

/** A value passed at one of them counts for all, so they share a version. */
export function tasksChanged({ store }: Service, groupNo: string, uid: string): void {
  const { visitors } = hallRows(store);
  const key = `${groupNo}|${uid}`;
  const tasks_version = String(store.next());
  // A patch leaves `entered_at` alone. A new row needs it filled in, because `firstEntry` trusts
  // the row over the membership from then on.
  if (visitors.get(key)) visitors.patch(key, { tasks_version });
  else
    visitors.put(key, { group_no: groupNo, uid, entered_at: firstEntry(store, groupNo, uid), tasks_version });
}

/** When somebody first came into the group: joining again later doesn't make a newcomer. */
export function firstEntry(store: Store, groupNo: string, uid: string): number {
  const joined = store.member(groupNo, uid)?.created_at ?? 0;
  // The membership counts in seconds, the row in milliseconds. Without either the answer is 0.
  return hallRows(store).visitors.get(`${groupNo}|${uid}`)?.entered_at ?? joined * 1_000;
}

const pendingOf = (store: Store, groupNo: string, uid: string) =>
  hallRows(store)
    .by.tasks.of(groupNo)
    .filter((task) => task.uid === uid && task.status === 'pending');

/**
 * In hundredths: 200 done of 500 and nothing done of 300 leave 600. An empty list gives 0.
 */
const remaining = (tasks: Task[]) => tasks.reduce((sum, { value, done }) => sum + value - done, 0);

function progressOf(store: Store, groupNo: string, uid: string): Progress[] {
  // Newest first, which paging relies on. Versions are compared as numbers because as text "10"
  // would come before "9".
  return hallRows(store)
    .by.progress.of(`${groupNo}|${uid}`)
    .sort((a, b) => b.at - a.at || Number(b.version) - Number(a.version));
}

/** A task may have gone to somebody else, together with its place: they must not owe again what was passed. */
const isHandedOn = (store: Store, { parts, uid }: Progress) =>
  parts.some(([taskID]) => {
    const task = hallRows(store).tasks.get(taskID);
    return task && task.status !== 'void' && task.uid !== uid;
  });

/** Passed again on another day it would be paid a second time. */
const isPaid = (store: Store, { group_no, uid, at }: Progress) =>
  isPaidFor(store, group_no, uid, TASK_METRIC, at);

function progressView(store: Store, progress: Progress): HallTaskProgressRecord {
  const { progress_id, version, record_kind, value, status, at } = progress;
  // The same conditions that `revokeProgress` enforces. A change to one needs the other, or pages
  // offer a removal that is then refused.
  const removable =
    record_kind === 'self_progress' &&
    status !== 'revoked' &&
    !isHandedOn(store, progress) &&
    !isPaid(store, progress);
  const task_value = formatHundredths(value);
  return { progress_id, version, record_kind, task_value, created_at: iso(at), removable, status };
}

export function progressPage(store: Store, groupNo: string, uid: string, cursor = '', limit = PAGE) {
  const all = progressOf(store, groupNo, uid);
  // The cursor is the id of the last record already shown, so the page starts one after it. An
  // unknown cursor gives -1 + 1 = 0 and starts from the top again.
  const start = cursor ? all.findIndex(({ progress_id }) => progress_id === cursor) + 1 : 0;
  const items = all.slice(start, start + limit);
  const has_more = start + limit < all.length;
  const next_cursor = has_more ? items.at(-1)!.progress_id : '';
  return { group_no: groupNo, items: items.map((one) => progressView(store, one)), next_cursor, has_more };
}

export function myTasks({ store, clock }: Service, groupNo: string, uid: string): HallMyTasks {
  // Days are whole numbers, so Monday is today less the days since: for day 6, a Wednesday, (6 +
  // 3) % 7 is 2 and Monday is day 4.
  const today = beijingDay(clock.now());
  // Day 0 was a Thursday.
  const monday = today - ((today + 3) % 7);
  // Sums records by when they were passed, help from others included. Revoked ones drop out of the
  // totals.
  const since = (day: number) =>
    progressOf(store, groupNo, uid)
      .filter(({ at, status }) => at >= dayStart(day) && status === 'active')
      .reduce((sum, { value }) => sum + value, 0);
  const page = progressPage(store, groupNo, uid);
  return {
    tasks_version: hallRows(store).visitors.get(`${groupNo}|${uid}`)?.tasks_version ?? '1',
    summary: {
      remaining_total: formatHundredths(remaining(pendingOf(store, groupNo, uid))),
      today_total: formatHundredths(since(today)),
      week_total: formatHundredths(since(monday)),
    },
    progress_records: page.items,
    progress_records_next_cursor: page.next_cursor,
    progress_records_has_more: page.has_more,
  };
}

const stale = (msg: string) => new Refusal(msg, 409, { code: HallErrorCode.runtimeConflict });

/** Passes value at one's own tasks, the oldest first. */
export function passTasks(
  service: Service,
  groupNo: string,
  uid: string,
  sent: unknown,
  version: unknown,
): void {
  const { store } = service;
  // Read the same way as for the page, so somebody without a row is compared with the same '1'
  // that the page was given.
  const { tasks_version } = myTasks(service, groupNo, uid);
  expectVersion({ version: tasks_version }, version, HallErrorCode.runtimeConflict);
  const tasks = pendingOf(store, groupNo, uid).sort((a, b) => a.at - b.at);
  // Must come before `record`, which would store a larger value in full although the tasks can't
  // take it all. With nothing pending the limit is 0.
  const value = valueUpTo(sent, remaining(tasks));
  record(service, groupNo, uid, 'self_progress', value, tasks);
}

/** Somebody who runs the hall passes value for a member. */
export function helpTask(
  service: Service,
  groupNo: string,
  uid: string,
  taskID: string,
  sent: unknown,
  version: unknown,
): void {
  const { store, clock } = service;
  const task = hallRows(store).tasks.get(taskID);
  // Covers an unknown id too, so a task of another group looks no different from one that doesn't
  // exist.
  if (task?.group_no !== groupNo) throw missing('任务不存在');
  const now = clock.now();
  const serving = roundAt(store, groupNo, now);
  const next = nextRound(store, groupNo, now);
  // Hosts may help with tasks of the round they host: a task of the next round asks for that
  // round's hosts, and any other for those on now. Without such a round only a role in the group
  // counts.
  const hosts = (next?.cycle_id === task.cycle_id ? next : serving)?.occurrence.host_uids ?? [];
  if (!permissionsIn(store, uid, groupNo, hosts).can_help_task) throw denied('当前账号没有帮助过任务的权限');
  // Here the version is the task's own, not the shared `tasks_version`, since just one task is
  // touched.
  expectVersion(task, version, HallErrorCode.runtimeConflict);
  if (task.status !== 'pending') throw stale('任务已完成或已作废');
  record(service, groupNo, task.uid, 'task_help', valueUpTo(sent, remaining([task])), [task]);
}

function valueUpTo(sent: unknown, most: number): number {
  const value = typeof sent === 'string' ? parseHundredths(sent) : null;
  if (value === null) throw invalid('请输入大于 0 且最多两位小数的任务值');
  if (value > most) throw invalid('任务值不能超过剩余任务');
  return value;
}

function record(
  service: Service,
  groupNo: string,
  uid: string,
  record_kind: Progress['record_kind'],
  value: number,
  tasks: Task[],
): void {
  const { store, clock } = service;
  const rows = hallRows(store);
  const parts: Progress['parts'] = [];
  let left = value;
  // Fills the tasks in the given order: 700 over tasks lacking 500 and 300 gives parts of 500 and
  // 200, and the second stays pending with 100 left. Once nothing is left, later tasks aren't
  // touched.
  for (const task of tasks) {
    const part = Math.min(left, task.value - task.done);
    if (part <= 0) break;
    left -= part;
    parts.push([task.task_id, part]);
    change(service, task, task.done + part);
  }
  const version = String(store.next());
  const progress_id = `progress_${version}`;
  const at = clock.now();
  const progress = { progress_id, group_no: groupNo, uid, version, record_kind, value, parts, at };
  rows.progress.put(progress_id, { ...progress, status: 'active' });
  const amount = formatHundredths(value);
  // The fact carries the id of the record, by which `revokeProgress` finds it again, and the same
  // time.
  const fact = { record_id: progress_id, uid, metric: micMetrics.task_completed, at };
  const source = { source_type: FactSource.task, source_id: progress_id };
  addFact(service, groupNo, { ...fact, ...source, raw_value: amount, numeric_value: amount });
  tasksChanged(service, groupNo, uid);
  tell(service, groupNo, 'hallTaskUpdated');
}

function change({ store }: Service, task: Task, done: number): void {
  // Works in both directions: taking 200 back from a completed 500 makes it pending again with 300
  // done. A void task stays void, so that it isn't owed again.
  const status = task.status === 'void' ? 'void' : done >= task.value ? 'completed' : 'pending';
  hallRows(store).tasks.patch(task.task_id, { done, status, version: String(store.next()) });
}

/** Takes back one's own record: the tasks have their value again. */
export function revokeProgress(
  service: Service,
  groupNo: string,
  uid: string,
  id: string,
  version: unknown,
): void {
  const { store } = service;
  const rows = hallRows(store);
  const progress = rows.progress.get(id);
  // A record of somebody else gets the same answer as an unknown id. All checks come before the
  // first write, so a refusal leaves everything as it was.
  if (progress?.uid !== uid || progress.group_no !== groupNo) throw missing('任务记录不存在');
  expectVersion(progress, version, HallErrorCode.runtimeConflict);
  if (progress.record_kind !== 'self_progress') throw denied('帮过记录不能移除');
  if (progress.status === 'revoked') throw stale('任务记录已移除');
  if (isHandedOn(store, progress)) throw denied('任务已随麦序转给其他成员，该记录不能移除');
  if (isPaid(store, progress)) throw stale('这条任务记录已计入结算，请联系管理员更正');
  // Each task loses just the part this record gave it. Tasks without a row are passed over.
  for (const [taskID, part] of progress.parts) {
    const task = rows.tasks.get(taskID);
    if (task) change(service, task, task.done - part);
  }
  // The row stays, marked as revoked: it is still listed, and a second attempt is refused by its
  // status.
  rows.progress.patch(id, { status: 'revoked', version: String(store.next()) });
  revokeFact(store, id);
  tasksChanged(service, groupNo, uid);
  tell(service, groupNo, 'hallTaskUpdated');
}
