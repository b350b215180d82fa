import type { Requests } from '../../../src/im/requests.ts';
import { Fields } from '../fields.ts';
import { isPassword } from '../passwords.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { Tries } from '../Tries.ts';

const BACKGROUNDS = ['dawn', 'sea', 'night'].map((name) => ({
  url: `file/sample/background-${name}.jpg`,
  cover: `file/sample/background-${name}-small.jpg`,
}));

/** What people set for their chats as a whole: the password that opens locked ones, the pictures behind them. */
export const chatSettings: Routes = (api, { store, clock }) => {
  const tries = new Tries(clock, 10, 10 * 60_000);

  api.get('/common/chatbg', async () => BACKGROUNDS);

  api.post('/user/chatpwd', async ({ uid, body }) => {
    const fields = new Fields<Requests['user/chatpwd']>(body);
    const loginPassword = fields.text('login_pwd');
    const digest = fields.text('chat_pwd');
    if (!/^[\da-f]{64}$/.test(digest)) throw new Refusal('聊天密码格式不正确');
    // Right ones as well: each costs the same work, for which everybody's files wait.
    tries.count(uid);
    if (!(await isPassword(loginPassword, store.users.get(uid)!.password))) {
      throw new Refusal('登录密码不正确');
    }
    // Every login returns it, so that all devices of the user know the same one.
    store.users.patch(uid, { chat_pwd: digest });
    return {};
  });
};
