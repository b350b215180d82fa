/*
 * Checks lineupScene and the labels against the sample records. The scene tests use three rounds
 * that follow each other hour by hour, and compare which tab counts and whose places appear. The
 * label tests pin the exact instants and values at which one text gives way to the next.
 */
import { expect, test } from 'vitest';
import type { HallGear } from '../../core/records/runtime';
import { cycleStageLabel, deadlineCountdown, membershipSourceLabel } from './labels';
import { at, binding, contextOf, overview, place, round } from './samples';
import { lineupScene } from './scene';

/**
 * The round's only member has the round's id as uid, so the members that are shown tell which
 * round they came from.
 */
const hour = (start: string, end: string, id: string) =>
  binding(
    round({
      cycle_id: id,
      coverage_start_at: at(start),
      coverage_end_at: at(end),
      memberships: [place(id, 1)],
    }),
  );
const now = hour('20:00', '21:00', 'c0');
const next = hour('21:00', '22:00', 'c1');
const later = hour('22:00', '23:00', 'c2');

/** What is shown: the tab that counts, how the round is drawn, whose places. */
const seen = (...[context, selected]: [ReturnType<typeof contextOf> | null, string]) => {
  // Reduces a scene to three values, for example "booking", "booking" and "c1".
  const { effective, displayPanel, shown } = lineupScene(overview, context, selected);
  return [effective, displayPanel, shown.members.map(({ uid }) => uid).join()];
};

test('the panel shows the chosen hour, and another when that one is gone', () => {
  const all = contextOf(now, next, [later]);
  expect(seen(all, 'booking')).toEqual(['booking', 'booking', 'c1']);
  expect(seen(all, 'serving')).toEqual(['serving', 'serving', 'c0']);
  // The key joins the round's id and its segment's id, and binding makes the latter "s-c2" out of
  // "c2".
  const key = 'supplemental:c2:s-c2';
  expect(seen(all, key)).toEqual([key, key, 'c2']);
  // The key no longer matches a later round and there is no next hour, so the choice falls back to
  // serving. In the line after it nothing is served, and it falls to booking.
  expect(seen(contextOf(now, null), key)).toEqual(['serving', 'serving', 'c0']);
  expect(seen(contextOf(null, next), 'serving')).toEqual(['booking', 'booking', 'c1']);
});

test('a later round is listed once, and not beside the tab that shows it', () => {
  // The first extra binding has the same window as the next tab and is dropped, and c2 comes twice
  // but is kept once.
  const { tabs } = lineupScene(overview, contextOf(now, next, [next, later, later]), 'booking');
  expect(tabs.next?.cycle?.cycle_id).toBe('c1');
  expect(tabs.supplemental.map(({ cycle }) => cycle?.cycle_id)).toEqual(['c2']);
});

test('a round that is served while sign-up runs is one tab', () => {
  // The booking tab has the same window as the current one, so it can't become next, and the
  // single tab takes the booking panel.
  const { tabs, sameCycle, hasNext, displayPanel } = lineupScene(overview, contextOf(now, now), 'booking');
  expect([tabs.current.panel, sameCycle, hasNext, displayPanel]).toEqual(['booking', true, false, 'booking']);
});

test('without rounds the gears stand in, and nothing can be written to them', () => {
  // The two entries differ in queue_type, which is also their uid: the host is to be left out of
  // the members and the task kept.
  const gear: HallGear = {
    session_id: 'g1',
    version: '1',
    state: 'collecting',
    planned_start_at: at('20:00'),
    planned_end_at: at('21:00'),
    queue_version: '1',
    max_member_count: 8,
    hosts: [{ uid: 'host', display_name: '知夏' }],
    slots: [],
    entries: ['host', 'task'].map((queue_type, index) => ({
      entry_id: `e${index}`,
      entry_no: String(index),
      uid: queue_type,
      display_name: '',
      queue_type,
      state: 'eligible',
      position: index,
      version: '1',
    })),
  };
  // A current gear stands for both the served round and the one to sign up for, which makes them
  // the same cycle and the panel "booking". No binding exists, so heldCycle has nothing to find.
  const current = lineupScene({ ...overview, current_gear: gear }, null, 'booking');
  expect(current.shown.members).toMatchObject([{ uid: 'task', entry_kind: 'task' }]);
  expect([current.displayPanel, current.isServing, current.bindings]).toEqual(['booking', true, []]);
  // A next gear fills the booking round and the summary. It has no segment, so no next tab arises,
  // and the panel shows the current tab with its null round.
  const coming = lineupScene({ ...overview, next_gear: gear }, null, 'booking');
  expect([coming.isServing, coming.summary.cycle?.cycle_id, coming.shown.cycle]).toEqual([false, 'g1', null]);
});

// Each clock time is the first instant of its stage, as the comparisons in cycleStageLabel are
// strict: 20:40 is no longer sign-up but repair.
test.each([
  ['19:59', '下一轮 · 等待开放'],
  ['20:00', '正在收集'],
  ['20:40', '补排中'],
  ['20:50', '等待服务'],
  ['21:00', '当前排档'],
  ['22:00', '本轮已结束'],
])('at %s a round is at %s', (clock, label) => {
  expect(cycleStageLabel(round(), at(clock))).toBe(label);
});

// 5999 s is the last value with digits and 6000 s the first without. At 0 s the deadline has
// already passed.
test.each([
  [5999, 'running', '99:59'],
  [5998.2, 'running', '99:59'],
  [6000, 'later', '距截止仍有 100 分钟，将于 20:40 截止'],
  [0, 'expired', '已于 20:40 截止'],
])('%d s before a deadline', (seconds, state, label) => {
  const close = at('20:40');
  expect(deadlineCountdown(close, null, Date.parse(close) - seconds * 1000)).toMatchObject({ state, label });
});

test('a deadline whose time has not begun, or is unknown, has no countdown', () => {
  const early = deadlineCountdown(at('20:40'), at('20:00'), Date.parse(at('19:00')));
  expect(early).toMatchObject({ label: '尚未开放，将于 20:00 开放', displayText: '待开放' });
  // The missing deadline is found before the opening time is looked at.
  expect(deadlineCountdown('', at('20:00'), 0).displayText).toBe('--');
  expect(deadlineCountdown(at('20:40'), '待定', 0).label).toBe('开放时间待同步');
});

// The rows follow the ranking from card to default. "Proxy" is matched in lower case, and
// "constructor" must not reach what objects inherit.
test.each([
  [{ top_card_type: 'newcomer', bought_slot: 'buy8' }, '置顶卡（新人置顶）'],
  [{ bought_slot: 'buy8' }, '买位（buy8）'],
  [{ source_kind: 'Proxy' }, '代排'],
  [{ source_kind: 'constructor', entry_kind: 'repair' }, '任务补排'],
  [{}, '任务排麦'],
] as const)('a place with %j came by %s', (more, label) => {
  expect(membershipSourceLabel(place('a', 1, more))).toBe(label);
});
