/*
 * Tests the batch rules, from the verdict on a single hall up to whole runs of the sending and
 * leaving models. The verdict functions get a made-up context and are compared by their text; the
 * models get a fake repository whose methods count, fail or answer as a case needs. Before each
 * test the user id, the toasts and window are replaced, so that told collects toast texts and
 * completed the groups named in completion events. Both lists are shared by the tests and emptied
 * each time.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { toast } from '../../base/Components/Look/toast';
import { ZRApp } from '../../base/Service/ZRApp';
import { answeredInTime } from '../core/answeredInTime';
import type { HallApiClient } from '../core/api/HallApiClient';
import { HallApiError } from '../core/api/HallApiError';
import type { BatchQueueEntry, BatchResultItem } from '../core/records/reports';
import type { HallCycleRuntimeContext, HallRuntimeOverview } from '../core/records/runtime';
import { HALL_BATCH_COMPLETED_EVENT } from '../core/signals';
import { BatchAwayVM } from './BatchAwayVM';
import { BatchSendVM } from './BatchSendVM';
import {
  awayRefusal,
  awayVerdict,
  dedupeBatchTargets,
  preflightAway,
  preflightQueue,
  queueVerdict,
} from './batch';

const at = (clock: string) => `2026-03-04T${clock}:00+08:00`;

/**
 * The defaults describe a hall where signing up works: it is 20:30, within a collection and
 * coverage window of 20:00 to 21:00, and can_queue_self is set. A case overrides just the fields
 * it is about.
 */
function context(
  cycle: object = {},
  server_time = at('20:30'),
  occurrence: object = {},
): HallCycleRuntimeContext {
  const binding = {
    occurrence: { occurrence_id: 'o', state: 'running', ...occurrence },
    segment: { planned_start_at: at('21:00') },
    cycle: {
      cycle_id: 'c',
      queue_version: '4',
      state: 'serving',
      permissions: { can_queue_self: true },
      collection_open_at: at('20:00'),
      collection_close_at: at('21:00'),
      coverage_start_at: at('20:00'),
      coverage_end_at: at('21:00'),
      memberships: [],
      ...cycle,
    },
  };
  // Both bindings are one object, so a change to the cycle is seen by the sign-up check and the
  // leaving check alike.
  return {
    server_time,
    serving_binding: binding,
    booking_binding: binding,
  } as unknown as HallCycleRuntimeContext;
}

const place = (changes = {}) => ({
  uid: 'me',
  state: 'eligible',
  membership_id: 'm',
  version: '2',
  ...changes,
});
/**
 * A verdict is either a refusal text or an object with an input, so anything but a string counts
 * as yes.
 */
const reason = (verdict: unknown) => (typeof verdict === 'string' ? verdict : 'yes');

// The two clock cases pin the borders: 19:59 is a minute early, and 21:00 is already too late
// because the closing time itself is excluded.
it.each([
  ['yes', context()],
  ['暂无可排的下一档麦序', { server_time: '', booking_binding: null } as unknown as HallCycleRuntimeContext],
  ['暂无可排的下一档麦序', undefined],
  ['该场次主持人无需排麦', context({ permissions: { is_current_host: true } })],
  ['没有自助排麦权限', context({ permissions: {} })],
  ['已在该档麦序中', context({ standby_memberships: [place()] })],
  ['排麦时间尚未同步', context({ collection_open_at: null })],
  ['排麦尚未开放', context({}, at('19:59'))],
  ['普通排麦已截止', context({}, at('21:00'))],
])('signing up: %s', (expected, given) => {
  expect(reason(queueVerdict('g', given, 'me'))).toBe(expected);
});

const none = '当前服务中的麦序里没有你的有效名单';
// The second case covers two things at once: the state OPEN has to match whatever its letter case,
// and a standby place counts like an eligible one. At 21:00 the coverage is over, so the same
// place no longer counts.
it.each([
  ['yes', context({ memberships: [place()] })],
  ['yes', context({ standby_memberships: [place({ state: 'standby' })] }, undefined, { state: 'OPEN' })],
  ['你已处于离场状态', context({ memberships: [place({ away: { status: 'overdue' } })] })],
  [none, context({ memberships: [place({ state: 'left' })] })],
  [none, context({ memberships: [place()] }, at('21:00'))],
  [none, context({ memberships: [place()], state: 'settled' })],
  [none, context({ memberships: [place()] }, undefined, { state: 'scheduled' })],
])('leaving: %s', (expected, given) => {
  expect(reason(awayVerdict('g', given, 'me'))).toBe(expected);
});

