/*
 * Pins down which sentence each check gives, and so the order in which its conditions are looked
 * at. Rounds and situations come from the sample builders, and each case overrides only the fields
 * it is about. Clock times are mostly chosen on the edge of a window, to show whether the edge
 * itself still counts. An empty string means that the write may be sent, while `undefined` stands
 * for a check that returned null, where no button is offered.
 */
import { describe, expect, test } from 'vitest';
import type { HallQueueCycle, HallQueueMembership } from '../../core/records/runtime';
import { DEFAULT_HALL_CYCLE_PERMISSIONS } from '../../core/runtime/lineup';
import {
  awayReplaceStatus,
  boughtSlotCheck,
  clearCheck,
  fightStatus,
  insertRefusal,
  joinRefusal,
  type LineupTarget,
  membershipCancelCheck,
  requeueCheck,
  type Situation,
  snapshotOf,
  upgradeTaskStatus,
} from './checks';
import { freePlaces } from './places';
import { at, place, round, situation, tasked } from './samples';
import type { JoinKind } from './windows';

/**
 * Can manage the round on top of the default rights; the tests of proxy sign-up, late cancelling,
 * replacing and emptying rely on it.
 */
const manager = { ...DEFAULT_HALL_CYCLE_PERMISSIONS, can_manage_queue: true };
/**
 * Lacks the right to queue, which blocks both signing up oneself and, without the managing right,
 * signing up others.
 */
const stranger = { ...DEFAULT_HALL_CYCLE_PERMISSIONS, can_queue_self: false };
/** Nobody in it can be made to go. */
const kept = [
  place('a', 1, { entry_kind: 'fixed' }),
  tasked('b', 2, 0, { source_kind: 'top_card' }),
  tasked('host', 3, 0),
];

/**
 * What the round is like, changes to the round, the kind asked for, the expected sentence, and
 * changes to the situation around the round.
 */
type Case = [string, Partial<HallQueueCycle>, JoinKind, string, Partial<Situation>?];

test.each<Case>([
  ['while sign-up is open', {}, 'normal', ''],
  ['with the context on its way', {}, 'normal', '排麦轮次同步失败，请稍后重试', { syncError: '断网' }],
  ['without any task value', { task_options: [] }, 'task', '当前排档未设置可用任务分值'],
  ['without the right', { permissions: stranger }, 'normal', '你没有排麦权限'],
  ['who is in already', { memberships: [place('a', 2), place('me', 5)] }, 'normal', '你已排在第 2 位'],
  [
    'who stands by',
    { standby_memberships: [place('me', 1, { state: 'STANDBY' })] },
    'task',
    '你已在本轮预备补排队列中',
  ],
  ['into a full round without a task', { max_member_count: 0 }, 'normal', '本轮麦序已满'],
  [
    'into a full round where a weaker task is',
    { memberships: [...kept.slice(1), tasked('c', 1, 0)] },
    'task',
    '',
  ],
  [
    'into a full round of equal tasks',
    { memberships: [...kept.slice(1), tasked('c', 1, 1)] },
    'task',
    '本轮麦序已满，且没有任务档位低于所选档位的成员可顶替',
  ],
  [
    'into a full round where somebody has no task',
    { memberships: [...kept.slice(1), place('c', 1)] },
    'task',
    '',
  ],
  [
    'into a full round whose members all stay',
    { memberships: kept },
    'task',
    '本轮麦序已满，且没有任务档位低于所选档位的成员可顶替',
  ],
  [
    'where a bought place leaves a regular one free',
    { memberships: [...kept.slice(1), place('c', 3, { bought_slot: 'buy8' })] },
    'normal',
    '',
  ],
  ['without a chosen task value', {}, 'task', '请选择任务分值', { taskValue: '' }],
  ['too early', {}, 'normal', '排麦将于 20:00 开放', { now: at('19:59') }],
  ['in time for repairs, with a task', {}, 'task', '', { now: at('20:40') }],
  ['too late for repairs', {}, 'normal', '补排已于 20:50 截止', { now: at('20:50') }],
  [
    'too late without repairs',
    { repair_close_at: null },
    'normal',
    '排麦已于 20:40 截止',
    { now: at('20:45') },
  ],
  ['in a locked round, still as a repair', { state: 'locked' }, 'normal', '', { now: at('20:45') }],
  ['in a locked round before repairs', { state: 'LOCKED' }, 'task', '本轮排麦已结束'],
  [
    'in a round that ends before sign-up does',
    { coverage_end_at: at('20:05') },
    'normal',
    '排麦已于 20:05 截止',
  ],
])('signing up %s', (_when, cycle, kind, refusal, more) => {
  // No snapshot is passed, so the panel's own round is judged. The number in the sentence is the
  // rank after sorting, not the stored position: with places 2 and 5 taken, the user at 5 is told
  // 2.
  expect(joinRefusal(situation(round(cycle), more), kind)).toBe(refusal);
});

