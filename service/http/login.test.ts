/*
 * Walks through every way into the service that is tested here: password, SMS code, registration
 * and QR code, along with what ends a login or keeps one out. Most tests go over HTTP as a guest
 * without a token, and read SMS codes from the test service instead of a phone. The limits on
 * codes and open QR logins are tried on the classes themselves, since they need thousands of
 * calls. The service and its clock are shared: time that one test moves forward stays so for the
 * next, and a password that was reset stays reset.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { Clock } from '../Clock.ts';
import { Peer } from '../testing/Peer.ts';
import { startTestService, TEST_PASSWORD, type TestService } from '../testing/startTestService.ts';
import { QrLogins } from './QrLogins.ts';
import { SmsCodes } from './SmsCodes.ts';

let service: TestService;
let guest: Peer;
beforeAll(async () => {
  service = await startTestService();
  guest = new Peer(service.address, '', '');
});
afterAll(() => service.stop());

const zone = '0086';
const device = { device_id: 'd1', device_name: 'Linux', device_model: 'Chrome 130' };

describe('a password', () => {
  // An unknown account and a wrong password both answer 400 with a message, not 401. Ten failures
  // use up the tries, so the eleventh attempt fails although its password is right.
  it('is refused politely when wrong, and after ten tries even when right', async () => {
    const username = '008613800000009';
    expect(await guest.ask('POST', 'user/login', { username: '008613999999999', password: 'x' })).toEqual({
      status: 400,
      body: { msg: '账号不存在' },
    });
    for (let count = 0; count < 10; count += 1) {
      const reply = await guest.ask('POST', 'user/login', { username, password: `guess ${count}` });
      expect(reply).toEqual({ status: 400, body: { msg: '密码不正确' } });
    }
    const right = { username, password: TEST_PASSWORD };
    expect((await guest.ask('POST', 'user/login', right)).body.msg).toContain('尝试次数过多');
    // Eleven minutes on the service's own clock are enough to end the lock, without any real
    // waiting.
    service.control.advanceClock(11 * 60_000);
    expect((await guest.ask('POST', 'user/login', right)).body).toMatchObject({ name: '临川', chat_pwd: '' });
  });

  it('that is guessed elsewhere locks nobody out behind a web server with TLS, and the page connects by TLS', async () => {
    const forwarded = { 'x-forwarded-proto': 'https' };
    const logIn = async (address: string, password: string) => {
      const reply = await fetch(`${service.address}/api/v1/user/login`, {
        method: 'POST',
        headers: { ...forwarded, 'x-forwarded-for': address, 'content-type': 'application/json' },
        body: JSON.stringify({ username: '13800000012', password }),
      });
      return reply.json();
    };
    // These ten failures count for the address they came from together with the account. The right
    // password is then refused from that address, but accepted from another one.
    for (let count = 0; count < 10; count += 1) await logIn('198.51.100.1', `guess ${count}`);
    // Whoever guesses can put an address of his choice in front, but not in the place of his own.
    expect((await logIn('203.0.113.9, 198.51.100.1', TEST_PASSWORD)).msg).toContain('尝试次数过多');
    // The header now holds this address alone. Before, it stood in front of the guesser's, and the
    // last entry was the one that counted.
    const { uid, token } = await logIn('203.0.113.9', TEST_PASSWORD);
    const reply = await fetch(`${service.address}/api/v1/users/${uid}/im`, {
      headers: { ...forwarded, token },
    });
    // The forwarded protocol is https, so the socket address has to be a wss one: browsers don't
    // let a page loaded by TLS open an unencrypted socket.
    expect((await reply.json()).wss_addr).toMatch(/^wss:/);
  });

  it('is reset with a code of its own, which ends the older login', async () => {
    const old = await service.login('糯米');
    const phone = '13800000010';
    await guest.ask('POST', 'user/sms/forgetpwd', { zone, phone });
    // The first new password is too short and is refused without spending the code, as the next
    // call succeeds with the same one. After that success the code is spent, so the third call
    // fails.
    const form = { zone, phone, code: service.codeOf(phone), pwd: '太短' };
    expect((await guest.ask('POST', 'user/pwdforget', form)).body.msg).toContain('密码需为');
    expect((await guest.ask('POST', 'user/pwdforget', { ...form, pwd: 'chosen-by-me' })).status).toBe(200);
    expect((await guest.ask('POST', 'user/pwdforget', { ...form, pwd: 'once-more-9' })).status).toBe(400);
    // The token from before the reset no longer works, although it was never logged out.
    expect((await old.ask('POST', 'conversation/sync', {})).status).toBe(401);
    const login = await guest.ask('POST', 'user/login', {
      username: `0086${phone}`,
      password: 'chosen-by-me',
    });
    expect(login.body.name).toBe('糯米');
  });

  it('that is new keeps out whoever is half way in with the old one', async () => {
    const phone = '13800000008';
    const old = await service.login('白榆');
    const { url } = (await old.ask('GET', 'file/upload?path=/1/a/x.jpg&type=chat')).body;
    const who = { username: phone, password: TEST_PASSWORD };
    // Brings a QR login to one of two stages: scanned only, or agreed to as well. Only after
    // agreement does the status carry an auth_code, so enter is of use just for the second kind,
    // while confirm serves the first.
    const scanned = async (agree: boolean) => {
      const { uuid, qrcode } = (await guest.ask('GET', 'user/loginuuid?device_id=d1')).body;
      const code = new URL(qrcode).searchParams.get('code');
      const { ticket } = (await guest.ask('POST', 'user/qrlogin/scan', { ...who, code })).body;
      const confirm = () => guest.ask('POST', 'user/qrlogin/confirm', { code, ticket, agree: 1 });
      if (agree) await confirm();
      const { auth_code } = (await guest.ask('GET', `user/loginstatus?uuid=${uuid}`)).body;
      return { confirm, enter: () => guest.ask('POST', `user/login_authcode/${auth_code}`) };
    };
    const [seen, agreed] = [await scanned(false), await scanned(true)];
    // The head announces two bytes but only one is sent. The request thus begins while the old
    // token is still valid, and can't be handled before the missing brace arrives.
    const begun = connect(service.port, '127.0.0.1');
    const head = `host: x\r\ntoken: ${old.token}\r\ncontent-type: application/json\r\ncontent-length: 2`;
    begun.write(`POST /api/v1/conversation/sync HTTP/1.1\r\n${head}\r\n\r\n{`);

    await guest.ask('POST', 'user/sms/forgetpwd', { zone, phone });
    // The code is read here, before the logins start, so that the reset itself can go out while
    // they run.
    const form = { zone, phone, code: service.codeOf(phone), pwd: 'chosen-by-me' };
    // Some of them are still being checked when the new one is set.
    const late = Array.from({ length: 8 }, async (_, index) => {
      // Starts are spread from 0 to 105 ms, so that some logins fall before the reset, some during
      // it and some after.
      await new Promise((resolve) => setTimeout(resolve, index * 15));
      return (await guest.ask('POST', 'user/login', who)).body.token;
    });
    expect((await guest.ask('POST', 'user/pwdforget', form)).status).toBe(200);
    for (const token of await Promise.all(late)) {
      // A login that was refused has no token, and the empty one gives 401 as well. One that got
      // in before the reset must have lost its token by now, so the same answer is right for all
      // eight.
      expect((await new Peer(service.address, old.uid, token ?? '').ask('GET', 'label')).status).toBe(401);
    }
    begun.write('}');
    // The token was valid when this request began, so it must be checked again once the body is
    // whole.
    expect(String(await once(begun, 'data'))).toContain(' 401 ');
    begun.destroy();
    // Both stages are cut off: the scanned login can't be agreed to any more, and the agreed one
    // can't be redeemed.
    expect((await seen.confirm()).status).toBe(400);
    expect((await agreed.enter()).status).toBe(400);
    const data = new FormData();
    data.set('file', new Blob(['x']));
    // The upload address was handed out to the old login and needs no token of its own, so it has
    // to lose its force together with that login.
    expect((await fetch(url, { method: 'POST', body: data })).status).toBe(400);
  });
});

describe('a code by SMS', () => {
  const sms = (phone: string, code: string) => ({ login_type: 'sms', zone, phone, code, flag: 1, device });

  it('asked for to log in registers a number without an account', async () => {
    const phone = '13911112222';
    // The code is sent although no account exists, and exist tells the page to offer registration
    // instead.
    expect((await guest.ask('POST', 'user/sms/logincode', { zone, phone })).body).toEqual({ exist: 0 });
    const code = service.codeOf(phone);
    expect(code).toMatch(/^\d{6}$/);
    // Trying to log in without an account doesn't use up the code: the registration below succeeds
    // with the same one.
    expect((await guest.ask('POST', 'user/login', sms(phone, code))).body.msg).toBe('账号不存在');
    const form = { zone, phone, code, password: 'long-enough-1', name: '', invite_code: '', flag: 1, device };
    // Three identical registrations run at once, and only one may win. The code must be spent
    // before the slow hashing begins, or all three would get past the check.
    const replies = await Promise.all([1, 2, 3].map(() => guest.ask('POST', 'user/register', form)));
    // Each that gets as far as hashing the password costs everybody time.
    expect(replies.filter(({ body }) => body.msg?.includes('验证码已失效'))).toHaveLength(2);
    const { body } = replies.find(({ status }) => status === 200)!;
    // With no name given, one is made from the last four digits of the phone number.
    expect(body).toMatchObject({ name: '用户2222' });
    expect(
      (await new Peer(service.address, body.uid, body.token).ask('GET', `users/${body.uid}/im`)).status,
    ).toBe(200);
    expect((await guest.ask('POST', 'user/sms/registercode', { zone, phone })).body).toEqual({ exist: 1 });
  });

  it('bears five guesses and five minutes', async () => {
    const phone = '13800000008';
    const ask = () => guest.ask('POST', 'user/sms/logincode', { zone, phone });
    await ask();
    // Picks a code that is surely wrong, even in the rare case that the real one is 000000.
    const wrong = service.codeOf(phone) === '000000' ? '000001' : '000000';
    for (let count = 0; count < 5; count += 1) await guest.ask('POST', 'user/login', sms(phone, wrong));
    // The code itself is right here and fails only because five wrong guesses came before it.
    expect((await guest.ask('POST', 'user/login', sms(phone, service.codeOf(phone)))).status).toBe(400);
    await ask();
    // Six minutes pass the five that a code lasts. The fresh one asked for afterwards works, which
    // shows that neither failure blocks the account for good.
    service.control.advanceClock(6 * 60_000);
    expect((await guest.ask('POST', 'user/login', sms(phone, service.codeOf(phone)))).status).toBe(400);
    await ask();
    expect((await guest.ask('POST', 'user/login', sms(phone, service.codeOf(phone)))).body.name).toBe('白榆');
  });
});

// Codes are kept by phone and by the address that asked, so the same phone can have several at
// once. Asking again from one address replaces or exhausts nothing that belongs to another.
it('codes that somebody else asks for and guesses at leave the owner’s alone', () => {
  const sent: string[] = [];
  const codes = new SmsCodes(new Clock(), (_phone, code) => sent.push(code));
  const issue = (ip: string) => codes.issue('1', ip, 'login');
  issue('owner');
  for (let count = 0; count < 10; count += 1) issue('other');
  expect(() => issue('other')).toThrow('尝试次数过多');
  for (let count = 0; count < 6; count += 1) {
    // Five wrong guesses use up this address's code, and the sixth finds it expired, so both
    // messages may appear.
    expect(() => codes.check('1', 'other', 'login', 'x')).toThrow(/不正确|已失效/);
  }
  codes.check('1', 'owner', 'login', sent[0]!);
  issue('owner');
  // For this phone 1 + 10 + 1 + 188 = 200 codes have now been sent. The next is refused even from
  // an address that never asked before, which bounds what one phone can receive.
  for (let count = 0; count < 188; count += 1) issue(`other ${count}`);
  expect(() => issue('one more')).toThrow('尝试次数过多');
  // Nor does anybody get new tries by asking for many other phones.
  for (let phone = 2; phone < 10_100; phone += 1) codes.issue(String(phone), 'other', 'login');
  expect(() => issue('other')).toThrow('尝试次数过多');

  const logins = new QrLogins(new Clock());
  const { uuid } = logins.open('d1', 'owner');
  // One address opens far more logins than it may keep, and the owner's single one must not be
  // pushed out by them.
  for (let count = 0; count < 1_100; count += 1) logins.open('d1', 'other');
  expect(logins.find('uuid', uuid)).toBeDefined();
});

it('pages of others can’t try passwords at this service', async () => {
  const ask = (origin: string) =>
    fetch(`${service.address}/api/v1/user/login`, {
      method: 'POST',
      headers: { origin, 'content-type': 'application/json' },
      body: JSON.stringify({ username: '13800000007', password: TEST_PASSWORD }),
    }).then(({ status }) => status);
  // The password is right each time, so the origin alone decides. Browsers send the word null for
  // pages without an origin of their own, such as sandboxed frames, and it must not pass as a
  // missing header.
  const origins = [service.address, 'corvale://app', 'https://example.com', 'null'];
  expect(await Promise.all(origins.map(ask))).toEqual([200, 200, 400, 400]);
});

it('a QR code logs in whoever proved who they are, once, at the page that showed it', async () => {
  const { uuid, qrcode } = (await guest.ask('GET', 'user/loginuuid?device_id=d1')).body;
  const status = () => guest.ask('GET', `user/loginstatus?uuid=${uuid}`).then(({ body }) => body);
  expect(await status()).toMatchObject({ status: 'waitScan' });
  const page = await fetch(qrcode);
  expect(page.status).toBe(200);
  // No other page may put this one in a frame, where it could be shown as something else.
  expect(page.headers.get('content-security-policy')).toContain("frame-ancestors 'none'");

  const code = new URL(qrcode).searchParams.get('code');
  // The uuid stays with the page that shows the code, and the code goes to the phone. Whoever has
  // only seen the code can't ask for the status with it, and so never gets the auth_code.
  expect((await guest.ask('GET', `user/loginstatus?uuid=${code}`)).body.status).toBe('expired');
  const who = { code, username: '13800000004', password: 'wrong' };
  expect((await guest.ask('POST', 'user/qrlogin/scan', who)).status).toBe(400);
  const scan = () => guest.ask('POST', 'user/qrlogin/scan', { ...who, password: TEST_PASSWORD });
  // The phone's first page was closed.
  await scan();
  // Scanning a second time is allowed as long as nobody has agreed, and the ticket of this later
  // scan is the one used below.
  const { ticket } = (await scan()).body;
  expect(await status()).toMatchObject({ status: 'scanned', uid: 'u_1004' });
  // Agreement needs the ticket from the scan, which only the phone that gave the password has. A
  // wrong one is refused and leaves the login as it was.
  expect((await guest.ask('POST', 'user/qrlogin/confirm', { code, ticket: 'x', agree: 1 })).status).toBe(400);
  await guest.ask('POST', 'user/qrlogin/confirm', { code, ticket, agree: 1 });
  const { auth_code } = await status();
  expect((await guest.ask('POST', `user/login_authcode/${auth_code}`)).body).toMatchObject({ name: '阿鹿' });
  // The auth_code works once. Afterwards the status is expired too, so the page can't pick up a
  // second login.
  expect((await guest.ask('POST', `user/login_authcode/${auth_code}`)).status).toBe(400);
  expect(await status()).toMatchObject({ status: 'expired' });
});

it('answers the desktop page, which comes from another origin', async () => {
  const url = `${service.address}/api/v1/conversation/sync`;
  const preflight = await fetch(url, {
    method: 'OPTIONS',
    headers: {
      origin: 'corvale://app',
      'access-control-request-method': 'POST',
      'access-control-request-headers': 'token',
    },
  });
  expect(preflight.status).toBe(204);
  // The list is fixed and doesn't echo the request, which named only the token.
  expect(preflight.headers.get('access-control-allow-headers')).toBe('token, content-type');
  const refused = await fetch(url, { method: 'POST', headers: { origin: 'corvale://app' } });
  // A refusal needs the header as well, or the browser would hide the 401 from the page's script.
  expect([refused.status, refused.headers.get('access-control-allow-origin')]).toEqual([401, '*']);
});
