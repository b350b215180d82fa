/*
 * Opens raw sockets to check that a person may leave one large reply unread, but gets 429 once too
 * many wait, until the connections close. The setup stores enough messages for a page of about 40
 * MB, which askDeaf requests without reading it through. The last test needs no socket: it
 * compares what jsonInTurns writes with JSON.stringify.
 */
import { connect, type Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { jsonInTurns } from './jsonInTurns.ts';

let service: TestService;
let a: Peer;
beforeAll(async () => {
  service = await startTestService();
  a = await service.login('知夏');
  for (let count = 0; count < 40; count += 1) {
    service.control.sendMessage(a.uid, a.uid, 1, { type: 11, msgs: 'x'.repeat(1_000_000) });
  }
});
afterAll(() => service.stop());

/** Asks for a page of 40 MB, but for the last byte, and reads no more than the answer's first lines. */
function askDeaf() {
  const body = JSON.stringify({ channel_id: a.uid, channel_type: 1, limit: 40 });
  const head = `token: ${a.token}\r\ncontent-type: application/json\r\ncontent-length: ${body.length}`;
  const socket: Socket = connect(service.port, '127.0.0.1');
  socket.write(
    `POST /api/v1/message/channel/sync HTTP/1.1\r\nhost: x\r\n${head}\r\n\r\n${body.slice(0, -1)}`,
  );
  const status = new Promise<number>((resolve) => {
    socket.once('data', (data) => {
      socket.pause();
      resolve(Number(String(data).split(' ')[1]));
    });
  });
  // Until finish sends the last byte, the body is one short of its content-length, so the request
  // stays open and its handler can't run.
  return { socket, status, finish: () => socket.write(body.slice(-1)) };
}

it('a page of large messages that is still on its way refuses nothing beside it', async () => {
  const page = askDeaf();
  page.finish();
  expect(await page.status).toBe(200);
  expect((await a.ask('GET', 'label')).status).toBe(200);
  page.socket.destroy();
});

it('refuses whoever asks for more and more and reads none of it, also when all requests end at once', async () => {
  const pages = Array.from({ length: 80 }, askDeaf);
  await new Promise((resolve) => setTimeout(resolve, 300));
  for (const { finish } of pages) finish();
  const found = await Promise.all(pages.map(({ status }) => status));
  // A reply that goes out as a stream counts 2,000,000, so 33 of them pass the 64,000,000 that
  // limitWaiting allows. The bound of 60 leaves room for replies checked before others were
  // counted.
  expect(found.filter((status) => status === 200).length).toBeLessThan(60);
  expect((await a.ask('GET', 'label')).status).toBe(429);
  for (const { socket } of pages) socket.destroy();
  // The held amounts are given back when the service notices the closed connections, which takes a
  // moment.
  await vi.waitFor(async () => expect((await a.ask('GET', 'label')).status).toBe(200), 20_000);
});

it('a long reply written in turns reads as any other', async () => {
  // JSON drops an undefined property but writes an undefined array item as null, and the quote in
  // the key needs escaping.
  const one = { id: '1', none: undefined, 'a"b': ['长', null] };
  const large = Array.from({ length: 5 }, () => ({ ...one, text: '长'.repeat(100_000) }));
  const replies = [[], [one, undefined, 2], {}, { ...one, messages: large, at: 5, list: [] }, large];
  for (const reply of replies) {
    const written = await jsonInTurns(a.uid, reply);
    expect(typeof written === 'string' ? written : await text(written)).toBe(JSON.stringify(reply));
  }
});