it.each([
  ['当前群聊未开启排档功能', { hall_enabled: false }],
  ['离场返场服务正在升级', { leave_capability: undefined }],
  ['当前群聊未开启离场返场', { leave_capability: { enabled: false } }],
  ['当前群聊尚未开始排档', { leave_capability: { disabled_reason: 'hall_not_running' } }],
  ['你已处于离场状态', { active_report: { status: 'active' } }],
  ['主持人不能离场', { leave_capability: { disabled_reason: 'occurrence_host' } }],
  ['你当前档没有有效麦序', { leave_capability: { disabled_reason: 'membership_required' } }],
  ['当前未处于可离场麦序', { leave_capability: { can_leave: false } }],
  ['', {}],
])('a hall that lets nobody leave says %s', (expected, changes) => {
  // changes replaces leave_capability as a whole, so a case that sets just enabled or
  // disabled_reason has no can_leave at all.
  const overview = { hall_enabled: true, leave_capability: { can_leave: true }, ...changes };
  expect(awayRefusal(overview as HallRuntimeOverview)).toBe(expected);
});

it('a hall that is named twice counts once', () => {
  const target = (groupNo: string, name = '') => ({ groupNo, name, avatar: '' });
  // The number " 1" is trimmed to "1" and wins over the later "1", so the name a stays. A blank
  // number drops out, and a hall without a name is called by its number.
  expect(dedupeBatchTargets([target(' 1', ' a '), target('1', 'b'), target(' '), target('2')])).toEqual([
    target('1', 'a'),
    target('2', '2'),
  ]);
  expect(dedupeBatchTargets(undefined)).toEqual([]);
});

/**
 * 45 doesn't divide by the chunk size of 20, so the last chunk is a short one of 5.
 */
const targets = Array.from({ length: 45 }, (_, index) => ({ groupNo: `g${index}`, name: '', avatar: '' }));
const ok = ({ group_no }: { group_no: string }): BatchResultItem => ({
  group_no,
  success: true,
  retryable: false,
});
const told: string[] = [];
const completed: string[][] = [];

