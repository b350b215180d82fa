/*
 * Feeds events to decodeJSON as the service would send them, and checks the texts, cards and JSON
 * that come out. `event` does the decoding for the tests that need a whole message; reports and
 * time labels go straight to their functions. Times are given in UTC and expected in Beijing time,
 * eight hours later.
 */
import { describe, expect, it } from 'vitest';
import { hallEventTimeLabel, hallGearLabel, hallPayloadText, parseReportSubmissionEvent } from './eventTexts';
import { HallEventMessageContent } from './HallEventMessageContent';

function event(json: object): HallEventMessageContent {
  const content = new HallEventMessageContent();
  content.decodeJSON(json as Record<string, unknown>);
  return content;
}

describe('an event of a hall', () => {
  // The row with an empty summary and a list as payload shows that the defaults of decodeJSON step
  // in and that nothing throws.
  it.each([
    [{ event_type: 'hall.gear.opened', payload: { gear_label: '08–10' } }, '排档开始 08-10', false],
    [
      {
        event_type: 'hall.gear.closed',
        payload: {
          gear_label: '8-10',
          guild_name: ' 苍屿公会 ',
          planned_start_at: '2026-01-01T12:00:00Z',
          planned_end_at: '2026-01-01T14:30:00Z',
        },
      },
      '[苍屿公会] 排档结束 20-22:30',
      false,
    ],
    [
      { event_type: 'hall.thanks.sent', payload: { target_name: ' 知\n夏 ' } },
      '[感谢] 知 夏发出了感谢',
      true,
    ],
    [{ event_type: 'x', summary: '', payload: [] }, '[公会] 公会信息已更新', true],
    [{ event_type: 'x', presentation: { fallback_text: '有新消息' } }, '[公会] 有新消息', true],
  ])('%o reads "%s" in the list', (json, digest, showsSender) => {
    expect(event(json)).toMatchObject({
      conversationDigest: digest,
      showSenderInConversationDigest: showsSender,
    });
  });

  it('goes out as it came, without what it never had', () => {
    const json = {
      schema_version: 1,
      event_id: 'e',
      event_type: 't',
      aggregate_type: 'a',
      aggregate_id: 'i',
      aggregate_version: '3',
      summary: 's',
      payload: { a: 1 },
    };
    expect(event(json).encodeJSON()).toEqual(json);
    const presentation = { schema_version: 1, effect_key: 'k', release_version: 0, fallback_text: '' };
    // `toEqual` passes over keys that are undefined, so the absence of the key is asked for by
    // itself.
    expect(event({ ...json, presentation }).encodeJSON().presentation).not.toHaveProperty('release_version');
  });
});

it('a report becomes a card only while it is new and complete', () => {
  // The version is a text here, and `display_value` is missing on purpose: a card needs the first
  // to count as 1 but not the second.
  const payload = {
    message_schema_version: '1',
    action: 'created',
    creator_uid: 'u',
    creator_name: '小满',
    statistic_name: '黑麦',
    slot_start_at: '2026-01-01T12:00:00Z',
    slot_end_at: '2026-01-01T13:00:00Z',
    created_at: '2026-01-01T12:10:00Z',
  };
  // Each case changes one field of a complete report, so a null can only come from that field.
  const parse = (fields: object) =>
    parseReportSubmissionEvent({
      eventType: 'hall.report-submission.changed',
      payload: { ...payload, ...fields },
    });
  expect(parse({})).toMatchObject({ slotLabel: '20:00-21:00', value: '' });
  // Not a new report, a time of creation that can't be read, and a slot without an end.
  expect([parse({ action: 'updated' }), parse({ created_at: '?' }), parse({ slot_end_at: '' })]).toEqual([
    null,
    null,
    null,
  ]);
});

// The references lie on both sides of midnight in Beijing: 16:00 UTC is already the 18th there,
// one second after the time shown.
it.each([
  ['2026-10-17T16:00:00Z', '10/17 23:59:59'],
  ['2026-10-17T12:00:00Z', '今天 23:59:59'],
])('seen at %s, a time of 23:59:59 in Beijing reads "%s"', (reference, label) => {
  expect(hallEventTimeLabel('2026-10-17T15:59:59Z', reference)).toBe(label);
  expect(hallEventTimeLabel('昨天', reference)).toBe('昨天');
});

it('takes texts and numbers of a payload, nothing else', () => {
  expect([42, ' 小满 ', [], null, true].map(hallPayloadText)).toEqual(['42', '小满', '', '', '']);
  // The event has no type, so this also shows that a gear number shaped like hours serves as the
  // label for any event.
  expect(hallGearLabel(event({ payload: { gear_no: '20-22' } }))).toBe('20-22');
});
