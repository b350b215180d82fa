/*
 * Decides what a batch action may do in each hall and holds the helpers that its views and models
 * share. The queue and leaving checks read the hall's state and turn it into a verdict, while
 * reporting needs no read. Each check ends in a row with an input to send, a reason for refusing,
 * or an error when reading failed. checkHalls runs a check over all targets and keeps their order.
 * Inputs are later cut into chunks, and successful results are announced by a window event.
 */
import type { HallBatchAction } from '../../base/Hall/HallEvents';
import { formatBeijingDateTime } from '../../base/Utils/beijingTime';
import type { HallApiClient } from '../core/api/HallApiClient';
import { HallApiError } from '../core/api/HallApiError';
import type {
  BatchAwaySession,
  BatchQueueEntry,
  BatchReport,
  BatchResultItem,
} from '../core/records/reports';
import type { HallCycleRuntimeContext, HallRuntimeOverview } from '../core/records/runtime';
import { resolveActiveAway } from '../core/runtime/away';
import { pickHallBinding } from '../core/runtime/bindings';
import { readRuntimeContext } from '../core/runtime/readContext';
import { HALL_BATCH_COMPLETED_EVENT, type HallBatchCompleted } from '../core/signals';

export type BatchTarget = HallBatchAction['targets'][number];
export type BatchActionKind = HallBatchAction['action'];

const CHECKS_AT_ONCE = 5;
/** Less than a check waits for its answer. */
const SILENCE_MS = 10_000;
export const CHUNK_SIZE = 20;

export const BATCH_REPORT_TYPES = [
  { value: 'all_mic', label: '全麦' },
  { value: 'lights_out', label: '收光' },
  { value: 'black_mic', label: '黑麦' },
];

export const batchReportLabel = (type: string) =>
  BATCH_REPORT_TYPES.find(({ value }) => value === type)?.label ?? type;

/** What one hall allows: something to send, or why not, or that nobody could tell. */
export interface BatchPreflight<Input = BatchQueueEntry | BatchReport | BatchAwaySession> {
  target: BatchTarget;
  input?: Input;
  reason: string;
  error: string;
  description: string;
}

export function dedupeBatchTargets(targets: unknown): BatchTarget[] {
  const found = new Map<string, BatchTarget>();
  // Anything that isn't an array counts as empty. The first entry for a number wins, and numbers
  // are compared after trimming, so " 1" and "1" are one hall.
  for (const { groupNo, name, avatar } of Array.isArray(targets) ? (targets as BatchTarget[]) : []) {
    const no = groupNo.trim();
    if (no && !found.has(no)) found.set(no, { groupNo: no, name: name.trim() || no, avatar });
  }
  return [...found.values()];
}

/**
 * Looks at all halls, at a few at a time. The dialog is locked meanwhile: on a line that swallows everything the first
 * ones speak for the rest.
 */
export async function checkHalls<Row extends BatchPreflight>(
  targets: BatchTarget[],
  check: (target: BatchTarget) => Promise<Row>,
): Promise<Row[]> {
  const rows: Row[] = new Array(targets.length);
  // The workers share this one iterator, so each hall is taken by one worker, and whoever is free
  // takes the next. Rows are stored by index, so slow answers don't upset the order.
  const left = targets.entries();
  let heard = performance.now();
  let failed: Row | undefined;
  const worker = async () => {
    for (const [index, target] of left) {
      // Dead means that some hall has failed and more than 10 seconds have passed since the last
      // good answer, or since the start. If the first five of 45 fail after 12 seconds, the other
      // 40 copy that failure without asking.
      const isDead = failed && performance.now() - heard > SILENCE_MS;
      const row = isDead ? { ...failed!, target } : await check(target);
      if (row.error) failed = row;
      else heard = performance.now();
      rows[index] = row;
    }
  };
  await Promise.all(Array.from({ length: CHECKS_AT_ONCE }, worker));
  return rows;
}

export function chunkItems<Item>(items: Item[], size: number): Item[][] {
  // Rounding up keeps the remainder: 45 items by 20 give three chunks, the last with 5, and an
  // empty list gives none.
  return Array.from({ length: Math.ceil(items.length / size) }, (_, index) =>
    items.slice(index * size, (index + 1) * size),
  );
}

export function batchStatusErrorText(failure: unknown): string {
  return HallApiError.from(failure).msg || '排档状态读取失败';
}

type Verdict<Input> = { input: Input; description: string } | string;

async function preflight<Input>(
  target: BatchTarget,
  check: () => Promise<Verdict<Input>>,
): Promise<BatchPreflight<Input>> {
  const nothing = { target, reason: '', error: '', description: '' };
  try {
    const verdict = await check();
    return typeof verdict === 'string' ? { ...nothing, reason: verdict } : { ...nothing, ...verdict };
  } catch (failure) {
    // A failed read becomes a row of its own, so one hall that can't be read doesn't reject the
    // Promise.all in checkHalls for the others.
    return { ...nothing, error: batchStatusErrorText(failure) };
  }
}

type Repository = Pick<HallApiClient, 'getCycleRuntimeContext' | 'getRuntimeOverview'>;

export function preflightQueue(
  repository: Repository,
  target: BatchTarget,
  uid: string,
): Promise<BatchPreflight<BatchQueueEntry>> {
  return preflight(target, async () =>
    queueVerdict(target.groupNo, await readRuntimeContext(repository, target.groupNo), uid),
  );
}

export function preflightReport(
  target: BatchTarget,
  report_type: string,
): Promise<BatchPreflight<BatchReport>> {
  // Nothing is asked of the server here, so each target gets an input with the type it was given.
  return preflight(target, async () => ({
    input: { group_no: target.groupNo, report_type },
    description: `可报备 · ${batchReportLabel(report_type)}`,
  }));
}

