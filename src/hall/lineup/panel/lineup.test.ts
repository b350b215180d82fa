// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { toast } from '../../../base/Components/Look/toast';
import { ZRApp } from '../../../base/Service/ZRApp';
import { HallApiError } from '../../core/api/HallApiError';
import type {
  HallCycleRuntimeContext,
  HallQueueCycle,
  HallQueueMembership,
} from '../../core/records/runtime';
import { DEFAULT_HALL_CYCLE_PERMISSIONS } from '../../core/runtime/lineup';
import { HallCycleRuntimeContextStore } from '../../core/stores/HallCycleRuntimeContextStore';
import { HallRuntimeOverviewStore } from '../../core/stores/HallRuntimeOverviewStore';
import { at, binding, contextOf, overview, place, round, tasked } from '../rules/samples';
import { lineupScene } from '../rules/scene';
import { untilNextDeadline } from './LineupTimers';
import { LineupVM } from './LineupVM';

/**
 * Collects the text of every toast in order, whatever its kind, so a test can compare all that was
 * told in one go.
 */
const told: string[] = [];
let vm: LineupVM;
/**
 * What the server would answer now. readContext looks it up at each call, so assigning a new value
 * after open plays a change the vm doesn't know of until it reads again.
 */
let context: HallCycleRuntimeContext;
const readContext = vi.fn(async () => context);
const refusal = (status: number, msg = '', details?: Record<string, unknown>) =>
  new HallApiError(status, 'CODE', msg, '', details);

/**
 * Loads both stores over a fake repository before the vm is built and mounted on them. A context
 * given as `later` replaces the one made from `cycle`, which then has no effect.
 */
async function open(cycle: Partial<HallQueueCycle> = {}, later?: HallCycleRuntimeContext) {
  context = later ?? contextOf(null, binding(round(cycle)));
  const repository = { getRuntimeOverview: async () => overview, getCycleRuntimeContext: readContext };
  const overviews = new HallRuntimeOverviewStore('g1', repository as never);
  const contexts = new HallCycleRuntimeContextStore('g1', repository as never);
  await Promise.all([overviews.load(), contexts.load()]);
  vm = new LineupVM('g1', overviews, contexts);
  vm.didMount();
  // Forgets the reading done while opening, so the counts in the tests start at zero.
  readContext.mockClear();
}

beforeEach(() => {
  Object.assign(ZRApp.loginInfo, { uid: 'me', token: 'token' });
  // Emptied in place, because the constant array is shared by the toast mocks and the tests.
  told.length = 0;
  for (const kind of ['success', 'error', 'warning'] as const) {
    vi.spyOn(toast, kind).mockImplementation((text) => void told.push(text));
  }
});
// Some tests unmount the vm themselves first, so didUnMount has to bear a second call.
afterEach(() => {
  vm.didUnMount();
  localStorage.clear();
  vi.restoreAllMocks();
});

