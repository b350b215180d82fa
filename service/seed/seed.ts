/*
 * Fills a store with sample accounts, groups, conversations and the marks one user would have left
 * on them, and later swaps the sample password when the setting changes. The steps build on each
 * other: people give names to the group lines, groups must exist before talk is kept in them, and
 * the last step searches that talk for messages to mark. Times are counted back from one moment,
 * so the data looks recent whenever it is made. The hash stored under `samples` links the two
 * exported entry points, as it shows later which users still have the sample password.
 */
import { GroupRole, MessageContentTypeConst } from '../../src/base/Service/Const.ts';
import { favoriteKind } from '../../src/favorite/records.ts';
import {
  ChannelTypeCustomerService,
  ChannelTypePerson,
  ContentType,
  type Payload,
  SettingBit,
} from '../../src/im/wire.ts';
import { hashPassword, isPassword } from '../http/passwords.ts';
import { SYSTEM_UID } from '../im/Events.ts';
import { addedMessage, changedMessage, leftMessage, newOwnerMessage } from '../im/systemMessages.ts';
import type { Service } from '../Service.ts';
import { channelKey, channelType, groupKey } from '../store/channels.ts';
import { blankGroup, join } from '../store/membership.ts';
import type { User } from '../store/records.ts';
import type { Store } from '../store/Store.ts';
import { favorites, histories, practice, type Reference } from './histories.ts';
import {
  CUSTOMER_SERVICE_UID,
  friends,
  groups,
  people,
  type SeedGroup,
  type SeedName,
  uidOf,
  VISITOR_UID,
} from './people.ts';

const DAY = 86_400;
/**
 * The number the practice group is filled up to, counting what it already holds.
 */
const PRACTICE_MESSAGES = 5_000;

/** Fills an empty service with people, groups and histories. */
export async function seed(service: Service, password: string): Promise<void> {
  const { store, clock } = service;
  const hash = await hashPassword(password);
  // Kept apart from the users, so that `changeSamplePassword` can find those whose hash is still
  // this one.
  store.samples.put('password', { hash });
  const now = clock.seconds();
  addPeople(store, hash, now);
  addGroups(service, now);
  addHistories(service, now);
  // The long talk ends two hours before now.
  addPractice(service, now - 7_200);
  addHabits(service, now);
}

/**
 * Every field a user needs besides uid and name; spread first, so that the fields given after it
 * win.
 */
