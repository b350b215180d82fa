// @vitest-environment happy-dom
import { describe, expect, it } from 'vitest';
import type {
  HallCycleRuntimeContext,
  HallGear,
  HallGearSlot,
  HallQueueMembership,
} from '../records/runtime';
import { hourSlotAt, pickHallBinding, plannedSlotAt } from './bindings';
import { activeMemberships, formatTaskValueText, mergeGearEntryDetails, standbyMemberships } from './lineup';
import { groupMembersByInitial, hallMemberInitial } from './members';
import { normalizeHeaderMode, resolveVisibleHeaderMode } from './panelModes';
import { hallTopCardType } from './topCards';

describe('the binding of a context', () => {
  // Names the same occurrence as the older context below, which is what lets the two be joined.
  const segment = { occurrence_id: 'o1' };
  const older = {
    serving_segment: segment,
    serving_cycle: { cycle_id: 'c' },
    occurrence: { occurrence_id: 'o1', schedule_id: 's' },
    schedule: { schedule_id: 's' },
  };
  // Takes any object, so that a case can give just the fields it is about.
  const pick = (context: object, which: 'serving' | 'booking' = 'serving') =>
    pickHallBinding(context as HallCycleRuntimeContext, which);

  it('is what the service says, even when that is nothing', () => {
    // The older parts are still there and would make a binding, but an explicit null wins over
    // them.
    expect(pick({ ...older, serving_binding: null })).toBeNull();
    // Only the serving key is present, yet that makes the whole context explicit, so the absent
    // booking binding reads as null.
    expect(pick({ ...older, serving_binding: null }, 'booking')).toBeNull();
  });
  it('is put together from the parts that older services send, as far as they belong together', () => {
    expect(pick(older)).toEqual({
      schedule: older.schedule,
      occurrence: older.occurrence,
      segment,
      cycle: older.serving_cycle,
    });
    // The segment belongs to o1, so o2 is dropped. The schedule is dropped too, although its id
    // matches, because no occurrence is left to tie it to.
    expect(pick({ ...older, occurrence: { occurrence_id: 'o2', schedule_id: 's' } })).toMatchObject({
      schedule: null,
      occurrence: null,
    });
    expect(pick(older, 'booking')).toBeNull();
  });
});

describe('the hour of a moment', () => {
  const at = (time: string) => `2026-01-01T${time}:00Z`;
  // Two and a half hours make three slots. 22:10 is 130 minutes in and so in the third, 21:00
  // already belongs to the second, and 23:00 and 19:00 are pulled to the nearest end.
  it.each([
    ['22:10', 3],
    ['23:00', 3],
    ['19:00', 1],
    ['21:00', 2],
  ])('at %s is number %i', (time, number) => {
    expect(hourSlotAt(at('20:00'), at('22:30'), at(time))).toMatchObject({ number, total: 3 });
  });
  it('ends where the last one is cut short', () => {
    // The third hour starts at 22:00 and would run to 23:00, but the end of the span cuts it to
    // 22:30.
    const slot = hourSlotAt(at('20:00'), at('22:30'), at('22:10'));
    expect(slot?.endAt.toISOString()).toBe('2026-01-01T22:30:00.000Z');
    // A span without length has no hours, so there is no slot to give.
    expect(hourSlotAt(at('20:00'), at('20:00'), at('20:00'))).toBeNull();
  });
  it('follows a plan, in the order of the plan', () => {
    // The plan lists number 2, from 21:00 to 22:00, before number 1, from 20:00 to 21:00, so order
    // and number can be told apart.
    const slots = [2, 1].map((slot_index) => ({
      slot_index,
      planned_start_at: at(`${19 + slot_index}:00`),
      planned_end_at: at(`${20 + slot_index}:00`),
    })) as HallGearSlot[];
    const numberAt = (time: string) => plannedSlotAt(slots, at('20:00'), at('22:00'), at(time))?.number;
    // 20:30 lies within number 1. 23:00 lies outside and takes the last of the plan, also number
    // 1; 19:00 is before the first listed hour and takes that, number 2.
    expect(['20:30', '23:00', '19:00'].map(numberAt)).toEqual([1, 1, 2]);
    // An empty plan falls back on whole hours from the start: 21:30 is 90 minutes in, so number 2.
    expect(plannedSlotAt([], at('20:00'), at('22:00'), at('21:30'))?.number).toBe(2);
  });
});

describe('the lineup', () => {
  const member = (fields: Partial<HallQueueMembership>) =>
    ({ state: 'eligible', is_serving: false, membership_no: '1', ...fields }) as HallQueueMembership;

  it('knows who holds a place, whatever the case of the state', () => {
    // The same three serve both lists. The standby list drops only those who have left, so it
    // keeps STANDBY and eligible alike.
    const memberships = ['Transferred', 'STANDBY', 'eligible'].map((state) => member({ state }));
    const cycle = { memberships, standby_memberships: memberships } as never;
    expect(activeMemberships(cycle).map(({ state }) => state)).toEqual(['eligible']);
    expect(standbyMemberships(cycle).map(({ state }) => state)).toEqual(['STANDBY', 'eligible']);
    expect(activeMemberships(null)).toEqual([]);
  });
  it('takes task and card from the gear when it lacks them', () => {
    const task = { task_id: 't' };
    // The host's entry has the same number and comes first, so a search by number alone would
    // bring the wrong card and no task.
    const gear = {
      entries: [
        { entry_no: '1', queue_type: 'host', top_card_type: 'active' },
        { entry_no: '1', queue_type: 'task', top_card_type: ' charm ', task },
      ],
    } as unknown as HallGear;
    // No entry has this number and nothing else changes, so the very same object must come back,
    // which toBe checks by identity.
    const plain = member({ membership_no: '2' });
    const [merged, same] = mergeGearEntryDetails(
      [member({ entry_kind: 'task', is_serving: true }), plain],
      gear,
    );
    expect(merged).toMatchObject({ state: 'serving', task, top_card_type: 'charm' });
    expect(same).toBe(plain);
  });
  it.each([
    ['3', '3.0'],
    ['3.00', '3.0'],
    ['12.340', '12.34'],
    [' 7 ', '7.0'],
    ['很多', '很多'],
  ])('shows the task value "%s" as %s', (value, text) => {
    expect(formatTaskValueText(value)).toBe(text);
  });
  it('knows the kinds of cards by their keys', () => {
    // Spaces around a key are ignored, its case is not.
    expect([' charm ', 'CHARM', ''].map((key) => hallTopCardType(key)?.label)).toEqual([
      '魅力置顶',
      undefined,
      undefined,
    ]);
  });
});

it('groups members by the sound of their names', () => {
  const groups = groupMembersByInitial(['张三', '李四', 'Alice', '123', '赵云'], (name) => name);
  expect(groups.map(({ label, items }) => [label, ...items])).toEqual([
    ['A（1人）', 'Alice'],
    ['L（1人）', '李四'],
    ['Z（2人）', '张三', '赵云'],
    ['其他（1人）', '123'],
  ]);
  // A name of spaces isn't empty, so the uid doesn't step in and the question mark is shown.
  expect(hallMemberInitial({ name: '  ', uid: 'u' })).toBe('?');
});

it('reads how the panel was left', () => {
  expect([null, '1', '0', 'compact', 'hidden'].map(normalizeHeaderMode)).toEqual([
    'expanded',
    'expanded',
    'compact',
    'compact',
    'hidden',
  ]);
  // With nothing stored, a hidden panel comes back compact.
  expect(resolveVisibleHeaderMode(null, 'hidden')).toBe('compact');
});
