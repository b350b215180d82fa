/*
 * Checks that contents survive the way from payload to object and back, including those that no
 * class can read, and how quotes and system messages come out. All tests share one registry whose
 * reader is "me" and which knows one extra class, for type 3.
 */
import { describe, expect, it } from 'vitest';
import { ContentRegistry } from './ContentRegistry';
import { MessageText } from './contents/MessageText';
import type { SystemContent } from './contents/SystemContent';
import { UnknownContent } from './contents/UnknownContent';
import { Mention, MessageContent, Reply } from './MessageContent';

/**
 * Has no `encodeJSON`, so encoding falls back on the received payload; that is how `width`, which
 * the class ignores, survives. Without a `url`, `decodeJSON` throws, which the case of the
 * unreadable payload relies on.
 */
class Received extends MessageContent {
  url = '';
  get contentType() {
    return 3;
  }
  override decodeJSON(payload: Record<string, unknown>) {
    this.url = (payload.url as string).trim();
  }
}

const registry = new ContentRegistry({ uid: 'me' });
registry.register(3, () => new Received());

describe('contents', () => {
  it.each([
    ['text', { type: 1, content: 'hi' }],
    ['a mention', { type: 1, content: '@Ann', mention: { uids: ['ann'] } }],
    ['a mention of all', { type: 1, content: '@all', mention: { all: 1 } }],
    ['a class that is only received', { type: 3, url: 'a.gif', width: 7 }],
    ['an unknown type', { type: 4711, anything: { deep: [1] } }],
    ['a payload that its class can not read', { type: 3, width: 7 }],
    ['an encrypted one', { type: 98, cipher: 'x' }],
    ['a system message', { type: 1002, content: '{0}', extra: [] }],
  ])('go out as they came: %s', (_, payload) => {
    expect(registry.encode(registry.decode(payload))).toEqual(payload);
  });

  // Only a plain object with a numeric `type` counts. The string "1" isn't taken for the number 1,
  // so the result isn't a text.
  it.each([undefined, null, 'text', [], {}, { type: '1' }])(
    'are unknown when the payload is %j',
    (payload) => {
      const content = registry.decode(payload);
      expect(content).toBeInstanceOf(UnknownContent);
      expect(content.contentType).toBe(0);
    },
  );

  // The quoted message itself quotes "first". Encoding the answer keeps "second" and drops its
  // `reply`, so the nesting ends after one level.
  it('carry a quote, but not the quotes inside it', () => {
    const quoted = registry.decode({
      type: 1,
      content: 'second',
      reply: { payload: { type: 1, content: 'first' } },
    });
    const text = new MessageText('third');
    text.mention = Object.assign(new Mention(), { uids: ['ann'] });
    text.reply = Object.assign(new Reply(), {
      messageID: '1800000000000000001',
      messageSeq: 2,
      fromUID: 'ann',
      fromName: 'Ann',
      content: quoted,
    });
    const payload = registry.encode(text);
    expect(payload.reply).toEqual({
      message_id: '1800000000000000001',
      message_seq: 2,
      from_uid: 'ann',
      from_name: 'Ann',
      payload: { type: 1, content: 'second' },
    });
    expect(registry.decode(payload)).toMatchObject({
      mention: { all: false, uids: ['ann'] },
      reply: { messageID: '1800000000000000001', messageSeq: 2, content: { text: 'second' } },
    });
  });

  it('of the service name people, and the reader as "你"', () => {
    const extra = [
      { uid: 'ann', name: 'Ann' },
      { uid: 'me', name: 'Me' },
    ];
    const payload = { type: 1002, content: '{0}邀请{1}加入群聊{2}', extra };
    const content = registry.decode(payload) as SystemContent;
    // {0} is Ann, {1} has the uid of the reader and becomes "你", and {2} stays as it is because
    // `extra` has only two entries.
    expect(content.displayText).toBe('Ann邀请你加入群聊{2}');
    expect(content.contentType).toBe(1002);
  });
});
