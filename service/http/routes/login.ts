import { randomBytes } from 'node:crypto';
import type { FastifyRequest } from 'fastify';
import type { LoginDevice, Requests } from '../../../src/im/requests.ts';
import type { User } from '../../store/records.ts';
import { closeSessions, endSession, openSession, sessionOf } from '../../store/sessions.ts';
import { Fields } from '../fields.ts';
import { hashPassword, isPassword } from '../passwords.ts';
import { QrLogins } from '../QrLogins.ts';
import { Refusal } from '../Refusal.ts';
import { SmsCodes } from '../SmsCodes.ts';
import type { Routes } from '../server.ts';
import { Tries } from '../Tries.ts';

const NO_ACCOUNT = '账号不存在';

/** Everything that a page asks before somebody is logged in. Nothing here answers 401, which would reload the page. */
export const login: Routes = (api, { store, sockets, clock, announceCode, shellOrigin }) => {
  /** Any web page could otherwise guess passwords at a service on the machine of its visitor. */
  const refuseForeignPages = async ({ headers, host }: FastifyRequest) => {
    const { origin = '' } = headers;
    const isOwn = !origin || origin === shellOrigin || origin.replace(/^https?:\/\//, '') === host;
    if (!isOwn) throw new Refusal('请在 Corvale 的页面登录');
  };
  const open = { config: { open: true }, onRequest: refuseForeignPages };
  const codes = new SmsCodes(clock, announceCode);
  const qrLogins = new QrLogins(clock);
  /** By account and network address, so that nobody is locked out by what others guess elsewhere. */
  const passwordTries = new Tries(clock, 10, 10 * 60_000);
  const accountTries = new Tries(clock, 200, 10 * 60_000);

  const phoneOf = (fields: Fields<Partial<Requests['user/sms/logincode']>>) => {
    const phone = fields.text('zone') + fields.text('phone');
    if (!/^\d{6,20}$/.test(phone)) throw new Refusal('手机号不正确');
    return phone;
  };

  /** The account whose password this is. */
  async function authenticate(ip: string, username: string, password: string): Promise<User> {
    const user = store.userByPhone(username) ?? store.userByPhone(`0086${username}`);
    if (!user) throw new Refusal(NO_ACCOUNT);
    passwordTries.count(`${user.uid} ${ip}`);
    accountTries.count(user.uid);
    const isRight = await isPassword(password, user.password);
    // A new one may have been set meanwhile.
    if (!isRight || store.users.get(user.uid)?.password !== user.password) throw new Refusal('密码不正确');
    passwordTries.clear(`${user.uid} ${ip}`);
    return user;
  }

  function logIn({ uid, name, short_no, sex, chat_pwd }: User, deviceID: string) {
    const { token, key } = openSession(store, uid, deviceID, clock.seconds());
    sockets.kick(uid, key);
    return { app_id: 'corvale', uid, short_no, token, name, sex, chat_pwd };
  }

  api.post('/user/login', open, async ({ body, ip }) => {
    const fields = new Fields<Requests['user/login'] & LoginDevice>(body);
    const deviceID = fields.inner('device').text('device_id', '');
    if (fields.text('login_type', '') !== 'sms') {
      return logIn(await authenticate(ip, fields.text('username'), fields.text('password')), deviceID);
    }
    const phone = phoneOf(fields);
    codes.check(phone, ip, 'login', fields.text('code'));
    const user = store.userByPhone(phone);
    if (!user) throw new Refusal(NO_ACCOUNT);
    codes.use(phone, ip, 'login');
    return logIn(user, deviceID);
  });

  api.post('/user/logout', async ({ uid, headers }) => {
    const { key } = sessionOf(store, headers.token)!;
    endSession(store, key, clock);
    sockets.endSession(uid, key);
    return {};
  });

  api.post('/user/register', open, async ({ body, ip }) => {
    const fields = new Fields<Requests['user/register'] & LoginDevice>(body);
    const phone = phoneOf(fields);
    const password = newPassword(fields.text('password'));
    const name = fields.name('name', 40) || `用户${phone.slice(-4)}`;
    const deviceID = fields.inner('device').text('device_id', '');
    codes.check(phone, ip, 'login', fields.text('code'));
    const refuseKnown = () => {
      if (store.userByPhone(phone)) throw new Refusal('该手机号已注册，请直接登录');
    };
    refuseKnown();
    // Before the password is hashed: everybody's files wait while that is done for a thousand requests with one code.
    codes.use(phone, ip, 'login');
    const hash = await hashPassword(password);
    // Another network address may have had a code of its own.
    refuseKnown();
    const uid = `u_${randomBytes(8).toString('hex')}`;
    const user = store.users.put(uid, {
      uid,
      name,
      phone,
      short_no: String(700_000 + store.next()),
      sex: 1,
      password: hash,
      chat_pwd: '',
      category: '',
      avatar: '',
      last_offline: 0,
      vercode: randomBytes(12).toString('hex'),
    });
    return logIn(user, deviceID);
  });

  // A code for a number without an account is sent all the same: it serves for registering.
  api.post('/user/sms/logincode', open, async ({ body, ip }) => {
    const phone = phoneOf(new Fields<Requests['user/sms/logincode']>(body));
    codes.issue(phone, ip, 'login');
    return { exist: store.userByPhone(phone) ? 1 : 0 };
  });

  api.post('/user/sms/registercode', open, async ({ body, ip }) => {
    const phone = phoneOf(new Fields<Requests['user/sms/registercode']>(body));
    if (store.userByPhone(phone)) return { exist: 1 };
    codes.issue(phone, ip, 'login');
    return { exist: 0 };
  });

  api.post('/user/sms/forgetpwd', open, async ({ body, ip }) => {
    const phone = phoneOf(new Fields<Requests['user/sms/forgetpwd']>(body));
    if (!store.userByPhone(phone)) throw new Refusal('该手机号未注册');
    codes.issue(phone, ip, 'reset');
    return {};
  });

  api.post('/user/pwdforget', open, async ({ body, ip }) => {
    const fields = new Fields<Requests['user/pwdforget']>(body);
    const phone = phoneOf(fields);
    const password = newPassword(fields.text('pwd'));
    codes.check(phone, ip, 'reset', fields.text('code'));
    const user = store.userByPhone(phone);
    if (!user) throw new Refusal(NO_ACCOUNT);
    codes.use(phone, ip, 'reset');
    store.users.patch(user.uid, { password: await hashPassword(password) });
    passwordTries.clear(`${user.uid} ${ip}`);
    accountTries.clear(user.uid);
    // Whoever knew the old password is out.
    closeSessions(store, user.uid);
    qrLogins.closeOf(user.uid);
    sockets.kick(user.uid, '');
    return {};
  });

  api.get('/user/loginuuid', open, async ({ query, protocol, host, ip }) => {
    const { uuid, scan } = qrLogins.open(new Fields(query).text('device_id', ''), ip);
    return { uuid, qrcode: `${protocol}://${host}/api/web/login.html?code=${scan}` };
  });

  api.get('/user/loginstatus', open, async ({ query }) => {
    const found = qrLogins.find('uuid', new Fields(query).text('uuid', ''));
    if (!found) return { status: 'expired', uid: '', auth_code: '' };
    return { status: found.status, uid: found.uid, auth_code: found.authCode };
  });

  api.post<{ Params: { code: string } }>('/user/login_authcode/:code', open, async ({ params }) => {
    const found = qrLogins.find('authCode', params.code);
    const user = found && store.users.get(found.uid);
    if (!user) throw new Refusal('扫码授权已失效，请刷新二维码');
    qrLogins.close(found);
    return logIn(user, found.deviceID);
  });

  // Asked by the page behind the QR code: first who is there, then whether they agree.
  api.post('/user/qrlogin/scan', open, async ({ body, ip }) => {
    const fields = new Fields(body);
    const user = await authenticate(ip, fields.text('username'), fields.text('password'));
    const found = qrLogins.find('scan', fields.text('code'));
    // The first phone page may have been closed before anybody agreed.
    if (!found || found.status === 'authed') throw new Refusal('二维码已失效，请在电脑上刷新');
    qrLogins.scanned(found, user.uid);
    return { name: user.name, ticket: found.ticket };
  });

  api.post('/user/qrlogin/confirm', open, async ({ body }) => {
    const fields = new Fields(body);
    const found = qrLogins.find('scan', fields.text('code'));
    if (found?.status !== 'scanned' || found.ticket !== fields.text('ticket')) {
      throw new Refusal('二维码已失效，请在电脑上刷新');
    }
    if (fields.flag('agree')) qrLogins.confirm(found);
    else qrLogins.close(found);
    return {};
  });
};

function newPassword(password: string): string {
  const kinds = [/[a-z]/i, /\d/, /[!-/:-@[-`{-~]/].filter((kind) => kind.test(password)).length;
  if (!/^[!-~]{8,14}$/.test(password) || kinds < 2) {
    throw new Refusal('密码需为 8～14 位，且字母、数字、标点符号至少包含 2 种，不允许空格或中文');
  }
  return password;
}