describe('signing up', () => {
  test('two quick presses send one request, and the list is read anew', async () => {
    await open();
    const join = vi.spyOn(vm.api, 'createQueueCycleMembership').mockResolvedValue(place('me', 1));
    // Both presses start before either is answered. The first marks the vm as busy, so the second
    // resolves with false without a request, and busy is empty again at the end.
    const [first, second] = await Promise.all([vm.signUp.join('normal'), vm.signUp.join('normal')]);
    expect([first, second, join.mock.calls.length, vm.busy]).toEqual([true, false, 1, '']);
    expect([told, readContext.mock.calls.length]).toEqual([['普通排麦成功'], 1]);
  });

  // The quick case is told by source_kind in the answer. The late one changes nothing in the
  // answer, so its wording has to come from the clock at 20:45.
  test.each<[string, string, Partial<HallQueueMembership>, string]>([
    ['was quick', '20:15', { source_kind: 'speed' }, '普通排麦成功，手速置顶需完成任务 5.0'],
    ['came late', '20:45', {}, '补排成功，需完成 5.00'],
  ])('whoever %s hears what that costs', async (_who, clock, how, text) => {
    await open({}, { ...contextOf(null, binding(round())), server_time: at(clock) });
    const answer = place('me', 1, { task_value: '5.00', ...how });
    vi.spyOn(vm.api, 'createQueueCycleMembership').mockResolvedValue(answer);
    await vm.signUp.join('normal');
    expect(told).toEqual([text]);
  });

  test('after a refusal the list is read before the reason shows', async () => {
    await open();
    vi.spyOn(vm.api, 'createQueueCycleMembership').mockRejectedValue(refusal(422, '本轮刚刚排满'));
    // Checks from within the reading that the notice is still empty at that moment. Shown earlier,
    // the reason would stand beside a list that doesn't match it yet.
    readContext.mockImplementationOnce(async () => {
      expect(vm.notice).toBe('');
      return context;
    });
    expect(await vm.signUp.join('normal')).toBe(false);
    expect([vm.notice, readContext.mock.calls.length, vm.busy]).toEqual(['本轮刚刚排满', 1, '']);
  });

  describe('when somebody else was quicker', () => {
    // Opens on `before`, lets the first `times` requests fail with 409 while the server already
    // holds `after`, and returns the queue version that each request named.
    const press = async (before: Partial<HallQueueCycle>, after: Partial<HallQueueCycle>, times = 1) => {
      // persist waits for a random part of 500 ms before a repeat; zero makes that wait 0 ms.
      vi.spyOn(Math, 'random').mockReturnValue(0);
      await open(before);
      const join = vi.spyOn(vm.api, 'createQueueCycleMembership').mockResolvedValue(place('me', 1));
      // Rejections queued once are used up before the lasting answer, so request number times + 1
      // would succeed.
      for (let count = 0; count < times; count += 1) join.mockRejectedValueOnce(refusal(409));
      // Set after open, so the first request still names version 7 from the screen, and version 8
      // turns up with the reading after the 409.
      context = contextOf(null, binding(round({ queue_version: '8', ...after })));
      await vm.signUp.join('task');
      return join.mock.calls.map(([, , version]) => version);
    };
    const full = { max_member_count: 1 };

    test('it is sent again over the new list', async () => {
      // The request with 7 is refused, the new list shows one more member but still has room, and
      // the repeat with 8 goes through.
      expect(await press({}, { memberships: [place('a', 1)] })).toEqual(['7', '8']);
      expect([told, vm.notice]).toEqual([['任务排麦成功'], '']);
    });
    // In the first case the new list already holds me, so the rules stop the repeat after one
    // request. In the second nobody had to go at first but a would now, which the press never
    // agreed to. In the third each request meets a 409: the first and five repeats make 6, then
    // persist gives up.
    test.each<[string, Partial<HallQueueCycle>, Partial<HallQueueCycle>, number, string]>([
      ['when the rules refuse it now', {}, { memberships: [place('me', 1)] }, 1, '你已排在第 1 位'],
      [
        'when somebody would have to go',
        full,
        { ...full, memberships: [place('a', 1)] },
        1,
        '麦序刚刚有变化，请再试一次',
      ],
      ['for ever', {}, {}, 6, '麦序刚刚有变化，请再试一次'],
    ])('not %s', async (_when, before, after, times, notice) => {
      expect(await press(before, after, times)).toHaveLength(times);
      expect([told, vm.notice, vm.busy]).toEqual([[], notice, '']);
    });
  });

  test('a press counts from its own moment, not from the last tick of the clock', async () => {
    // Sign-up opens 900 ms after 20:10, so the first press is refused, and the notice names the
    // plain minute. Moving Date.now on by 900 ms, with no timer run in between, is enough for the
    // second press.
    await open({ collection_open_at: new Date(Date.parse(at('20:10')) + 900).toISOString() });
    const join = vi.spyOn(vm.api, 'createQueueCycleMembership').mockResolvedValue(place('me', 1));
    await vm.signUp.join('normal');
    expect([vm.notice, join.mock.calls.length]).toEqual(['排麦将于 20:10 开放', 0]);
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 900);
    await vm.signUp.join('normal');
    expect(told).toEqual(['普通排麦成功']);
  });

  test('a success whose new list doesn’t come says so', async () => {
    await open();
    vi.spyOn(vm.api, 'createQueueCycleMembership').mockResolvedValue(place('me', 1));
    // Just the reading after the write fails. The place is taken all the same, so the success is
    // told first and no error follows, merely a word that the list is late.
    readContext.mockRejectedValueOnce(refusal(500));
    await vm.signUp.join('task');
    expect(told).toEqual(['任务排麦成功', '已成功，最新名单同步中']);
  });

  test('once the chat was left, its answer changes and tells nothing', async () => {
    await open();
    let answer = () => {};
    // The promise is built while the mock is set up, so `answer` already resolves it before join
    // is pressed.
    vi.spyOn(vm.api, 'createQueueCycleMembership').mockReturnValue(
      new Promise((resolve) => {
        answer = () => resolve(place('me', 1));
      }),
    );
    const joining = vm.signUp.join('normal');
    // Gives what join has queued a turn before the vm is unmounted, so that leaving falls between
    // the request and its answer.
    await Promise.resolve();
    vm.didUnMount();
    answer();
    // The server did accept the place, yet join resolves with false, shows no toast and starts no
    // reading for a panel that is gone.
    expect([await joining, told, readContext.mock.calls.length]).toEqual([false, [], 0]);
  });

  test('a full round that was replaced meanwhile is noticed', async () => {
    await open({ max_member_count: 1, memberships: [tasked('a', 1, 0)] });
    // The vm still shows c1 with its one place taken. It can learn of c2 just by reading anew, so
    // the notice proves that this press did so.
    context = contextOf(null, binding(round({ cycle_id: 'c2' })));
    await vm.signUp.join('task');
    expect(vm.notice).toBe('排麦轮次已切换，请重新操作');
  });

  test('jumping the queue tells the reason by its word', async () => {
    await open({}, { ...contextOf(null, binding(round())), server_time: at('20:45') });
    // The reason in the details decides the text shown; the server's own message, 不行, doesn't
    // appear.
    const details = { reason: 'insert_priority_not_higher' };
    vi.spyOn(vm.api, 'insertQueueCycleMembership').mockRejectedValue(refusal(422, '不行', details));
    vm.signUp.insert();
    // insert is called without a promise to await, so the test polls until the notice is there.
    await vi.waitFor(() => expect(vm.notice).toBe('任务档位需高于当前麦序'));
  });

  test('only managers skip the question whether others may be signed up', async () => {
    const settings = { queue: { other: { substitution_enabled: false } } };
    await open();
    const read = vi.spyOn(vm.api, 'getSettings').mockResolvedValue(settings as never);
    await vm.signUp.openProxy();
    // With the setting off, a member gets a notice and no dialog. A manager gets the dialog below,
    // whatever the setting says.
    expect([vm.notice, vm.dialog]).toEqual(['设置中未开启代排', undefined]);
    vm.didUnMount();
    await open({ permissions: { ...DEFAULT_HALL_CYCLE_PERMISSIONS, can_manage_queue: true } });
    vi.spyOn(vm.members, 'load').mockImplementation(() => {});
    await vm.signUp.openProxy();
    expect([vm.dialog?.kind, read.mock.calls.length]).toEqual(['proxy', 1]);
  });
});

