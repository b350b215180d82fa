import { openSession } from '../../store/sessions.ts';
import { Fields } from '../fields.ts';
import { isPassword } from '../passwords.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';

export const login: Routes = (api, { store, sockets, clock }) => {
  const open = { config: { open: true } };

  api.post('/user/login', open, async ({ body }) => {
    const fields = new Fields(body);
    const user = store.userByPhone(fields.text('username'));
    if (!user) throw new Refusal('账号不存在');
    if (!(await isPassword(fields.text('password'), user.password))) throw new Refusal('密码不正确');
    const { token, key } = openSession(
      store,
      user.uid,
      fields.inner('device').text('device_id', ''),
      clock.seconds(),
    );
    sockets.kick(user.uid, key);
    const { uid, name, short_no, sex, chat_pwd } = user;
    return { app_id: 'corvale', uid, short_no, token, name, sex, chat_pwd };
  });
};