describe('signing up somebody else', () => {
  test('takes one right or the other, and never becomes a repair', () => {
    const refusal = (permissions: typeof manager, more = {}) =>
      joinRefusal(situation(round({ permissions }), more), 'task', true);
    // The managing right alone is enough for a proxy, even for somebody who may not queue for
    // himself.
    expect(refusal({ ...manager, can_queue_self: false })).toBe('');
    expect(refusal(stranger)).toBe('你没有代排权限');
    // At 20:45 the user's own sign-up would count as a repair, open until 20:50. The proxy's stays
    // one with a task and so ends at 20:40.
    expect(refusal(manager, { now: at('20:45') })).toBe('排麦已于 20:40 截止');
  });

  test('looks at the one who is signed up', () => {
    // The user is in the round too, which must not matter when somebody else is signed up: only
    // `a` is refused, `b` gets through.
    const now = situation(round({ memberships: [place('a', 1), place('me', 2)] }));
    expect(joinRefusal(now, 'task', true, undefined, { uid: 'a' })).toBe('该成员已在本轮麦序');
    expect(joinRefusal(now, 'task', true, undefined, { uid: 'b' })).toBe('');
  });
});

test('a fresh reading decides who is in the round, and whether there is one', () => {
  const now = situation();
  // The panel's own round still has room. The refusal can only come from the snapshot, where one
  // member fills the single place, and a normal sign-up is refused there without comparing tasks.
  const full = round({ max_member_count: 1, memberships: [tasked('a', 1, 2)] });
  expect(joinRefusal(now, 'normal', false, snapshotOf(full, now.now))).toBe('本轮麦序已满');
  // The panel still shows a round but the fresh reading has none, which is told as a switch of
  // rounds and not as a failed sync.
  expect(joinRefusal(now, 'normal', false, snapshotOf(null, now.now))).toBe('排麦轮次已切换，请重新操作');
});

test('a bought place takes none of the regular ones', () => {
  const memberships = [place('a', 1), place('b', 2, { bought_slot: 'buy8' })];
  // Two places in all and two members, but the bought one isn't counted: 2 - 1 leaves 1.
  expect(freePlaces(round({ max_member_count: 2, memberships }))).toBe(1);
});

test.each<[string, string, Partial<HallQueueCycle>?]>([
  ['20:30', '排麦尚未截止，请在 20:40 前直接排麦'],
  ['20:40', ''],
  ['20:55', '插队已于 20:55 截止'],
  ['20:45', '当前轮次未开启插队', { insert_enabled: false }],
  ['20:45', '你已在当前麦序中', { memberships: [place('me', 1)] }],
  [
    '20:45',
    '本轮麦序已满，没有可顶替的成员',
    { max_member_count: 1, memberships: [place('a', 1, { is_serving: true })] },
  ],
])('jumping the queue at %s: %j', (clock, refusal, cycle) => {
  // Jumping begins at the very minute sign-up ends, 20:40, and 20:55 is already too late. In the
  // last case the only member is being served, so nobody can give way in the full round.
  expect(insertRefusal(situation(round(cycle), { now: at(clock) }))).toBe(refusal);
});

