/*
 * Runs the shared HTTP client against real local servers, so that addresses, headers, bodies and
 * timeouts are checked as they go over the wire. The main server echoes a request or gives a fixed
 * reply chosen by the end of the path, while a second one stays silent, answers late or drips its
 * answer to exercise the timeout logic. The client and the axios defaults are shared between
 * tests, which is why the hooks reset the callbacks and put the timeout back.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { im } from '../../im';
import { ConnectStatus } from '../../im/api';
import { failureMessage } from '../Utils/Failure';
import { APIClient, type APIResp, http } from './APIClient';

const client = APIClient.shared;
let server: Server;

/** Answers "status/500" with that status, "raw" with what it was sent, and everything else with what it was asked. */
beforeAll(async () => {
  server = createServer(async (request, response) => {
    let body = '';
    for await (const chunk of request) body += chunk;
    const url = request.url!;
    const status = Number(/status\/(\d+)/.exec(url)?.[1] ?? 200);
    const replies: Record<string, unknown> = { list: [{ n: 1 }, { n: 2 }], one: { n: 3 }, empty: null };
    const name = url.split('/').at(-1)!;
    const echo = { url, body, token: request.headers.token, msg: '拒绝' };
    // Looked up with `in`, since the reply for "empty" is null and would otherwise pass for a
    // missing one.
    response
      .writeHead(status, { 'content-type': 'application/json' })
      .end(name === 'raw' ? body : JSON.stringify(name in replies ? replies[name] : echo));
  });
  // Port 0 lets the system pick a free one, which can be read only once the server listens; hence
  // the wait before the address is set.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  client.config.apiURL = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/v1/`;
});
afterAll(() => server.close());
beforeEach(() => {
  client.config.tokenCallback = () => 'secret';
  client.logoutCallback = undefined;
});

test('paths are joined with one slash; the token goes along while there is one', async () => {
  const param = { a: '1&2', none: undefined };
  // The base address ends with a slash and this path begins with one. The ampersand in the value
  // must arrive as %26, or it would start another parameter, and `none` must not arrive at all.
  expect(await client.get('/users/u1', { param })).toMatchObject({
    url: '/api/v1/users/u1?a=1%262',
    token: 'secret',
  });
  expect((await http.get('users/u1')).data.token).toBe('secret');
  client.config.tokenCallback = () => '';
  expect(await client.delete('groups', { data: ['u1'] })).toEqual({
    url: '/api/v1/groups',
    body: '["u1"]',
    msg: '拒绝',
  });
});

test('a request that outlives the page carries the same', async () => {
  const sent = vi.spyOn(globalThis, 'fetch');
  const reply = await client.put('conversations', { unread: 0 }, { keepalive: true, param: { a: 1 } });
  expect(reply).toMatchObject({ url: '/api/v1/conversations?a=1', body: '{"unread":0}', token: 'secret' });
  expect((sent.mock.lastCall![0] as Request).keepalive).toBe(true);
  await expect(client.post('status/400', {}, { keepalive: true })).rejects.toMatchObject({ msg: '拒绝' });
});

