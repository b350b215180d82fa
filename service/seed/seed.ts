import { ChannelTypePerson } from '../../src/im/wire.ts';
import { hashPassword, isPassword } from '../http/passwords.ts';
import { SYSTEM_UID } from '../im/Events.ts';
import type { Service } from '../Service.ts';
import { channelKey, groupKey } from '../store/channels.ts';
import type { Store } from '../store/Store.ts';
import { CUSTOMER_SERVICE_UID, friends, groups, people, type SeedName } from './people.ts';

const uidOf = (name: SeedName) => people.find((person) => person.name === name)!.uid;

/** Fills an empty service with people, groups and histories. */
export async function seed({ store, clock, chat }: Service, password: string): Promise<void> {
  const hash = await hashPassword(password);
  store.samples.put('password', { hash });
  const now = clock.seconds();
  const blank = {
    phone: '',
    short_no: '',
    sex: 1,
    password: '',
    chat_pwd: '',
    category: '',
    avatar: '',
    last_offline: 0,
    vercode: '',
  };

  store.users.put(SYSTEM_UID, { ...blank, uid: SYSTEM_UID, name: '系统通知', category: 'system' });
  store.users.put('fileHelper', { ...blank, uid: 'fileHelper', name: '文件传输助手', category: 'system' });
  store.users.put(CUSTOMER_SERVICE_UID, {
    ...blank,
    uid: CUSTOMER_SERVICE_UID,
    name: '在线客服',
    category: 'customerService',
  });
  for (const [index, { uid, name, phone, sex, drawing }] of people.entries()) {
    store.users.put(uid, {
      ...blank,
      uid,
      name,
      sex,
      phone: `0086${phone}`,
      short_no: String(660_101 + index * 37),
      password: hash,
      avatar: `seed/${drawing}`,
      last_offline: now - index * 1_700,
      vercode: `seed-${uid}`,
    });
  }
  for (const one of friends) {
    for (const other of friends)
      if (one !== other) store.changeRelation(uidOf(one), uidOf(other), { friend: 1 });
  }
  for (const { no, name, notice, drawing, owner, managers, members } of groups) {
    store.groups.put(no, {
      group_no: no,
      name,
      notice,
      avatar: `seed/${drawing}`,
      category: '',
      forbidden: 0,
      invite: 0,
      forbidden_add_friend: 0,
      allow_view_history_msg: 1,
      gone: 0,
    });
    for (const member of [owner, ...managers, ...members]) {
      const uid = uidOf(member);
      store.memberRows.put(`${no}|${uid}`, {
        group_no: no,
        uid,
        remark: '',
        role: member === owner ? 1 : managers.includes(member) ? 2 : 0,
        status: 1,
        is_deleted: 0,
        version: store.next(),
        created_at: now - 90 * 86_400,
        invite_uid: member === owner ? '' : uidOf(owner),
        joined: store.counter,
        joined_seq: 0,
      });
    }
    chat.keep({
      channel: groupKey(no),
      from: uidOf(owner),
      payload: { type: 1, content: '大家好' },
      at: now - 3_600,
    });
  }
  const key = channelKey(uidOf('知夏'), uidOf('南栖'), ChannelTypePerson);
  chat.keep({
    channel: key,
    from: uidOf('南栖'),
    payload: { type: 1, content: '今晚几点开麦？' },
    at: now - 600,
  });
}

/** The password is a setting: changed between two starts, it holds for all who haven't chosen their own. */
export async function changeSamplePassword(store: Store, password: string): Promise<void> {
  const old = store.samples.get('password')?.hash ?? '';
  if (await isPassword(password, old)) return;
  const hash = await hashPassword(password);
  store.samples.put('password', { hash });
  for (const user of [...store.users.values()]) {
    if (old && user.password === old) store.users.patch(user.uid, { password: hash });
  }
}
