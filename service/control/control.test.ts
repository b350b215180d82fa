/*
 * Tries out the control that other tests use to disturb the service, over real connections to a
 * running one. The first two tests share a service and a connected peer, so commands and logged
 * requests of earlier steps are still there for later ones. The last two start a service of their
 * own, because they stop it while requests are under way and then check that nothing was logged as
 * an error.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

let service: TestService;
let a: Peer;
beforeAll(async () => {
  service = await startTestService();
  a = await service.connect('知夏');
});
afterAll(() => service.stop());

it('makes requests wait, fail or get lost, and remembers them all', async () => {
  const { control } = service;
  const unread = (count: number) =>
    a.ask('PUT', 'coversation/clearUnread', { channel_id: 'u_1002', channel_type: 1, unread: count });

  const facts = { code: 'BUSY', details: { retry_after_seconds: 5 } };
  // A rule is used up by one request unless told otherwise, so each request below needs a new one.
  control.next('PUT coversation', { fail: 429, ...facts });
  expect(await unread(1)).toEqual({ status: 429, body: { msg: '', ...facts } });
  control.next('PUT coversation', 'cut');
  await expect(unread(2)).rejects.toThrow();
  // Neither the refused nor the cut request was carried out, or a command would have come.
  expect(a.commands('unreadClear')).toEqual([]);
  control.next(/^PUT .*clearUnread$/, 'lose');
  await expect(unread(3)).rejects.toThrow();
  // The asker saw a failure, but the change was made: only the answer got lost.
  expect((await a.command('unreadClear')).payload.param).toMatchObject({ unread: 3 });
  expect(control.requests.at(-1)?.body).toMatchObject({ unread: 3 });

  const held = control.next('appconfig', 'hold');
  let answered = false;
  const reply = a.ask('GET', 'common/appconfig').then(() => {
    answered = true;
  });
  // Without this wait `answered` could be false merely because the request hadn't arrived yet.
  await held.matched;
  expect(answered).toBe(false);
  held.release();
  await reply;
  expect(control.requests.slice(-2)).toMatchObject([
    { method: 'PUT', path: 'coversation/clearUnread', uid: a.uid },
    { method: 'GET', path: 'common/appconfig', status: 200 },
  ]);
});

it('speaks for the service and for others', async () => {
  // The peer's own uid names the chat as the sender sees it; the peer gets it back under the
  // sender's uid.
  service.control.typing('u_1002', a.uid);
  expect((await a.command('typing')).payload.param).toEqual({
    channel_id: 'u_1002',
    channel_type: 1,
    from_uid: 'u_1002',
    from_name: '顾北',
  });
  service.control.sendMessage('u_1002', 'g_880214', 2, { type: 1003, content: '{0} 退出了群聊' });
  expect((await a.message()).payload.type).toBe(1003);
});

it('carries out nothing that was held back until the service had ended', async () => {
  const ending = await startTestService();
  const peer = await ending.login('知夏');
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const held = ending.control.next('PUT coversation', 'hold');
  const asked = peer.ask('PUT', 'coversation/clearUnread', { channel_id: 'u_1002', channel_type: 1 });
  // The request may fail while the service is stopping, before anything below awaits it; this
  // keeps that from counting as an unhandled rejection.
  asked.catch(() => {});
  await held.matched;
  await ending.stop();
  // Released only after the stop, so the request goes on when the service has already ended.
  held.release();
  await expect(asked).rejects.toThrow();
  await new Promise((resolve) => setTimeout(resolve));
  expect(error).not.toHaveBeenCalled();
});

it('carries out nothing that waited for its turn to be read until the service had ended', async () => {
  const ending = await startTestService();
  const peer = await ending.login('知夏');
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Each takes so long to read that the others have to wait.
  const long = Array.from({ length: 300_000 }, () => []);
  // Some 900,000 characters of JSON: two brackets and a comma for each empty array.
  const body = { channel_id: 'u_1002', channel_type: 1, unread: 1, long };
  const asked = Array.from({ length: 20 }, () => peer.ask('PUT', 'coversation/clearUnread', body));
  const answers = Promise.allSettled(asked);
  // Once the first is answered, reading is under way and others still wait, which is the moment to
  // stop.
  await Promise.race(asked);
  await ending.stop();
  // Proves that the stop really came too early for some; otherwise the check below would show
  // nothing.
  expect((await answers).some(({ status }) => status === 'rejected')).toBe(true);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(error).not.toHaveBeenCalled();
});