test.each([
  ['t1', '20:10', ''],
  ['t0', '20:10', '所选任务分值低于买8最低值 10.0'],
  ['t1', '20:31', '已过买8截止时间'],
  ['', '20:10', '请先选择任务分值'],
])('buying a place with task %j at %s', (key, clock, reason) => {
  // The deadline of 20:30 lies before the end of sign-up at 20:40, so at 20:31 the refusal comes
  // from the rule of the bought place and not from the sign-up window.
  const cycle = round();
  const rule = { slot: 'buy8', min_value: '10', deadline_at: at('20:30') } as const;
  // An empty key finds no option, which stands for a user who hasn't chosen a task yet.
  const option = cycle.task_options.find((one) => one.key === key);
  expect(boughtSlotCheck(situation(cycle, { now: at(clock) }), cycle, rule, option).reason).toBe(reason);
});

const mine = place('me', 1);
// The two deadlines treat their edge differently. Without a named one, cancelling ends with
// sign-up and 20:40 itself is too late; a named deadline of 20:45 still allows 20:45 and refuses
// 20:46.
test.each<[string, HallQueueMembership, Partial<HallQueueCycle>, string, string]>([
  ['before sign-up closes', mine, {}, '20:39', ''],
  ['once it has closed', mine, {}, '20:40', '已超过 20:40 的取消截止时间'],
  ['at the named deadline', mine, { normal_cancel_deadline_at: at('20:45') }, '20:45', ''],
  ['after it', mine, { normal_cancel_deadline_at: at('20:45') }, '20:46', '已超过 20:45 的取消截止时间'],
  [
    'with a task that binds',
    tasked('me', 1, 1),
    { task_cancel_policy: 'never' },
    '20:10',
    '群设置不允许取排',
  ],
  ['as a manager, however late', place('a', 1), { permissions: manager }, '21:59', ''],
  ['of somebody else', place('a', 1), {}, '20:10', '你没有取消该麦序的权限'],
  ['with a top card', place('me', 1, { source_kind: 'top_card' }), {}, '20:10', '置顶卡麦序不能自行取消'],
  ['while standing by', place('me', 1, { state: 'standby' }), {}, '21:30', ''],
  [
    'while serving',
    place('me', 1, { is_serving: true }),
    {},
    '20:10',
    '成员正在服务，当前服务时段内不能再取消',
  ],
])('cancelling a place %s', (_when, membership, more, clock, reason) => {
  // The same membership goes into the round and into the check, so the round's own lists and the
  // judged place agree.
  const cycle = round({ memberships: [membership], ...more });
  expect(membershipCancelCheck(situation(cycle, { now: at(clock) }), cycle, membership).reason).toBe(reason);
});

