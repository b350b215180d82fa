/*
 * Tests the chat password and the chat backgrounds over HTTP, against one service that the tests
 * here share. Each test logs in for itself, and the one that uses up the password attempts does so
 * as a different person from the others.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, TEST_PASSWORD, type TestService } from '../testing/startTestService.ts';

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

it('takes a new chat password only with the login password, and gives it to every later login', async () => {
  const peer = await service.login('知夏');
  const chat_pwd = 'a1'.repeat(32);
  const set = (login_pwd: string) => peer.ask('POST', 'user/chatpwd', { login_pwd, chat_pwd });
  expect(await set('wrong')).toEqual({ status: 400, body: { msg: '登录密码不正确' } });
  expect((await set(TEST_PASSWORD)).status).toBe(200);
  const login = { username: '008613800000001', password: TEST_PASSWORD };
  expect((await peer.ask('POST', 'user/login', login)).body.chat_pwd).toBe(chat_pwd);
});

it('checks no more than ten login passwords in a row, however right they are', async () => {
  const peer = await service.login('南栖');
  const form = { login_pwd: TEST_PASSWORD, chat_pwd: 'a1'.repeat(32) };
  const set = () => peer.ask('POST', 'user/chatpwd', form);
  // Right passwords count as attempts too: ten pass, and the eleventh is refused although it is
  // just as right.
  for (let count = 0; count < 10; count += 1) expect((await set()).status).toBe(200);
  expect((await set()).body.msg).toContain('尝试次数过多');
});

it('offers backgrounds that can be seen without a login', async () => {
  const { body } = await (await service.login('知夏')).ask<{ url: string; cover: string }[]>(
    'GET',
    'common/chatbg',
  );
  expect(body.length).toBeGreaterThan(0);
  for (const path of body.flatMap(({ url, cover }) => [url, cover])) {
    // A plain `fetch` instead of `ask`, so that no login goes along with the request for the
    // picture.
    const reply = await fetch(`${service.address}/api/v1/${path}`);
    expect([reply.status, reply.headers.get('content-type')]).toEqual([200, 'image/jpeg']);
  }
});
