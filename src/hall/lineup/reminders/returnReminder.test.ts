/*
 * Checks how a raw command becomes a reminder, or none, and how its text is shortened. One valid
 * command serves as the base, and each case changes a single part of it or of its payload, so a
 * refusal can be put down to that part.
 */
import { expect, test } from 'vitest';
import { Channel } from '../../../im/Channel';
import { clipReminderText, parseReturnReminder } from './returnReminder';

/**
 * The user is the second target and has spaces around the id, so a match needs the search to go on
 * past the first and to trim.
 */
const payload = {
  targets: [{ uid: 'other' }, { uid: ' me ' }],
  reminder_text: ' 回\n\t来 ',
  event_id: 'inner',
};
const param = { schema_version: 1, event_type: 'hall.queue.reminder.requested', payload };
const parse = (change: object = {}, inside: object = {}, type = 2) => {
  const content = { cmd: 'hallRuntimeChanged', param: { ...param, ...change } };
  // Writes into the object just spread above, so the shared `param` stays as it is for the next
  // case.
  if ('payload' in content.param) Object.assign(content.param, { payload: { ...payload, ...inside } });
  return parseReturnReminder({ channel: new Channel('g1', type), content }, 'me');
};

test('a reminder names the group, itself and its text', () => {
  expect(parse()).toEqual({ groupNo: 'g1', eventID: 'inner', reminderText: '回 来' });
  // The outer id wins over the one in the payload, and a text that is a number counts as empty.
  expect(parse({ event_id: 'outer' }, { group_no: 'g1', reminder_text: 5 })).toEqual({
    groupNo: 'g1',
    eventID: 'outer',
    reminderText: '',
  });
});

test.each([
  ['of another version', { schema_version: '1' }, {}],
  ['of another event', { event_type: 'hall.away.changed' }, {}],
  ['of another group', {}, { group_no: 'g2' }],
  ['for others', {}, { targets: [{ uid: 'other' }, null, 'me'] }],
  ['for nobody', {}, { targets: 'me' }],
])('a command %s is none', (_what, change, inside) => {
  expect(parse(change, inside)).toBeUndefined();
});

test('only groups remind', () => expect(parse({}, {}, 1)).toBeUndefined());

test('a text of up to 60 characters stays whole', () => {
  // The ellipsis counts towards the limit: 61 characters become 59 and the ellipsis, 60 in all.
  expect(clipReminderText('长'.repeat(60))).toHaveLength(60);
  expect(clipReminderText('长'.repeat(61))).toBe(`${'长'.repeat(59)}…`);
});