describe('a choice against a place', () => {
  const target = tasked('a', 1, 1);
  const free = { memberships: [target] };

  test('stays while others come and go, and is dropped once the place has changed', async () => {
    await open(free);
    vm.entries.openFight(vm.scene.shown.members[0]);
    expect(vm.dialog).toMatchObject({ kind: 'fight', option: 't0' });
    // The queue moves to version 8 because b came, but the place of a is the same, so the dialog
    // stays and nothing is told.
    context = contextOf(null, binding(round({ memberships: [target, place('b', 2)], queue_version: '8' })));
    await vm.contexts.load(true);
    expect([vm.dialog?.kind, told]).toEqual(['fight', []]);
    // Now the place itself has version 2 instead of the one chosen against, so the dialog closes
    // and asks for a new choice.
    context = contextOf(null, binding(round({ memberships: [{ ...target, version: '2' }] })));
    await vm.contexts.load(true);
    expect([vm.dialog, told]).toEqual([undefined, ['麦序或目标已更新，请重新选择打他目标']]);
  });

  test('tells what became of the other', async () => {
    const standby = { outcome: 'displaced', target_membership: place('a', 1, { state: 'standby' }) };
    await open({ ...free, max_member_count: 1 });
    const fight = vi.spyOn(vm.api, 'fightQueueCycleMembership').mockResolvedValue(standby);
    vm.entries.openFight(vm.scene.shown.members[0]);
    vm.entries.confirmAgainst();
    // Pressed again while the first request is under way: the list of calls below holds one entry,
    // so this one sent nothing.
    vm.entries.confirmAgainst();
    await vi.waitFor(() => expect(told).toEqual(['打他成功，A 已进入预备补排队列']));
    // The request names the queue version 7 and the place's version 1 as they were seen, then the
    // task and a request id. With the single place taken, the task offered is t2, where the test
    // above got t0 against the same place in a round with default size.
    expect(fight.mock.calls).toEqual([['g1', 'c1', 'm-a', '7', '1', 't2', expect.any(String)]]);
  });

  test('keeps its name while the same task is tried again', async () => {
    await open({ memberships: [tasked('me', 1, 0)] });
    // Faked after open has finished, so that the pauses between the tries pass without real
    // waiting.
    vi.useFakeTimers();
    const upgrade = vi.spyOn(vm.api, 'upgradeQueueCycleMembershipTask').mockRejectedValue(refusal(0));
    vm.entries.openUpgrade(vm.scene.shown.members[0]);
    /** The ids that go out until it gives up. */
    const press = async () => {
      upgrade.mockClear();
      vm.entries.confirmAgainst();
      await vi.advanceTimersByTimeAsync(5000);
      expect([vm.busy, upgrade.mock.calls.length]).toEqual(['', 3]);
      // The request id is the last argument. Three tries of one press must share it, so the set
      // has one entry.
      const ids = new Set(upgrade.mock.calls.map((call) => call.at(-1)));
      expect(ids.size).toBe(1);
      return [...ids];
    };
    const first = await press();
    // Giving up doesn't end the attempt: the same task pressed again goes out under the same id.
    // Choosing another task makes it a different write, which needs a new one.
    expect(await press()).toEqual(first);
    vm.entries.chooseTask('t2');
    expect(await press()).not.toEqual(first);
    vi.useRealTimers();
  });
});