export function preflightAway(
  repository: Repository,
  target: BatchTarget,
  uid: string,
): Promise<BatchPreflight<BatchAwaySession>> {
  const { groupNo } = target;
  return preflight(target, async () => {
    const [context, overview] = await Promise.all([
      readRuntimeContext(repository, groupNo),
      repository.getRuntimeOverview(groupNo),
    ]);
    // The hall's own refusal goes first; an empty one falls through to the search for the user's
    // place.
    return awayRefusal(overview) || awayVerdict(groupNo, context, uid);
  });
}

/** Whether the user can sign up for the next round of a hall. */
export function queueVerdict(
  group_no: string,
  context: HallCycleRuntimeContext | undefined,
  uid: string,
): Verdict<BatchQueueEntry> {
  const { cycle, segment } = pickHallBinding(context, 'booking') ?? {};
  if (!cycle) return '暂无可排的下一档麦序';
  const { can_queue_self, is_current_host } = cycle.permissions ?? {};
  // Being host is no refusal in itself: it just picks the wording once can_queue_self is missing.
  if (!can_queue_self) return is_current_host ? '该场次主持人无需排麦' : '没有自助排麦权限';
  const places = [...(cycle.memberships ?? []), ...(cycle.standby_memberships ?? [])];
  if (uid && places.some((place) => place.uid === uid)) return '已在该档麦序中';
  const [now, open, close] = timesOf(
    context?.server_time,
    cycle.collection_open_at,
    cycle.collection_close_at,
  );
  // One unreadable time makes the whole sum NaN, so a single test covers all three.
  if (Number.isNaN(now + open + close)) return '排麦时间尚未同步';
  if (now < open) return '排麦尚未开放';
  // The window includes its opening and excludes its end: from 20:00 to 21:00, a server time of
  // 20:00 passes and 21:00 is too late.
  if (now >= close) return '普通排麦已截止';
  // The version that was read goes along as expected_version, so a list that has changed since
  // then makes a rechecked input differ from the first one.
  const { cycle_id, queue_version: expected_version } = cycle;
  return {
    input: { group_no, cycle_id, expected_version, entry_kind: 'normal', task_value: '' },
    description: segment ? `可排 · ${formatBeijingDateTime(new Date(segment.planned_start_at))}` : '可执行',
  };
}

const timesOf = (...instants: (string | undefined | null)[]) => instants.map((at) => Date.parse(at ?? ''));

/** Why the hall lets nobody leave, or "". */
export function awayRefusal(overview: HallRuntimeOverview): string {
  // The first match wins, so the order below decides which text is shown. enabled, hall_running
  // and can_leave refuse when they are exactly false, not when they are absent, whereas a missing
  // hall_enabled or capability does refuse.
  const { hall_enabled, leave_capability: capability } = overview;
  if (!hall_enabled) return '当前群聊未开启排档功能';
  if (!capability) return '离场返场服务正在升级';
  const { enabled, hall_running, disabled_reason: reason, can_leave } = capability;
  if (enabled === false || reason === 'feature_disabled') return '当前群聊未开启离场返场';
  if (hall_running === false || reason === 'hall_not_running') return '当前群聊尚未开始排档';
  if (resolveActiveAway(overview) || reason === 'already_away') return '你已处于离场状态';
  if (reason === 'occurrence_host') return '主持人不能离场';
  if (reason === 'membership_required') return '你当前档没有有效麦序';
  return can_leave === false ? '当前未处于可离场麦序' : '';
}

const runningStates = ['open', 'active', 'running', 'serving'];

/** The place that the user would leave. */
export function awayVerdict(
  group_no: string,
  context: HallCycleRuntimeContext | undefined,
  uid: string,
): Verdict<BatchAwaySession> {
  const none = '当前服务中的麦序里没有你的有效名单';
  const { cycle, occurrence } = pickHallBinding(context, 'serving') ?? {};
  if (!cycle || !occurrence || !runningStates.includes(occurrence.state?.toLowerCase() ?? '')) return none;
  const [now, start, end] = timesOf(context?.server_time, cycle.coverage_start_at, cycle.coverage_end_at);
  // The range is negated as a whole so that a missing time refuses too: comparisons with NaN are
  // false. At 21:00 sharp, a round that covers 20:00 to 21:00 is over.
  if (['settled', 'cancelled'].includes(cycle.state) || !(start <= now && now < end)) return none;
  // Memberships come ahead of standby places, and the first match is taken; a place in another
  // state, such as left, is passed over.
  const place = [...(cycle.memberships ?? []), ...(cycle.standby_memberships ?? [])].find(
    (one) => one.uid === uid && ['eligible', 'standby'].includes(one.state),
  );
  if (!place) return none;
  if (['active', 'overdue'].includes(place.away?.status ?? '')) return '你已处于离场状态';
  return {
    input: {
      group_no,
      expected_occurrence_id: occurrence.occurrence_id,
      cycle_id: cycle.cycle_id,
      membership_id: place.membership_id,
      membership_version: place.version,
    },
    description: `可离场 · ${place.display_name || uid}`,
  };
}

/** Nothing more can be done there. */
export const isBatchDone = (result?: BatchResultItem) =>
  !!result && (result.success || result.retryable === false);

/** Open chats of these halls read what has changed. */
export function tellBatchDone(action: BatchActionKind, results: BatchResultItem[]): void {
  const groupNos = results.filter(({ success }) => success).map(({ group_no }) => group_no);
  // Without a success nothing has changed for open chats, so no event goes out.
  if (!groupNos.length) return;
  const detail: HallBatchCompleted = { groupNos, action };
  window.dispatchEvent(new CustomEvent(HALL_BATCH_COMPLETED_EVENT, { detail }));
}
