// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZRApp } from '../../../base/Service/ZRApp';
import { im } from '../../../im';
import { ConnectStatus } from '../../../im/api';
import { Channel } from '../../../im/Channel';
import type { Message } from '../../../im/Message';
import { ChannelTypeGroup } from '../../../im/wire';
import type { HallApiClient } from '../api/HallApiClient';
import {
  getHallCycleRuntimeContextStore,
  HallCycleRuntimeContextStore,
} from './HallCycleRuntimeContextStore';
import { HallRuntimeOverviewStore } from './HallRuntimeOverviewStore';
import { hallAccountKey } from './HallStore';
import { useHallCycleRuntimeContext, useHallRuntimeOverview } from './useHallRuntime';

/**
 * The faked clock starts at this very moment, so deadlines can be worked out without a difference
 * between service and page.
 */
const server_time = '2026-01-01T12:00:00Z';
const listeners = new Set<(message: Message) => void>();
let asked: string[];
/** How long the service takes. */
let delay: number;
/**
 * Not set back between tests: each mount gets a group number of its own, and so no store that an
 * earlier test has filled.
 */
let groups = 0;

beforeEach(() => {
  // React expects this flag where `act` is used, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.useFakeTimers({ now: Date.parse(server_time) });
  asked = [];
  delay = 0;
  vi.spyOn(ZRApp.apiClient, 'get').mockImplementation(async (path) => {
    asked.push(path.split('/').at(-1)!);
    // Read anew at each request, so a test can slow down the later ones. Even with 0 the answer
    // waits for a faked timer, so time must be moved on before it arrives.
    await new Promise((resolve) => setTimeout(resolve, delay));
    return { server_time, hall_enabled: true };
  });
  vi.spyOn(im.chatManager, 'addCMDListener').mockImplementation((listener) => void listeners.add(listener));
  vi.spyOn(im.chatManager, 'removeCMDListener').mockImplementation((listener) => {
    listeners.delete(listener);
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * Goes over a copy, since a listener may add or remove listeners while it is called.
 */
function command(groupNo: string, cmd: string, param: object): void {
  const message = { channel: new Channel(groupNo, ChannelTypeGroup), content: { cmd, param } };
  for (const listener of [...listeners]) listener(message as unknown as Message);
}

/**
 * The second hook gets false until the overview says that the hall is enabled, which is why the
 * overview is asked for first.
 */
function Screen({ groupNo }: { groupNo: string }) {
  const overview = useHallRuntimeOverview(groupNo);
  useHallCycleRuntimeContext(groupNo, Boolean(overview.state.overview?.hall_enabled));
  return null;
}

/** Two screens of one group, each in a root of its own. */
async function mounted(): Promise<{
  groupNo: string;
  roots: Root[];
  wait: (ms: number) => Promise<unknown>;
}> {
  groups += 1;
  const groupNo = `g${groups}`;
  // Moving the clock inside `act` lets React finish the updates that the timers cause before the
  // next check.
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  const roots = [1, 2].map(() => createRoot(document.createElement('div')));
  act(() => {
    for (const root of roots) root.render(<Screen groupNo={groupNo} />);
  });
  await wait(10);
  // Two roots, yet one request of each kind: the screens share their stores.
  expect(asked).toEqual(['overview', 'runtime-context']);
  asked.length = 0;
  return { groupNo, roots, wait };
}

const leave = (root: Root) => act(() => root.unmount());

it('a burst of commands makes one request for each store, however many screens watch', async () => {
  const { groupNo, roots, wait } = await mounted();
  for (let sent = 0; sent < 10; sent += 1) {
    command(groupNo, 'hallQueueUpdated', { schema_version: 1, group_no: groupNo });
    await wait(10);
  }
  await wait(1000);
  expect(asked).toEqual(['overview', 'runtime-context']);
  // Neither may cause a request: the first names another group, although it comes through this
  // group's channel, and the second has another schema version.
  command(groupNo, 'hallQueueUpdated', { schema_version: 1, group_no: 'other' });
  command(groupNo, 'hallGroupSettingsUpdated', { schema_version: 2, group_no: groupNo });
  await wait(1000);
  expect(asked).toHaveLength(2);
  // The screen that stays keeps the refreshing alive, which brings one more request in 30 seconds.
  // Once it leaves too, two minutes bring none.
  leave(roots[0]);
  await wait(30_000);
  expect(asked).toHaveLength(3);
  leave(roots[1]);
  await wait(120_000);
  expect(asked).toHaveLength(3);
  expect(listeners.size).toBe(0);
});

it.each([100, 250])('commands every %s ms are followed every second or other', async (pause) => {
  const { groupNo, roots, wait } = await mounted();
  for (let sent = 0; sent < 6_000; sent += pause) {
    command(groupNo, 'hallQueueUpdated', { schema_version: 1, group_no: groupNo });
    await wait(pause);
  }
  // Two stores that reload every second or other second for six seconds make 2 × 2 to 2 × 6
  // requests. A reload for each command would go far beyond that, and one put off by each command
  // might not come at all.
  expect(asked.length).toBeGreaterThanOrEqual(4);
  expect(asked.length).toBeLessThanOrEqual(12);
  for (const root of roots) leave(root);
});

it('after a lost connection everything is read once more, since its commands were missed', async () => {
  // Has to stand before the mount, because the listeners that are called below are collected while
  // the screens start.
  const heard = vi.spyOn(im.connectManager, 'addConnectStatusListener');
  const { roots, wait } = await mounted();
  for (const [listener] of heard.mock.calls) listener(ConnectStatus.Connected);
  await wait(10);
  // The overview is known by now, so the context needn't wait for it as it did at the mount.
  expect(asked).toEqual(['runtime-context', 'overview']);
  roots.forEach(leave);
});

it('rounds that couldn’t be read are soon read again, as long as somebody looks', async () => {
  const { groupNo, roots, wait } = await mounted();
  const store = getHallCycleRuntimeContextStore(groupNo, hallAccountKey());
  const fail = async () => {
    // Only the next request fails; those after it get the usual answer again, so a second reading
    // can clear the error.
    vi.mocked(ZRApp.apiClient.get).mockRejectedValueOnce({ status: 500, msg: '服务繁忙' });
    await store.load(true).catch(() => {});
    expect(store.getState().error?.status).toBe(500);
  };
  await fail();
  await wait(5010);
  expect(store.getState().error).toBeNull();

  // With the page hidden, the same five seconds pass without a new reading, and the error stays.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  await fail();
  await wait(5010);
  expect(store.getState().error?.status).toBe(500);
  roots.forEach(leave);
});

it('what was asked for while somebody watched fills no store that nobody watches', async () => {
  const { groupNo, roots, wait } = await mounted();
  // The requests of the first command are still under way when the second command comes. Its wish
  // for another round must lapse when both screens leave, so the context is asked for just once.
  delay = 2000;
  command(groupNo, 'hallRuntimeChanged', { schema_version: 1 });
  await wait(200);
  command(groupNo, 'hallRuntimeChanged', { schema_version: 1 });
  await wait(200);
  expect(asked).toEqual(['overview', 'runtime-context']);
  roots.forEach(leave);
  await wait(10_000);
  expect(asked.filter((path) => path === 'runtime-context')).toHaveLength(1);
});

const gone = (status: number) => Promise.reject({ status });

it('the overview shares one further request among forced loads, and goes with the group', async () => {
  const getRuntimeOverview = vi.fn(async () => ({ server_time }));
  const store = new HallRuntimeOverviewStore('g', { getRuntimeOverview } as unknown as HallApiClient);
  const first = store.load();
  // The first request is already under way and may be out of date, so the forced loads don't take
  // its answer. They share the one after it, hence two calls and a single result among the three.
  const forced = [store.load(true), store.load(true), store.load(true)];
  const results = await Promise.all([first, ...forced]);
  expect(getRuntimeOverview).toHaveBeenCalledTimes(2);
  expect(new Set(results.slice(1)).size).toBe(1);
  await store.load();
  expect(getRuntimeOverview).toHaveBeenCalledTimes(2);
  getRuntimeOverview.mockImplementation(() => gone(500));
  // A failed forced load gives null instead of rejecting. After a 500 the old overview stays; a
  // 403 takes it away together with its time.
  expect(await store.load(true)).toBeNull();
  expect(store.getState().overview).not.toBeNull();
  getRuntimeOverview.mockImplementation(() => gone(403));
  await store.load(true);
  expect(store.getState()).toMatchObject({ overview: null, overviewReceivedAt: null, loading: false });
});

it('a task is helped with once at a time', async () => {
  let answer = () => {};
  // The promise runs this function at once, so `answer` is the real one before anybody calls it.
  // Both tasks wait for the same promise.
  const help = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const repository = { getRuntimeOverview: async () => ({}), helpTask: () => help };
  const store = new HallRuntimeOverviewStore('g', repository as unknown as HallApiClient);
  const helping = [store.helpTask('a', '1', '2'), store.helpTask('b', '1', '2')];
  // Read without an await in between: the ids must be listed as soon as `helpTask` is called, or a
  // second click could slip through.
  expect(store.getState().helpingTaskIds).toEqual(['a', 'b']);
  await expect(store.helpTask('a', '1', '2')).rejects.toThrow('任务正在处理中');
  answer();
  await Promise.all(helping);
  expect(store.getState().helpingTaskIds).toEqual([]);
});

// Counted from 12:00:00: 90 seconds are cut to 60, a time already past gives 0, and 20 seconds
// stay as they are. Without a time the deadline itself is 0, so the difference is the whole clock,
// negative.
it.each([
  ['2026-01-01T12:01:30Z', 60_000],
  ['2026-01-01T11:59:55Z', 0],
  ['2026-01-01T12:00:20Z', 20_000],
  [undefined, -Date.parse(server_time)],
])('appearances valid until %s count for %i ms', async (public_appearance_cache_valid_until, lasts) => {
  const getCycleRuntimeContext = async () => ({ server_time, public_appearance_cache_valid_until });
  const store = new HallCycleRuntimeContextStore('g', {
    getCycleRuntimeContext,
  } as unknown as HallApiClient);
  await store.load();
  expect(store.getState().publicAppearanceDeadline! - Date.now()).toBe(lasts);
});

it.each([
  ['404', () => gone(404)],
  ['null', async () => null],
  ['nothing', async () => ''],
])('%s says that there is no context, and isn’t asked for until there is one', async (_, answer) => {
  const getCycleRuntimeContext = vi.fn(answer);
  const store = new HallCycleRuntimeContextStore('g', {
    getCycleRuntimeContext,
  } as unknown as HallApiClient);
  expect(await Promise.all([store.load(), store.load(true), store.load(true)])).toEqual([null, null, null]);
  expect(getCycleRuntimeContext).toHaveBeenCalledTimes(2);
  // The time of receipt is set although the context is null. That tells a group known to have none
  // from one not asked about yet, where it is undefined, as after the reset.
  expect(store.getState()).toMatchObject({ context: null, error: null, contextReceivedAt: Date.now() });
  store.reset();
  expect(store.getState().contextReceivedAt).toBeUndefined();
});

it('a forced load that a reset overtook says so', async () => {
  const getCycleRuntimeContext = vi.fn(async () => ({ server_time }));
  const store = new HallCycleRuntimeContextStore('g', {
    getCycleRuntimeContext,
  } as unknown as HallApiClient);
  // Deliberately not awaited: the forced load has to queue behind it, and the reset must come
  // before the answer. The queued request is then never sent, and the late answer fills nothing.
  store.load();
  const forced = store.load(true);
  store.reset();
  await expect(forced).rejects.toMatchObject({ status: 409, code: 'HALL_RUNTIME_CONTEXT_RESET' });
  expect(store.getState().context).toBeNull();
  expect(getCycleRuntimeContext).toHaveBeenCalledOnce();
});