test('a cancelled place is named by the versions that were seen; a 422 reads nothing anew', async () => {
  await open({ memberships: [place('me', 1, { version: '3' })] });
  const cancel = vi.spyOn(vm.api, 'cancelQueueCycleMembership').mockRejectedValue(refusal(422, '不能取消'));
  const { cycle, members } = vm.scene.shown;
  // Not awaited on purpose: askCancel comes while this request is still open and is turned away
  // with the busy notice, which the refusal then replaces.
  vm.entries.cancel(cycle!, members[0]);
  vm.entries.askCancel(cycle, members[0]);
  expect(vm.notice).toBe('正在处理其他排麦操作');
  await vi.waitFor(() => expect(vm.notice).toBe('不能取消'));
  // 7 is the version of the queue and 3 that of the place, both taken from what was on show.
  expect(cancel.mock.calls).toEqual([['g1', 'c1', 'm-me', '7', '3', expect.any(String)]]);
  // Unlike a refused sign-up, which reads the list even after a 422, a refused cancel leaves it as
  // it is.
  expect(readContext).not.toHaveBeenCalled();
});

test('sign-up that begins anew is asked about with its new time', async () => {
  const permissions = { ...DEFAULT_HALL_CYCLE_PERMISSIONS, can_manage_queue: true };
  await open({ permissions, memberships: [tasked('a', 1, 0, { source_kind: 'TOP_CARD' })] });
  vm.cycles.ask('requeue');
  // The one member came in by TOP_CARD, so the impact counts one member and one card, but no task.
  expect(vm.confirmation).toMatchObject({
    kind: 'requeue',
    label: '下一档麦序',
    range: '21:00-22:00',
    nextCollection: '20:10-20:50',
    impact: { memberCount: 1, taskCount: 0, cardCount: 1 },
  });
});