describe('the buttons at a place', () => {
  // One place and one member make the round full, and only then are tasks compared. Without it any
  // enabled task will do, which is why the strongest task can be fought in the first case but not
  // in the third.
  const full = { max_member_count: 1 };
  test.each<[string, HallQueueMembership, Partial<HallQueueCycle>, string | undefined]>([
    ['with a place left', tasked('a', 1, 2), {}, ''],
    ['weaker than some task', tasked('a', 1, 1), full, ''],
    ['with the strongest task', tasked('a', 1, 2), full, '没有高于对方的可选任务'],
    [
      'whose tier is unknown',
      tasked('a', 1, 1, { task_priority: null }),
      full,
      '对方任务优先级待同步，暂时无法比较',
    ],
    ['that is fixed', place('a', 1, { entry_kind: 'Fixed' }), {}, undefined],
    ['with a top card', place('a', 1, { source_kind: 'top_card' }), {}, undefined],
    ['who is away', place('a', 1, { away: { status: 'away', away_no: '1', version: '1' } }), full, undefined],
    ['of the user', place('me', 1), {}, undefined],
  ])('fighting somebody %s', (_who, membership, more, reason) => {
    const cycle = round({ memberships: [membership], ...more });
    // `undefined` means that the place has no button at all; an empty string means a button that
    // works, and a sentence one that is disabled.
    expect(fightStatus(situation(cycle), membership)?.reason).toBe(reason);
  });

  test.each<[string, HallQueueMembership, string | undefined]>([
    ['with a stronger one to choose', tasked('me', 1, 1), ''],
    ['with the strongest', tasked('me', 1, 2), undefined],
    ['that owes more than any', tasked('me', 1, 0, { task_value: '20.00' }), undefined],
    ['of somebody else', tasked('a', 1, 1), undefined],
    [
      'while away',
      tasked('me', 1, 1, { away: { status: 'away', away_no: '1', version: '1' } }),
      '离场未处理，暂时不能升任务',
    ],
  ])('raising the task %s', (_whose, membership, reason) => {
    // Having nothing stronger to choose hides the button, while an unsettled absence leaves it
    // there with a reason. A task of the lowest tier that owes 20.00 also finds nothing to rise
    // to.
    expect(upgradeTaskStatus(situation(round({ memberships: [membership] })), membership)?.reason).toBe(
      reason,
    );
  });

  test('only managers replace who is away for too long', () => {
    const away = { status: 'overdue', away_no: '1', version: '1' };
    const gone = place('a', 1, { away });
    const cycle = round({ memberships: [gone], permissions: manager });
    expect(awayReplaceStatus(situation(cycle), gone)).toEqual({ open: true, reason: '' });
    // The sample situation gives the user no managing right, so the same overdue member gets no
    // button.
    expect(awayReplaceStatus(situation(), gone)).toBeNull();
    const closed = { ...gone, away: { ...away, replace_disabled_reason: 'cycle_closed' } };
    // The service's code `cycle_closed` has to reach the user as a sentence.
    expect(awayReplaceStatus(situation(cycle), closed)?.reason).toBe('本轮麦序已结束');
  });
});

describe('emptying a round', () => {
  const reasons = (more: Partial<HallQueueCycle>, clock = '20:10') => {
    // Runs both checks on the same round, clearing first and reopening second, so one expectation
    // shows where they agree and where only reopening is stricter.
    const now = situation(round({ permissions: manager, memberships: [place('a', 1)], ...more }), {
      now: at(clock),
    });
    // The label is part of the target because the sentence for an empty round begins with it.
    const target: LineupTarget = { ...now.scene.shown, label: '下一档麦序' };
    return [clearCheck(now, target).reason, requeueCheck(now, target).reason];
  };

  test('is for managers, and needs somebody who is not yet served', () => {
    expect(reasons({})).toEqual(['', '']);
    expect(reasons({ permissions: stranger })).toEqual(['你没有清空麦序的权限', '你没有重开本轮排麦的权限']);
    expect(reasons({ memberships: [] })).toEqual(['下一档麦序为空', '下一档麦序为空']);
    const served = place('a', 1, { is_serving: true });
    // One member being served blocks both, whoever else is in the round.
    expect(reasons({ memberships: [served] })).toEqual(['存在正在服务的成员', '存在正在服务的成员']);
  });

  test('begins sign-up anew only where the later end still fits', () => {
    const short = { coverage_end_at: at('21:00') };
    // Sign-up opened at 20:00, so reopening at 20:10 moves the end of repairs by ten minutes, from
    // 20:50 to 21:00, just where the coverage ends. A minute later it would be 21:01 and no longer
    // fit.
    expect(reasons(short, '20:10')[1]).toBe('');
    expect(reasons(short, '20:11')[1]).toBe('顺延后将超出当前档期');
    // Only the second answer is looked at, since clearing doesn't depend on the end of repairs or
    // on the state of the round.
    expect(reasons({ repair_close_at: null })[1]).toBe('当前轮次未配置补排截止时间');
    expect(reasons({ state: 'scheduled' })[1]).toBe('当前轮次不在可重开排麦阶段');
  });
});
