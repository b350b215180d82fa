/*
 * Checks what a message row derives from its record and its neighbours: its place in a run of one
 * sender, its cached text parts and its failure reason.
 */
import { expect, test } from 'vitest';
import { MessageText } from '../../im/contents/MessageText';
import { Message, MessageStatus } from '../../im/Message';
import { MessageContentTypeConst, MessageReasonCode } from './Const';
import { BubblePosition, MessageWrap } from './Model';

function row(fromUID: string, changes: { revoke?: boolean; type?: number } = {}): MessageWrap {
  const message = new Message();
  message.fromUID = fromUID;
  message.content = new MessageText('你好');
  // Defined on this one content object, so that a text can pose as a date row.
  if (changes.type) Object.defineProperty(message.content, 'contentType', { value: changes.type });
  message.remoteExtra.revoke = !!changes.revoke;
  return new MessageWrap(message);
}

test.each<[string, MessageWrap[], BubblePosition]>([
  ['alone', [row('b'), row('a'), row('b')], BubblePosition.single],
  ['followed', [row('b'), row('a'), row('a')], BubblePosition.first],
  ['between', [row('a'), row('a'), row('a')], BubblePosition.middle],
  ['at the end', [row('a'), row('a'), row('b')], BubblePosition.last],
  [
    'after a revoked one, before a date',
    [row('a', { revoke: true }), row('a'), row('a', { type: MessageContentTypeConst.time })],
    BubblePosition.single,
  ],
])('the place in a run of one sender: %s', (_, [before, message, after], position) => {
  // Wrapping a message doesn't link it to others; the position is read from these two fields
  // alone.
  message.preMessage = before;
  message.nextMessage = after;
  expect(message.bubblePosition).toBe(position);
});

test('an edited text is cut anew, and a message that arrived has no failure', () => {
  const message = row('a');
  expect(message.parts.map((part) => part.text)).toEqual(['你好']);
  Object.assign(message.remoteExtra, { isEdit: true, contentEdit: new MessageText('再见') });
  // The first read cached the parts, so without this call the old text would still come back.
  message.resetParts();
  expect(message.parts.map((part) => part.text)).toEqual(['再见']);

  message.status = MessageStatus.Fail;
  expect(message.reasonCode).toBe(MessageReasonCode.reasonUnknown);
  message.reasonCode = MessageReasonCode.reasonInBlacklist;
  expect(message.reasonCode).toBe(MessageReasonCode.reasonInBlacklist);
  // The stored reason isn't erased; the normal status merely takes precedence over it.
  message.status = MessageStatus.Normal;
  expect(message.reasonCode).toBe(MessageReasonCode.reasonSuccess);
});