export const blankUser: Omit<User, 'uid' | 'name'> = {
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

function addPeople(store: Store, password: string, now: number): void {
  // Accounts of the service itself. They don't receive the sample password.
  const accounts: [uid: string, name: string, category: string][] = [
    [SYSTEM_UID, '系统通知', 'system'],
    ['fileHelper', '文件传输助手', 'system'],
    [CUSTOMER_SERVICE_UID, '在线客服', 'customerService'],
    [VISITOR_UID, '访客 3021', 'visitor'],
  ];
  for (const [uid, name, category] of accounts) store.users.put(uid, { ...blankUser, uid, name, category });
  store.visitors.put(VISITOR_UID, {
    uid: VISITOR_UID,
    address: '福建省厦门市',
    email: 'visitor@example.com',
    phone: '13900003021',
    ip_address: '203.0.113.21',
    created_at: '2026-09-12 10:24:31',
    device: { device: 'Mac', model: 'MacBook Air', os: 'macOS', version: '15.1' },
  });
  // The position spreads the values out: short numbers run 660101, 660138 and so on, and each
  // person was last online 1,700 seconds before the one ahead, starting 12 minutes ago.
  for (const [index, { uid, name, phone, sex, drawing }] of people.entries()) {
    store.users.put(uid, {
      ...blankUser,
      uid,
      name,
      sex,
      phone: `0086${phone}`,
      short_no: String(660_101 + index * 37),
      password,
      avatar: `seed/${drawing}`,
      last_offline: now - 720 - index * 1_700,
      vercode: `seed-${uid}`,
    });
  }
  for (const one of friends) {
    // The full double loop visits each pair twice, once from either side, as a relation is stored
    // for one person towards another. Ten friends make 90 relations.
    for (const other of friends) {
      if (one !== other)
        store.changeRelation(uidOf(one), uidOf(other), { friend: 1, source: '通过手机号搜索' });
    }
  }
}

function addGroups(service: Service, now: number): void {
  const { store } = service;
  for (const group of groups) {
    // One group also shows a change of owner and a departure. The person who leaves is not in its
    // lists, so the line agrees with who is there now.
    const more = group.no === 'g_880367';
    const notes = more ? [newOwnerMessage(store, uidOf(group.owner)), leftMessage(store, uidOf('陆沉'))] : [];
    addGroup(service, group, now, notes);
  }
}

/** A group that has been there for three months, with the lines that tell of its beginning. */
export function addGroup(
  { store, chat }: Service,
  { no, name, notice, drawing, owner, managers, members }: SeedGroup,
  now: number,
  more: Payload[] = [],
): void {
  // The time of the notice, 88 days ago, matches the line about it further down, which is the
  // third and so falls on the same day.
  store.groups.put(no, {
    ...blankGroup,
    group_no: no,
    name,
    notice,
    ...(notice && { notice_editor: uidOf(owner), notice_at: now - 88 * DAY }),
    avatar: `seed/${drawing}`,
  });
  const others = [...managers, ...members].map(uidOf);
  const at = now - 90 * DAY;
  join(store, no, uidOf(owner), { role: GroupRole.owner, at });
  for (const uid of others) {
    // The owner has joined already and is not in `others`, so two roles are left to tell apart.
    const role = managers.map(uidOf).includes(uid) ? GroupRole.manager : GroupRole.normal;
    join(store, no, uid, { role, at, inviter: uidOf(owner) });
  }
  const notes: Payload[] = [
    addedMessage(store, uidOf(owner), others),
    changedMessage(store, uidOf(owner), 'name', name),
  ];
  if (notice) notes.push(changedMessage(store, uidOf(owner), 'notice', notice));
  // One line a day from the ninetieth day back: the members joining at 90, the name at 89, a
  // notice at 88, then whatever `more` brings.
  for (const [index, payload] of [...notes, ...more].entries()) {
    const at = now - (90 - index) * DAY;
    chat.keep({ channel: groupKey(no), from: SYSTEM_UID, payload, red_dot: 0, at });
  }
}

function addHistories({ store, chat }: Service, now: number): void {
  for (const { chat: where, minutesAgo, unread = 0, said } of histories) {
    // A string is the number of a group, a pair of names is a conversation between two people.
    const channel =
      typeof where === 'string'
        ? groupKey(where)
        : channelKey(uidOf(where[0]), uidOf(where[1]), ChannelTypePerson);
    // Starts 1,900 seconds a line before the end, the average step: one long gap of 7,390 and
    // three short ones of 70 make 7,600 for four lines.
    let at = now - minutesAgo * 60 - said.length * 1_900;
    for (const [index, [who, what]] of said.entries()) {
      // Talk comes in bursts, and ends at the given time.
      at = index === said.length - 1 ? now - minutesAgo * 60 : at + (index % 4 ? 70 : 7_390);
      // The long gap can overshoot. With six lines the start lies 11,400 seconds before the end,
      // but the fifth would come at 14,990, so it is held at the end and the order of times is
      // kept.
      at = Math.min(at, now - minutesAgo * 60);
      // Each line is kept before the next payload is built, because replies and bundles look back
      // at what the channel holds so far.
      chat.keep({ channel, from: uidOf(who), payload: payloadOf(store, channel, what), at });
    }
    readBy(
      store,
      channel,
      said.map(([who]) => who),
      0,
    );
    // Has to follow `readBy`, which marks everything as read; this moves the first person's mark
    // back by the number of unread messages.
    if (unread) store.changeSide(uidOf('知夏'), channel, { read_seq: store.lastSeq(channel) - unread });
  }
}

function payloadOf(store: Store, channel: string, what: string | Payload | Reference): Payload {
  // Strings are handled first, since the `in` checks below would throw on them.
  if (typeof what === 'string') return { type: ContentType.text, content: what };
  const before = store.messagesOf(channel);
  const nameOf = (uid: string) => store.users.get(uid)?.name ?? '';
  if ('answers' in what) {
    // Counts back from the end of the channel: 1 answers the message just before this one. The
    // count must not exceed what is there, or there is nothing to take apart.
    const { id, seq, from, payload } = before.at(-(what.answers as number))!;
    const reply = { message_id: id, message_seq: seq, from_uid: from, from_name: nameOf(from), payload };
    return { type: ContentType.text, content: what.content, reply };
  }
  if ('bundles' in what) {
    // The last few messages, oldest first, copied with the names of their senders.
    const bundled = before.slice(-(what.bundles as number));
    return {
      type: MessageContentTypeConst.mergeForward,
      channel_type: channelType(channel),
      users: bundled.map(({ from }) => ({ uid: from, name: nameOf(from) })),
      msgs: bundled.map(({ id, from, at, payload }) => ({
        message_id: id,
        from_uid: from,
        timestamp: at,
        payload,
      })),
    };
  }
  return what as Payload;
}

function readBy(store: Store, channel: string, names: SeedName[], unread: number): void {
  // The set drops repeated speakers. The first person is added even when silent, and the check
  // below skips them in conversations between others.
  for (const name of new Set<SeedName>([...names, '知夏'])) {
    if (store.takesPart(uidOf(name), channel)) {
      store.changeSide(uidOf(name), channel, { read_seq: store.lastSeq(channel) - unread });
    }
  }
}

/** The group that has been talking for months, to page and search in. */
function addPractice({ store, chat }: Service, end: number): void {
  const { openers, remarks, extras } = practice;
  const group = groups.find(({ name }) => name === '声音练习室')!;
  const speakers = [group.owner, ...group.managers, ...group.members].map(uidOf);
  const channel = groupKey(group.no);
  // A small generator with a fixed start, so the same lists give the same talk each time; the
  // first draw is 7 × 48,271 = 337,897. The products stay far below the limit for exact integers.
  // Each pick advances it, so an added or moved call changes everything drawn afterwards.
  let draw = 7;
  const pick = <T>(list: readonly T[]): T => {
    draw = (draw * 48_271) % 2_147_483_647;
    return list[draw % list.length]!;
  };
  // Begins after the messages already there, so the total comes to 5,000 rather than 5,000 more.
  for (let number = store.lastSeq(channel) + 1; number <= PRACTICE_MESSAGES; number += 1) {
    const text = `${pick(openers)}，${pick(remarks)}`;
    // Every message whose number divides by 23 is one of the extras instead of plain text.
    const payload = number % 23 ? { type: ContentType.text, content: text } : pick(extras);
    // The last message falls on `end` and the others go back 1,400 seconds each. That reaches
    // about 81 days, still after the lines that tell of the group's beginning; a larger count or
    // gap could go past them.
    const at = end - (PRACTICE_MESSAGES - number) * 1_400;
    chat.keep({ channel, from: pick(speakers), payload, at, no: `seed-practice-${number}` });
  }
  readBy(store, channel, [group.owner, ...group.managers, ...group.members], 0);
  // Again after `readBy`, to leave 130 messages unread for the first person.
  store.changeSide(uidOf('知夏'), channel, { read_seq: store.lastSeq(channel) - 130 });
}

/** What 知夏 has done so far, so that every list and mark shows something. */
function addHabits(service: Service, now: number): void {
  const { store, chat, clock } = service;
  const me = uidOf('知夏');
  const set = (no: string, fields: object) => store.changeSide(me, groupKey(no), fields);
  set('g_880214', { top: 1, save: 1, receipt: 1 });
  set('g_880367', { top: 1, save: 1 });
  set('g_700501', { mute: 1 });
  set('g_700502', { mute: 1 });
  store.changeSide(me, channelKey(me, uidOf('小满'), ChannelTypePerson), {
    draft: '那明天下午三点，我们先对一下词',
    extra_version: store.next(),
  });
  store.changeRelation(me, uidOf('阿鹿'), { remark: '阿鹿（八点档）' });

  const night = groupKey('g_902118');
  // Relies on the histories holding a message in this group that mentions the first person;
  // without one, the next statement fails and seeding stops.
  const call = store.messagesOf(night).findLast(({ payload }) => payload.mention?.uids?.includes(me))!;
  chat.addReminders([me], {
    channel: night,
    message_id: call.id,
    message_seq: call.seq,
    reminder_type: 1,
    text: '[有人@我]',
  });

  const office = groupKey('g_880214');
  // Found by its exact text, as is the edited message below, so rewording either line in the
  // histories breaks the lookup.
  const taken = store.messagesOf(office).find(({ payload }) => payload.content === '来！')!;
  // The sender is also the one who revokes it.
  store.changeExtra(taken, { revoke: 1, revoker: taken.from });
  // Asked for read receipts: most have seen it.
  const mine = store.messagesOf(office).filter(({ from }) => from === me);
  // The last two messages of the first person in this group. Six readers out of nine other members
  // leave some who haven't read them.
  for (const message of mine.slice(-2)) {
    store.messageRows.patch(message.id, { setting: SettingBit.receipt });
    store.changeExtra(message, { readers: 6 });
  }
  const edited = store.messagesOf(office).find(({ payload }) => payload.content === '收到')!;
  // The new text is stored as an extra beside the message, dated a minute after it.
  store.changeExtra(edited, {
    edited_at: edited.at + 60,
    content_edit: { type: ContentType.text, content: '收到，我来通知大家' },
  });

  const visit = channelKey(me, VISITOR_UID, ChannelTypeCustomerService);
  for (const [from, content] of [
    [VISITOR_UID, '你好，请问怎么加入公会？'],
    [me, '你好，可以先说说你平时的时间吗'],
    [VISITOR_UID, '晚上八点以后都可以'],
  ] as const) {
    // All three lines share one time, so their order comes from the order in which they are kept.
    chat.keep({ channel: visit, from, payload: { type: ContentType.text, content }, at: now - 3 * DAY });
  }
  store.changeSide(me, visit, { read_seq: store.lastSeq(visit) });

  // The two people outside the friends list ask to be added, the second one 900 seconds earlier
  // than the first.
  for (const [index, name] of (['陆沉', '半夏'] as const).entries()) {
    const from = uidOf(name);
    store.applies.put(`${me}|${from}`, {
      from,
      to: me,
      remark: `我是${name}`,
      token: `seed-apply-${from}`,
      source: '来自群聊“声音练习室”',
      status: 0,
      unread: 1,
      at: now - 4_000 - index * 900,
    });
  }
  for (const { uid } of people) store.stickers.put(`${uid}|voice`, { at: clock.now() });
  for (const no of ['g_880367', 'g_902118']) {
    // `clock.now()` counts milliseconds while `DAY` is in seconds, hence the factor of 1,000.
    store.hallFavorites.put(`${me}|${no}`, { uid: me, group_no: no, at: clock.now() - 5 * DAY * 1000 });
  }
  addFavorites(service, me, favorites);
  // The second person gets the first four of the same favourites; the keys begin with the uid, so
  // the two sets don't collide.
  addFavorites(service, uidOf('沈星野'), favorites.slice(0, 4));
}

function addFavorites({ store, clock }: Service, uid: string, kept: typeof favorites): void {
  // Ages grow with the square of the position: 1, 5, 17 and 37 days for the first four. An entry
  // without a day of last use gets 0 as its time.
  for (const [index, [name, type, payload, usedDaysAgo]] of kept.entries()) {
    const days = (count: number) => clock.now() - count * DAY * 1000;
    const key = `seed-favorite-${index}`;
    store.favorites.put(`${uid}|${key}`, {
      uid,
      key,
      type,
      kind: favoriteKind({ type, payload }),
      payload,
      author_uid: uidOf(name),
      author_name: name,
      created_at: days(index * index * 4 + 1),
      used_at: usedDaysAgo ? days(usedDaysAgo) : 0,
    });
  }
}

/** The password is a setting: changed between two starts, it holds for all who haven't chosen their own. */
export async function changeSamplePassword(store: Store, password: string): Promise<void> {
  // Read before the new hash replaces it, since the loop below needs the old one for comparison.
  const old = store.samples.get('password')?.hash ?? '';
  // An unchanged password ends here, so an ordinary start writes nothing.
  if (await isPassword(password, old)) return;
  const hash = await hashPassword(password);
  store.samples.put('password', { hash });
  for (const user of [...store.users.values()]) {
    // Comparing hashes directly works because `addPeople` gave everyone the very same one; whoever
    // has chosen a password has a different hash and is left alone.
    if (old && user.password === old) store.users.patch(user.uid, { password: hash });
  }
}
