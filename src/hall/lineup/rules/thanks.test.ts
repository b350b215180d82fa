/*
 * Checks the thanks rules from one valid set of fields: each row overrides a single field, so the
 * expected refusal or rejection comes from that change alone. The validator is compared with its
 * exact sentence, the message reader with a record or undefined.
 */
import { expect, test } from 'vitest';
import { parseThanksSentEvent, validateHallThanksFields } from './thanks';

const fields = { title: '今晚最温柔的声音', today_waves: '12.5', week_waves: '0', remarks: '' };

test.each<[Partial<typeof fields>, string]>([
  [{}, ''],
  [{ title: '😀'.repeat(30) }, ''],
  [{ title: '  ' }, '请填写名称，最多30字'],
  [{ title: '长'.repeat(31) }, '请填写名称，最多30字'],
  ...['00', '-1', '1.', '123456789', '1.234', '1e3', ''].map(
    (today_waves): [Partial<typeof fields>, string] => [
      { today_waves },
      '波数须为非负数字，最多8位整数和2位小数',
    ],
  ),
  [{ remarks: 'a\n'.repeat(14) }, ''],
  [{ remarks: 'a\n'.repeat(15) }, '备注最多15行、2000字'],
])('a card with %j: %j', (change, refusal) => {
  expect(validateHallThanksFields({ ...fields, ...change })).toBe(refusal);
});

/**
 * The numeric target_name isn't text, so the reader makes it an empty string and still accepts the
 * card. The effect lasts exactly 10 seconds, the longest span allowed; the row ending at 10.001 is
 * one millisecond over.
 */
const payload = {
  ...fields,
  schema_version: 1,
  thanks_id: 'thanks_1',
  group_no: 'g1',
  target_uid: 'u1',
  target_name: 5,
  occurred_at: '2024-05-01T12:00:00Z',
  play_until: '2024-05-01T12:00:10Z',
};
const parse = (change = {}) =>
  parseThanksSentEvent({ eventType: 'hall.thanks.sent', payload: { ...payload, ...change } });

test('a sent card is read from its message', () => {
  expect(parse()).toMatchObject({ id: 'thanks_1', target_name: '', status: 'activated', ...fields });
  expect(parseThanksSentEvent({ eventType: 'hall.away.changed', payload })).toBeUndefined();
});

test.each([
  { schema_version: '1' },
  { thanks_id: 'a.b' },
  { thanks_id: 'a'.repeat(101) },
  { target_uid: '' },
  { play_until: payload.occurred_at },
  { play_until: '2024-05-01T12:00:10.001Z' },
  { title: '' },
])('one with %j is none', (change) => {
  expect(parse(change)).toBeUndefined();
});