describe('a line that swallows everything', () => {
  const { timeout } = http.defaults;
  let silent: Server;
  let address: string;
  /** Says nothing, or only after a while, or a little at a time. */
  beforeAll(async () => {
    // Each path is one kind of slowness against the timeout of 1000 ms: "/begun" sends a byte and
    // stops, "/late" answers after 2000 ms, and "/never" gets nothing. "/slowly" writes its 8
    // characters 300 ms apart, about 2400 ms in all, but with no silence as long as the timeout.
    silent = createServer((request, response) => {
      request.resume();
      if (request.url === '/begun') response.write('1');
      if (request.url === '/late') setTimeout(() => response.end('1'), 2000);
      if (request.url !== '/slowly') return;
      const parts = [...'"123456"'];
      const timer = setInterval(() => {
        response.write(parts.shift());
        if (parts.length) return;
        clearInterval(timer);
        response.end();
      }, 300);
    });
    await new Promise<void>((listening) => silent.listen(0, '127.0.0.1', listening));
    address = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`;
    http.defaults.timeout = 1000;
  });
  afterAll(() => {
    http.defaults.timeout = timeout;
    silent.closeAllConnections();
    silent.close();
  });

  const file = new FormData();
  // The size matters: once sent, a file may wait 1000 + 60000 / 20 = 4000 ms, a little more with
  // the form's own bytes. So "/late" can answer it after 2000 ms, while "/never" still ends within
  // seconds.
  file.append('file', new Blob(['x'.repeat(60_000)]));
  test.concurrent.each<[string, () => Promise<unknown>]>([
    ['a question', () => client.get(`${address}/never`)],
    ['what is written', () => client.post(`${address}/late`, { a: 1 })],
    ['a file', () => client.post(`${address}/never`, file)],
    ['what outlives the page', () => client.post(`${address}/never`, {}, { keepalive: true })],
  ])('ends %s like one without a network', async (_, send) => {
    await expect(send()).rejects.toMatchObject({ msg: '未知错误', status: undefined });
  });

  test.concurrent.each<[string, () => Promise<unknown>, unknown]>([
    ['that comes slowly', () => client.get(`${address}/slowly`), '123456'],
    ['for which the service has to work', () => client.get(`${address}/late`, { slow: true }), 1],
    ['to a file, which takes longer', () => client.post(`${address}/late`, file), 1],
  ])('is told from an answer %s', async (_, send, answer) => {
    expect(await send()).toBe(answer);
  });

  test('is told from a slow one whose pictures let nothing else leave', async () => {
    const status = vi.spyOn(im.connectManager, 'status', 'get').mockReturnValue(ConnectStatus.Connected);
    const getBoundingClientRect = () => ({ top: 0, bottom: 100 });
    // Six unfinished pictures within sight count as six taken connections, which is the limit, so
    // the timer starts again at 1000 ms instead of ending the request.
    const images = Array.from({ length: 6 }, () => ({ complete: false, getBoundingClientRect }));
    vi.stubGlobal('document', { images });
    vi.stubGlobal('innerHeight', 900);
    expect(await client.get(`${address}/late`)).toBe(1);
    // The connection of the chats hears nothing, either.
    status.mockReturnValue(ConnectStatus.Disconnect);
    await expect(client.get(`${address}/late`)).rejects.toMatchObject({ msg: '未知错误' });
    vi.unstubAllGlobals();
    status.mockRestore();
  });

  test('is told from a slow one whose files let nothing else leave, unless these are silent, too', async () => {
    const status = vi.spyOn(im.connectManager, 'status', 'get').mockReturnValue(ConnectStatus.Connected);
    vi.stubGlobal('document', { images: [] });
    const six = (path: string) => Array.from({ length: 6 }, () => client.get(`${address}/${path}`));
    // Each slow answer counts as a taken connection from its first part on, so at 1000 ms the late
    // request finds six of them and goes on waiting.
    const [late] = await Promise.all([client.get(`${address}/late`), ...six('slowly')]);
    expect(late).toBe(1);
    // Here each request has had its byte and so doesn't count the others: none prolongs the rest,
    // and all end.
    const ends = await Promise.allSettled(six('begun'));
    expect(ends.map((end) => end.status)).toEqual(Array(6).fill('rejected'));
    vi.unstubAllGlobals();
    status.mockRestore();
  });

  test('needn’t be waited for by whoever cancels', async () => {
    const stop = new AbortController();
    // With `slow` the timeout is two minutes, so it is the abort after 100 ms that ends this.
    const asked = client.get(`${address}/never`, { signal: stop.signal, slow: true });
    setTimeout(() => stop.abort(), 100);
    await expect(asked).rejects.toMatchObject({ msg: '未知错误', status: undefined });
  });
});

test('an id that comes as a number keeps all its digits, and what somebody has written stays as it is', async () => {
  // Written text that looks just like an id. Inside the reply its quotes are escaped, so the
  // pattern misses it; 12 stays a number because only 16 digits or more are turned into text.
  const written = '{"message_id":1234567890123456789}';
  const reply = `[{"message_id": 1234567890123456789, "payload": {"content": ${JSON.stringify(written)}}}, {"message_id":12}]`;
  expect(await client.post('raw', reply)).toEqual([
    { message_id: '1234567890123456789', payload: { content: written } },
    { message_id: 12 },
  ]);
});

test('a result type is filled from each element', async () => {
  class Filled implements APIResp {
    n = 0;
    fill(json: { n: number }) {
      this.n = json.n;
    }
  }
  const resp = () => new Filled();
  const list = await client.get<Filled[]>('list', { resp });
  expect(list.map((filled) => [filled instanceof Filled, filled.n])).toEqual([
    [true, 1],
    [true, 2],
  ]);
  expect(await client.get('one', { resp })).toBeInstanceOf(Filled);
  expect(await client.get('empty', { resp })).toBeUndefined();
});

test.each([
  ['status/400', '拒绝', 400],
  ['status/404', '请求地址没有找到（404）', 404],
  ['status/401', '', 401],
  ['status/500', '未知错误', 500],
  ['http://127.0.0.1:1/', '未知错误', undefined],
])('%s rejects with its message and status, and without what was sent', async (url, msg, status) => {
  const logout = vi.fn();
  client.logoutCallback = logout;
  const failure = await client.post(url, { password: 'private' }).catch((rejection) => rejection);
  expect(failure).toMatchObject({ msg, status });
  expect(failure.error.response?.status).toBe(status);
  // The server puts this text into each of these responses, but only a 400 passes it on as `msg`.
  // Without a response both sides are undefined.
  expect(failure.error.response?.data.msg).toBe(status && '拒绝');
  expect(logout).toHaveBeenCalledTimes(status === 401 ? 1 : 0);
  const { config, request } = failure.error.response ?? failure.error;
  expect([config, request, failure.error.config, failure.error.request]).toEqual(Array(4).fill(undefined));
});

test('a cancelled request rejects like one without a network', async () => {
  // Aborted before the request starts, so no abort event will come; the client has to look at the
  // signal's state.
  const signal = AbortSignal.abort();
  await expect(client.get('users', { signal })).rejects.toMatchObject({ msg: '未知错误', status: undefined });
});

test.each([
  [{ msg: '一', message: '二' }, '一'],
  [new Error('二'), '二'],
  [{ msg: '' }, '别的'],
  [undefined, '别的'],
])('the text of the failure %o is %s', (failure, text) => {
  expect(failureMessage(failure, '别的')).toBe(text);
});