beforeEach(() => {
  told.length = 0;
  completed.length = 0;
  vi.spyOn(ZRApp.loginInfo, 'activeUID', 'get').mockReturnValue('me');
  for (const kind of ['success', 'warning', 'error'] as const) {
    vi.spyOn(toast, kind).mockImplementation((text) => void told.push(text));
  }
  vi.stubGlobal('window', {
    dispatchEvent: ({ type, detail }: CustomEvent<{ groupNos: string[] }>) =>
      type === HALL_BATCH_COMPLETED_EVENT && completed.push(detail.groupNos),
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function checked(repository: object): Promise<BatchSendVM> {
  const vm = new BatchSendVM('batch-queue', targets, repository as HallApiClient);
  // check() is awaited directly because didMount() returns before its check has ended.
  await vm.check();
  return vm;
}

it('asks five halls at a time, sends twenty in one request, and tells open chats of them', async () => {
  let asking = 0;
  let most = 0;
  const sent: [count: number, id: string][] = [];
  const vm = await checked({
    getCycleRuntimeContext: async () => {
      asking += 1;
      most = Math.max(most, asking);
      // Giving up the turn here leaves the call open while other workers start theirs, so most
      // records how many overlap.
      await Promise.resolve();
      asking -= 1;
      return context();
    },
    batchQueueEntries: async (items: BatchQueueEntry[], id: string) => {
      sent.push([items.length, id]);
      return { items: items.map(ok) };
    },
  });
  // The second call meets the sending flag and ends at once, so three requests go out and not six.
  await Promise.all([vm.send(), vm.send()]);
  expect(sent.map(([count]) => count)).toEqual([20, 20, 5]);
  expect(new Set(sent.map(([, id]) => id)).size).toBe(3);
  expect([most, vm.selected.size, completed.flat().length]).toEqual([5, 0, 45]);
  expect(told).toEqual(['已完成 45 个群聊']);
});

it('sends nothing when a list has changed meanwhile', async () => {
  let version = '4';
  const batchQueueEntries = vi.fn(async (items: BatchQueueEntry[]) => ({ items: items.map(ok) }));
  const vm = await checked({
    getCycleRuntimeContext: async () => context({ queue_version: version }),
    batchQueueEntries,
  });
  version = '5';
  await vm.send();
  expect(told).toEqual(['部分群聊的排档状态已更新，请重新确认']);
  expect(batchQueueEntries).not.toHaveBeenCalled();
  // The first send has stored the rows with version 5, so this one finds nothing changed and goes
  // through in three chunks.
  await vm.send();
  expect(batchQueueEntries).toHaveBeenCalledTimes(3);
});

it('what nobody answered goes out again under its name; only what may be tried again stays chosen', async () => {
  const ids: string[] = [];
  const vm = await checked({
    getCycleRuntimeContext: async () => context(),
    batchQueueEntries: async (items: BatchQueueEntry[], id: string) => {
      ids.push(id);
      // This failure ends the first send, so the second one repeats the chunk of g0 to g19 before
      // it goes on to the others.
      if (ids.length === 1) throw new HallApiError(0, 'X', '断了');
      return {
        items: items.map((item) => ({
          ...ok(item),
          success: !['g1', 'g2'].includes(item.group_no),
          retryable: item.group_no === 'g1',
        })),
      };
    },
  });
  await vm.send();
  await vm.send();
  expect(ids[1]).toBe(ids[0]);
  // g1 and g2 both fail, but g2 is not retryable and so leaves the selection; 45 halls less these
  // two make 43 successes.
  expect([...vm.selected]).toEqual(['g1']);
  expect(told).toEqual(['断了', '成功 43 个，失败 2 个']);
});

it('on a line that swallows everything 45 halls don’t lock the dialog one after the other', async () => {
  vi.useFakeTimers();
  const getCycleRuntimeContext = vi.fn(() => answeredInTime(new Promise<HallCycleRuntimeContext>(() => {})));
  const vm = new BatchAwayVM(targets, {
    getCycleRuntimeContext,
    getRuntimeOverview: getCycleRuntimeContext,
  } as unknown as HallApiClient);
  vm.didMount();
  // 45 halls at five a time would mean nine waits in a row. The dialog has to be free after 20
  // seconds, which needs later halls to take over the failure of the first ones.
  await vi.advanceTimersByTimeAsync(20_000);
  expect([vm.running, vm.retryable.length]).toEqual([false, 45]);
  vi.useRealTimers();
});

it('a group that never was a hall is no failure', async () => {
  const repository = {
    getRuntimeOverview: async () => ({ hall_enabled: false }),
    getCycleRuntimeContext: async () => {
      throw new HallApiError(404, 'HALL_RESOURCE_NOT_FOUND', '该群聊没有开启过排档');
    },
  } as unknown as HallApiClient;
  const checks = [preflightQueue, preflightAway].map((check) => check(repository, targets[0], 'me'));
  // The 404 text appears in neither answer: the queue check sees no round to sign up for, and the
  // leaving check stops at hall_enabled false.
  expect((await Promise.all(checks)).map(({ reason, error }) => reason + error)).toEqual([
    '暂无可排的下一档麦序',
    '当前群聊未开启排档功能',
  ]);
});

it('leaving goes on where it failed', async () => {
  let answers = 0;
  const repository = {
    getRuntimeOverview: async (group: string) => ({
      hall_enabled: group !== 'g2',
      leave_capability: { can_leave: true },
    }),
    getCycleRuntimeContext: async (group: string) => {
      // answers is still 0 during the first run, so g0 can't be read then but can be on the retry.
      if (group === 'g0' && !answers) throw new Error('读取失败');
      return context({ memberships: [place()] });
    },
    batchAwaySessions: async (items: BatchQueueEntry[]) => {
      answers += 1;
      return { items: answers === 1 ? [] : items.map(ok) };
    },
  };
  const vm = new BatchAwayVM(targets.slice(0, 3), repository as unknown as HallApiClient);
  const ended = () => vi.waitFor(() => expect(vm.running).toBe(false));
  vm.didMount();
  await ended();
  // g0 could not be read and g1 got no result, so both may be retried; g2 is a refusal and not a
  // failure, because its hall is switched off.
  expect(vm.retryable.map(({ groupNo }) => groupNo)).toEqual(['g0', 'g1']);
  vm.retry();
  await ended();
  expect(told).toEqual(['离场成功 0 个群聊，失败 2 个', '已在 2 个群聊离场']);
  expect(completed).toEqual([['g0', 'g1']]);
});