describe('the panel', () => {
  test('remembers how much of it was shown', async () => {
    await open();
    expect(vm.mode).toBe('expanded');
    vm.setMode('hidden');
    const stored = () =>
      Object.fromEntries(Object.keys(localStorage).map((key) => [key, localStorage.getItem(key)]));
    // Keys carry the user and the group, so neither shares the setting with another. The second
    // key keeps the mode from before hiding, so it still says expanded.
    expect(stored()).toEqual({
      'hall_chat_header_expanded:me:g1': 'hidden',
      'hall_chat_header_visible_mode:me:g1': 'expanded',
    });
  });

  // Each case starts with c1 open for booking, lets it become the serving round, and then reaches
  // the minute at which c2 opens. A place of one's own in c1, or having asked for it, keeps it on
  // show.
  test.each<[string, string, Partial<HallQueueCycle>, boolean]>([
    ['moves on to the hour whose sign-up opens', 'c2', {}, false],
    ['stays with whoever is on the mic', 'c1', { memberships: [place('me', 1)] }, false],
    ['stays with whoever asked for the running hour', 'c1', {}, true],
  ])('%s', async (_what, shown, running, asks) => {
    const now = binding(
      round({ cycle_id: 'c0', coverage_start_at: at('20:00'), coverage_end_at: at('21:00') }),
    );
    const next = binding(round(running));
    const hours = { coverage_start_at: at('22:00'), coverage_end_at: at('23:00') };
    const last = binding(round({ cycle_id: 'c2', ...hours, collection_open_at: at('20:15') }));
    await open({}, contextOf(now, next));
    expect(vm.scene.shown.cycle?.cycle_id).toBe('c1');
    // c1 moves from booking to serving. The selection follows it, so the panel shows the same
    // round under its new role.
    context = contextOf(next, last);
    await vm.contexts.load(true);
    expect([vm.selected, vm.scene.shown.cycle?.cycle_id]).toEqual(['serving', 'c1']);
    // The selection is already serving, so its value stays the same; what counts is that the user
    // asked for it.
    if (asks) vm.select('serving');
    // Both rounds stay as they are and the server's clock alone moves, to the very minute c2
    // opens.
    context = { ...context, server_time: at('20:15') };
    await vm.contexts.load(true);
    expect(vm.scene.shown.cycle?.cycle_id).toBe(shown);
  });
});

// From 20:39 the next deadline is one minute off: 60,000 ms and 50 more, so the timer fires just
// after it, not before. At 22:00 no deadline is left, hence undefined.
test.each([
  ['20:39', 60_050],
  ['21:59', 60_050],
  ['22:00', undefined],
])('at %s the next deadline is %s ms away', (clock, wait) => {
  const scene = lineupScene(overview, contextOf(null, binding(round())), 'booking');
  expect(untilNextDeadline(scene, Date.parse(at(clock)))).toBe(wait);
});

test('a deadline far away is looked at again before a timer can hold it', () => {
  // The second deadline can't be parsed as a date and mustn't spoil the result, for instance by
  // turning the smallest wait into NaN.
  const far = round({ coverage_end_at: '2025-05-01T00:00:00Z', task_update_deadline_at: '待定' });
  const scene = lineupScene(overview, contextOf(null, binding(far)), 'booking');
  // Timers hold at most 2,147,483,647 ms, about 24.8 days, and a longer delay would fire at once.
  // The wait is cut off below that limit.
  expect(untilNextDeadline(scene, Date.parse(at('21:00')))).toBe(2_147_000_000);
});
