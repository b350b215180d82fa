// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import * as client from '../im';
import { Channel } from '../im/Channel';
import { Conversation, ConversationExtra } from '../im/Conversation';
import { command, type FakeService, wire } from '../im/fake/FakeService';
import type { IMClient } from '../im/IMClient';
import { Message } from '../im/Message';
import type { WireMessage } from '../im/wire';
import { UnreadReports } from './UnreadReports';

vi.mock('../im', async () => {
  const { FakeService } = await import('../im/fake/FakeService');
  const service = new FakeService();
  return { service, im: service.connectedClient() };
});
const { im, service } = client as unknown as { im: IMClient; service: FakeService };

const ann = new Channel('ann', 1);
const tell = vi.fn<(channel: Channel, unread: number) => Promise<unknown>>();
const reports = new UnreadReports(tell);
const told = () => tell.mock.calls.map(([, unread]) => unread);
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const now = () => Math.floor(Date.now() / 1000);
let event = 0;
let seq = 0;

function bring(message: Partial<WireMessage>): void {
  event += 1;
  service.socket.tell({ t: 'event', event, message: wire(0, { timestamp: now(), ...message }) });
}
function write(): void {
  seq += 1;
  bring({ ...wire(seq), timestamp: now() });
}
const clear = (unread: number, timestamp = now()) =>
  bring({ ...command('unreadClear', { channel_id: 'ann', channel_type: 1, unread }), timestamp });

/** Until the events that were missed have come, `end` is for the test to call. */
async function reconnect(answer = {}): Promise<() => void> {
  const before = service.sockets.length;
  while (service.sockets.length === before) await pass(1);
  const { socket } = service;
  socket.alive = false;
  socket.admit({ event: event + 9, ...answer });
  return () => {
    socket.alive = true;
    socket.tell({ t: 'pong' });
  };
}

// For all of them: time never goes back.
beforeAll(() => void vi.useFakeTimers());
afterAll(() => void vi.useRealTimers());
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  tell.mockReset().mockResolvedValue({});
  write();
  await pass(60);
});

test.each([
  ['never came to the service', false],
  ['was taken, though its answer got lost', true],
])('what others write during an outage stays unread when a report %s', async (_how, isTaken) => {
  tell.mockRejectedValueOnce({ error: {} });
  reports.report(ann, 0);
  await pass(0);
  const at = now();
  service.socket.onclose!();
  await pass(10);
  const caughtUp = await reconnect();
  await pass(6);
  expect(told()).toEqual([0]);
  write();
  write();
  if (isTaken) clear(0, at);
  caughtUp();
  await pass(10);
  expect(told()).toEqual([0, 2]);
});

test('what another device has read meanwhile stays read', async () => {
  tell.mockRejectedValueOnce({ error: {} });
  reports.report(ann, 0);
  service.socket.onclose!();
  const caughtUp = await reconnect();
  await pass(3);
  write();
  clear(0);
  caughtUp();
  await pass(10);
  expect(told()).toEqual([0, 0]);
});

test('what another device has read before the chat was opened here stays read, but for what it left', async () => {
  service.socket.onclose!();
  const at = now();
  await pass(10);
  reports.report(ann, 3);
  const caughtUp = await reconnect();
  write();
  write();
  // Read, and then marked as unread.
  for (const unread of [0, 1]) clear(unread, at);
  write();
  caughtUp();
  await pass(10);
  expect(told()).toEqual([2]);
});

test('a message that the service had before it took a report comes later, and stays unread unless it was seen', async () => {
  await reports.report(ann, 0);
  write();
  clear(0);
  await pass(1);
  expect(told()).toEqual([0, 1]);
  clear(1);
  await pass(60);

  await reports.report(ann, 0);
  im.conversationManager.setExtra(
    Object.assign(new ConversationExtra(), { channel: ann, browseTo: seq + 1 }),
  );
  write();
  clear(0);
  await pass(60);
  expect(told()).toEqual([0, 1, 0]);
});

test('after lost events the list says what has come, without what was read', async () => {
  tell.mockRejectedValueOnce({ error: {} });
  reports.report(ann, 0);
  service.socket.onclose!();
  seq += 2;
  const lastMessage = Object.assign(new Message(), { messageSeq: seq });
  const listed = Object.assign(new Conversation(ann), { unread: 7, newestSeq: seq, lastMessage });
  im.provider.syncConversationsCallback = () => reports.correct(async () => [listed]);
  (await reconnect({ gap: 1 }))();
  await pass(10);
  expect(told()).toEqual([0, 2]);
});
