// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ZRApp } from '../base/Service/ZRApp';
import { LoginVM } from './LoginVM';
import { LoginStatus } from './loginConstants';

/**
 * Has the uid and token without which a reply doesn't count as a login, and no chat_pwd, so the
 * stored chatPwd ends up empty.
 */
const account = { app_id: 'app', uid: 'me', short_no: '700001', token: 'token', name: '知夏', sex: 1 };
const api = { get: vi.fn(), post: vi.fn() };
const onLogin = vi.fn();
let vm: LoginVM;
let codes: number;
let statusReplies: unknown[];

/**
 * Settles through its signal alone, so a test has to let the request's time run out to get the
 * rejection.
 */
const never = (_path: string, _data: unknown, { signal }: { signal: AbortSignal }) =>
  new Promise((_, reject) => signal.addEventListener('abort', () => reject({ msg: '未知错误' })));
/**
 * The same mock also serves the codes, so polls are picked out by path.
 */
const polls = () => api.get.mock.calls.filter(([path]) => path === 'user/loginstatus');
/**
 * Lets replies that are ready run through their promise chains without moving the clock, so no
 * further poll comes due.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const device = expect.objectContaining({ device_id: expect.any(String) });

beforeEach(() => {
  vi.useFakeTimers();
  // The browser's own timer stands still with the others.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const controller = new AbortController();
    // Runs on the fake clock, so advancing the timers by the request's limit aborts it.
    setTimeout(() => controller.abort(), ms);
    return controller.signal;
  });
  localStorage.clear();
  codes = 0;
  statusReplies = [];
  api.get.mockReset().mockImplementation(async (path: string) => {
    if (path === 'user/loginuuid') {
      // The number tells codes apart and shows how many were fetched: after one refresh the uuid
      // is uuid-2.
      codes += 1;
      return { uuid: `uuid-${codes}`, qrcode: `code-${codes}` };
    }
    // Replies are used up in order, but the last one stays and answers every later poll. An empty
    // list gives undefined, which becomes waitScan below.
    const reply = statusReplies.length > 1 ? statusReplies.shift() : statusReplies[0];
    if (reply instanceof Promise) return reply;
    // Carries no message, so the error shown is the fallback text of the caller.
    if (reply === 'fails') throw {};
    return reply ?? { status: 'waitScan' };
  });
  api.post.mockReset().mockResolvedValue(account);
  onLogin.mockReset();
  ZRApp.endpoints.addOnLogin(onLogin);
  // Not mounted here: the QR tests call didMount themselves, and the password tests run without
  // any polling.
  vm = new LoginVM(api);
});

afterEach(() => {
  // Comes before the real timers return, so that a poll still scheduled is cleared on the fake
  // clock.
  vm.didUnMount();
  ZRApp.endpoints.removeOnLogin(onLogin);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('login by QR code', () => {
  test('asks for one code, then for its status at once and every second', async () => {
    vm.didMount();
    await settle();
    expect(api.get.mock.calls).toEqual([
      ['user/loginuuid', { param: device, signal: expect.anything() }],
      ['user/loginstatus', { param: { uuid: 'uuid-1' }, signal: expect.anything() }],
    ]);
    await vi.advanceTimersByTimeAsync(3000);
    // One poll at once and one each at 1, 2 and 3 seconds.
    expect(polls()).toHaveLength(4);
    expect([codes, vm.qrcode, vm.loginStatus]).toEqual([1, 'code-1', 'waitScan']);
  });

  test('shows who scans, and logs in with one exchange once they confirm', async () => {
    const scanned = { status: 'scanned', uid: 'me' };
    // Polled at 0, 1, 2 and 3 seconds. The waitScan in between must hide the avatar although the
    // uid is still set, and authed ends the polling, hence four polls in the ten seconds that
    // follow.
    statusReplies = [scanned, { status: 'waitScan' }, scanned, { status: 'authed', auth_code: 'a/b' }];
    vm.didMount();
    await settle();
    expect(vm.showAvatar()).toBe(true);
    await vi.advanceTimersByTimeAsync(1000);
    expect(vm.showAvatar()).toBe(false);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(api.post).toHaveBeenCalledExactlyOnceWith(
      'user/login_authcode/a%2Fb',
      undefined,
      expect.anything(),
    );
    expect(polls()).toHaveLength(4);
    expect(onLogin).toHaveBeenCalledOnce();
    expect(ZRApp.loginInfo).toMatchObject({ uid: 'me', token: 'token', shortNo: '700001', chatPwd: '' });
    expect(localStorage.getItem('token')).toBe('token');
  });

  test('rests after the sixth expiry in a row, until it is refreshed', async () => {
    statusReplies = [{ status: 'expired' }];
    vm.didMount();
    await vi.advanceTimersByTimeAsync(10_000);
    // Each code expires at its first poll. Expiries one to five fetch codes two to six; the sixth
    // exceeds expireMaxTryCount and rests without an error text.
    expect([codes, vm.autoRefresh, vm.qrcodeError]).toEqual([6, false, '']);
    statusReplies = [{ status: 'expired' }, { status: 'waitScan' }];
    vm.reStartAdvance();
    await vi.advanceTimersByTimeAsync(5000);
    // The refresh sets the expiry count back to zero: code seven expires, code eight waits.
    expect([codes, vm.autoRefresh, vm.loginStatus]).toEqual([8, true, 'waitScan']);
  });

  test('stops after ten failed polls in a row', async () => {
    // Nine failures stay below the limit of ten, and the good reply sets the count back, so ten
    // more are needed: 9 + 1 + 10 = 20 polls.
    statusReplies = [...Array(9).fill('fails'), { status: 'waitScan' }, 'fails'];
    vm.didMount();
    // The 19th poll falls at 18 seconds and is the ninth failure of the second run, one short of
    // the limit.
    await vi.advanceTimersByTimeAsync(18_000);
    expect(vm.autoRefresh).toBe(true);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(polls()).toHaveLength(20);
    expect([vm.autoRefresh, vm.qrcodeError]).toEqual([false, '获取扫码状态失败，请点击刷新']);
  });

  test.each([
    ['an unknown status', { status: 'getUUID' }, account, '扫码状态无效，请刷新二维码'],
    ['a confirmation without code', { status: 'authed' }, account, '扫码授权已失效，请刷新二维码'],
    ['an empty login', { status: 'authed', auth_code: 'a' }, undefined, '扫码登录失败，请刷新二维码'],
    [
      'a page in place of a login',
      { status: 'authed', auth_code: 'a' },
      '<html>',
      '扫码登录失败，请刷新二维码',
    ],
  ])('ends with a message after %s', async (_, status, login, message) => {
    statusReplies = [status];
    api.post.mockResolvedValue(login);
    vm.didMount();
    await vi.advanceTimersByTimeAsync(5000);
    expect([vm.loginStatus, vm.autoRefresh, vm.qrcodeError]).toEqual([LoginStatus.expired, false, message]);
    // The single poll shows that nothing was scheduled after the failure, and loginLoading must be
    // free again for a login by password.
    expect([vm.loginLoading, onLogin.mock.calls.length, polls().length]).toEqual([false, 0, 1]);
  });

  test('a code that cannot be fetched leaves the reason', async () => {
    api.get.mockResolvedValue({ uuid: 'a', qrcode: '' });
    vm.didMount();
    await settle();
    expect([vm.qrcodeLoading, vm.qrcodeError]).toEqual([false, '二维码响应无效，请点击刷新']);
  });

  test('a poll that answers after a refresh changes nothing', async () => {
    let answer = (_reply: unknown) => {};
    // The first poll hangs until the test answers it; the next ones find waitScan.
    statusReplies = [new Promise((resolve) => (answer = resolve)), { status: 'waitScan' }];
    vm.didMount();
    await settle();
    vm.reStartAdvance();
    await settle();
    // This reply belongs to the generation before the refresh, so its authorisation must not be
    // traded for a login.
    answer({ status: 'authed', auth_code: 'old' });
    await vi.advanceTimersByTimeAsync(3000);
    expect([vm.uuid, vm.loginStatus, api.post.mock.calls.length]).toEqual(['uuid-2', 'waitScan', 0]);
    // The hanging poll, one at once for the new code, and three more in three seconds.
    expect(polls()).toHaveLength(5);
  });

  test.each([
    ['fails', 2, 'waitScan', false],
    ['succeeds', 1, 'authed', true],
  ])('a scan confirmed during another login that %s', async (outcome, codesAfter, status, busy) => {
    let finish = () => {};
    api.post.mockReturnValue(
      new Promise((resolve, reject) => {
        finish = () => (outcome === 'fails' ? reject({ msg: '密码不正确' }) : resolve(account));
      }),
    );
    statusReplies = [{ status: 'authed', auth_code: 'a' }, { status: 'waitScan' }];
    // Started before the scan, so that requestLogin finds loginLoading set and returns without a
    // request. The catch keeps the expected rejection from failing the await below.
    const login = vm.requestLoginWithUsernameAndPwd('name', 'secret').catch(() => {});
    vm.didMount();
    await settle();
    expect(vm.loginStatus).toBe('authed');
    finish();
    await login;
    await settle();
    // After a failure the used scan is dropped and a second code fetched; after a success no new
    // code comes and the page stays busy.
    expect([codes, vm.loginStatus, vm.loginLoading]).toEqual([codesAfter, status, busy]);
    expect(api.post).toHaveBeenCalledOnce();
  });
});

describe('login by password or SMS code', () => {
  // The calls are wrapped in functions because the table is built before beforeEach assigns vm.
  test.each([
    [
      () => vm.requestLoginWithUsernameAndPwd('0086138', 'secret'),
      'user/login',
      { username: '0086138', password: 'secret' },
    ],
    [
      () => vm.requestLoginWithSMSCode('0086', '138', '1234'),
      'user/login',
      { login_type: 'sms', zone: '0086', phone: '138', code: '1234' },
    ],
    [
      () => vm.requestRegister({ zone: '0086', phone: '138', password: 'secret', code: '1234' }),
      'user/register',
      { zone: '0086', phone: '138', password: 'secret', code: '1234', name: '', invite_code: '' },
    ],
  ])(
    'sends what it says, and stores the login for this window only when told so',
    async (log, path, fields) => {
      vm.rememberLogin = false;
      await log();
      expect(api.post).toHaveBeenCalledWith(path, { ...fields, flag: 1, device }, expect.anything());
      expect([sessionStorage.getItem('token'), localStorage.getItem('token')]).toEqual(['token', null]);
      expect(onLogin).toHaveBeenCalledOnce();
    },
  );

  test('one at a time, and an answer that never comes frees the way', async () => {
    api.post.mockImplementation(never);
    // The expectation is attached before the clock moves, so the rejection already has a handler
    // when it arrives.
    const failed = expect(vm.requestLoginWithUsernameAndPwd('a', 'b')).rejects.toEqual({ msg: '未知错误' });
    // Turned away while the first is under way: it resolves to undefined and posts nothing.
    expect(await vm.requestLoginWithSMSCode('0086', '138', '1')).toBeUndefined();
    expect([api.post.mock.calls.length, vm.loginLoading]).toEqual([1, true]);
    await vi.advanceTimersByTimeAsync(20_000);
    await failed;
    expect(vm.loginLoading).toBe(false);
  });

  test('none after one that succeeded, while the next page is on its way', async () => {
    await vm.requestLoginWithUsernameAndPwd('a', 'b');
    // loginSuccess leaves loginLoading set, which turns this second call away.
    await vm.requestLoginWithUsernameAndPwd('a', 'b');
    expect(api.post).toHaveBeenCalledOnce();
  });

  test('a page that has been left takes no login', async () => {
    const login = vm.requestLoginWithUsernameAndPwd('a', 'b');
    vm.didUnMount();
    // The promise still resolves with the reply, but leaving the page has outdated it, so nothing
    // is stored or announced.
    await login;
    expect([localStorage.getItem('token'), onLogin.mock.calls.length]).toEqual([null, 0]);
  });

  test('a reply without a login is a failure', async () => {
    // A string has neither uid nor token, so it is refused even though the request itself
    // succeeded.
    api.post.mockResolvedValue('<html>');
    await expect(vm.requestLoginWithUsernameAndPwd('a', 'b')).rejects.toThrow();
    expect(onLogin).not.toHaveBeenCalled();
  });
});
