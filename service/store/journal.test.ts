/*
 * Checks what a Store reads back from the log in its folder after a kill, a cut-off line, damage
 * or compaction. The first two tests run a service and talk to it as a Peer; the others open
 * Stores directly, mostly a second one on the same folder to see what the first left there. All
 * share `folder`, which is made anew before each test and removed after it.
 */
import { appendFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Peer } from '../testing/Peer.ts';
import { startKillable } from '../testing/startKillable.ts';
import { startTestService, TEST_PASSWORD } from '../testing/startTestService.ts';
import { Store } from './Store.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corvale-test-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

it('keeps everything that was acknowledged when the process is killed', async () => {
  const killed = await startKillable({ dataDir: folder, password: TEST_PASSWORD });
  const guest = new Peer(killed.address, '', '');
  const { body } = await guest.ask('POST', 'user/login', {
    username: '13800000001',
    password: TEST_PASSWORD,
  });
  const a = new Peer(killed.address, body.uid, body.token);
  await a.connect();
  // All 200 go out before any answer is awaited, and Promise.all keeps the acks in sending order,
  // which the comparison below relies on.
  const acks = await Promise.all(
    Array.from({ length: 200 }, (_, index) => a.send('u_1003', 1, `第 ${index} 条`)),
  );
  await a.ask('POST', `conversations/u_1003/1/extra`, { draft: '写到一半' });
  await killed.stop();

  const service = await startTestService({ dataDir: folder });
  const again = new Peer(service.address, a.uid, a.token);
  const kept: string[] = [];
  const chat = { channel_id: 'u_1003', channel_type: 1, pull_mode: 1, limit: 50 };
  // Four pages of 50 cover the 200 messages: the last starts 150 numbers after the first ack's.
  for (let page = 0; page < 4; page += 1) {
    const start_message_seq = acks[0]!.message_seq + page * 50;
    const { messages } = (await again.ask('POST', 'message/channel/sync', { ...chat, start_message_seq }))
      .body;
    kept.push(...messages.map((message: { message_id: string }) => message.message_id));
  }
  expect(kept).toEqual(acks.map(({ message_id }) => message_id));
  const extras = (await again.ask('POST', 'conversation/extra/sync', { version: 0 })).body;
  expect(extras.find((extra: { channel_id: string }) => extra.channel_id === 'u_1003').draft).toBe(
    '写到一半',
  );
  await service.stop();
});

it('names a damaged log, and acknowledges nothing once its folder is gone', async () => {
  const dataDir = join(folder, 'data');
  const service = await startTestService({ dataDir });
  const a = await service.connect('知夏');
  rmSync(dataDir, { recursive: true });
  const closed = a.closed();
  // No ack is expected, so this promise rejects when its wait runs out; the empty catch keeps that
  // rejection from going unhandled.
  a.send('u_1003', 1, '没人记得').catch(() => {});
  await closed;
  expect(await a.ask('POST', 'conversations/u_1003/1/extra', { draft: '半句' })).toEqual({
    status: 500,
    body: { msg: '服务暂时无法保存，请稍后再试' },
  });
  expect((await fetch(`${service.address}/api/web/login.html`)).status).toBe(200);
  await service.stop().catch(() => {});
  mkdirSync(dataDir);
  for (const line of ['[2,[oops]]', '{"a":1}', 'null', '[2,[["users"]]]', '[2,[["users","a",7]]]']) {
    writeFileSync(join(dataDir, 'state.jsonl'), `[1,[]]\n${line}\n`);
    expect(() => new Store(dataDir)).toThrow(/Line 2 of the data log .*state\.jsonl is damaged/);
  }
});

it('reads a log piece by piece, and writes it anew in lines of some size', () => {
  const first = new Store(folder);
  const rows = first.table<{ text: string }>('long');
  for (const key of ['a', 'b']) rows.put(key, { text: `${key}${'x'.repeat(9_000_000)}` });
  first.compact();
  first.close();
  const lengths = (store: Store) =>
    [...store.table<{ text: string }>('long').entries()].map(([key, { text }]) => [
      key,
      text[0],
      text.length,
    ]);
  expect(lengths(new Store(folder))).toEqual(['a', 'b'].map((key) => [key, key, 9_000_001]));
  // Four parts are three lines and the empty rest behind the last newline: the two big rows don't
  // end up in a single line.
  expect(readFileSync(join(folder, 'state.jsonl'), 'utf8').split('\n')).toHaveLength(4);
});

it('drops a line that a crash cut off, and goes on after it', () => {
  const first = new Store(folder);
  first.stickers.put('a', { at: 1 });
  first.flush();
  first.stickers.patch('a', { at: 2 });
  first.close();
  const file = join(folder, 'state.jsonl');
  // Neither its JSON nor its line is complete, as when a write breaks off halfway; row b must not
  // show up.
  appendFileSync(file, '[9,[["stickers","b",{"at"');

  const second = new Store(folder);
  expect([...second.stickers.entries()]).toEqual([['a', { at: 2 }]]);
  second.stickers.put('c', { at: 3 });
  second.compact();
  second.stickers.delete('a');
  second.close();
  expect([...new Store(folder).stickers.entries()]).toEqual([['c', { at: 3 }]]);
  expect(readFileSync(file, 'utf8').split('\n')).toHaveLength(3);
});

it('never counts anew from behind a number that it has told', () => {
  const killed = new Store(folder);
  const told = killed.next();
  // Flushed but not closed, as a kill would leave it, so the new Store has only the log to count
  // from.
  killed.flush();
  expect(new Store(folder).next()).toBeGreaterThan(told);
});

it('keeps rows of tables that it doesn’t know, and hands them to whoever asks later', () => {
  const newer = new Store(folder);
  newer.table<{ n: number }>('future').put('a', { n: 1 });
  newer.close();

  // This Store never asks for the table `future`, yet compacting rewrites the log and has to carry
  // its rows along.
  const older = new Store(folder);
  older.compact();
  older.close();

  const seen: string[] = [];
  const again = new Store(folder).table<{ n: number }>('future', (next, _before, key) =>
    seen.push(`${key}${next?.n}`),
  );
  again.patch('a', { n: 2 });
  expect(seen).toEqual(['a1', 'a2']);
});

it('gives a field that comes new to older rows, found or still to be read', () => {
  type Row = { n: number; note: string };
  const older = new Store(folder);
  older.table<{ n: number }>('rows').put('a', { n: 1 });
  older.table<Row>('rows').put('b', { n: 2, note: '在' });
  older.close();
  const rows = new Store(folder).table<Row>('rows', undefined, { note: '' });
  rows.restore('c', { n: 3 }, false);
  // The same key restored twice ends as one row with the later n, and the default note is filled
  // in too.
  rows.restore('c', { n: 4 }, true);
  expect([...rows.values()]).toEqual([
    { n: 1, note: '' },
    { n: 2, note: '在' },
    { n: 4, note: '' },
  ]);
});
