/*
 * Fills the store with one account that owns a group of two thousand, two hundred small groups and
 * enough direct chats for a thousand conversations. The other people are made first, since groups,
 * messages and friendships then refer to their ids. Times count back from one reading of the
 * clock, so the gaps between messages stay exact. The hall step runs last, because it works on
 * members that the small groups must already have.
 */
import { GroupRole } from '../../src/base/Service/Const.ts';
import { ChannelTypePerson, ContentType } from '../../src/im/wire.ts';
import type { Service } from '../Service.ts';
import { channelKey, groupKey } from '../store/channels.ts';
import { blankGroup, join } from '../store/membership.ts';
import { addLargeHalls } from './largeHalls.ts';
import { people } from './people.ts';
import { blankUser } from './seed.ts';

/** An account with more of everything than anybody has: to see that lists and chats stay quick. */
export const LARGE_ACCOUNT = { uid: 'u_9000', name: '万人迷', phone: '13800009000' };
export const LARGE_GROUP = 'g_900000';

const CONVERSATIONS = 1_000;
const MEMBERS = 2_000;
const MESSAGES = 5_000;
const SMALL_GROUPS = 200;
/** How many of the small groups are halls. */
const HALLS = 10;

/** Added on request, also to a service that has been in use. */
export function addLargeAccount(service: Service): void {
  const { store, chat, clock } = service;
  const { uid, name, phone } = LARGE_ACCOUNT;
  // A second call finds the account and leaves the store as it is.
  if (store.users.get(uid)) return;
  const now = clock.seconds();
  const password = store.samples.get('password')?.hash ?? '';
  store.users.put(uid, { ...blankUser, uid, name, phone: `0086${phone}`, short_no: '990000', password });

  // With the owner this comes to MEMBERS: 1,999 ids, u_c0001 to u_c1999.
  const crowd = Array.from({ length: MEMBERS - 1 }, (_, index) => `u_c${String(index + 1).padStart(4, '0')}`);
  for (const [index, other] of crowd.entries()) {
    const title = `${people[index % people.length]!.name}${index + 1}`;
    store.users.put(other, {
      ...blankUser,
      uid: other,
      name: title,
      sex: index % 2,
      last_offline: now - index * 60,
    });
  }

  const group = (no: string, title: string, members: string[]) => {
    store.groups.put(no, {
      ...blankGroup,
      group_no: no,
      name: title,
    });
    for (const member of [uid, ...members])
      join(store, no, member, { role: member === uid ? GroupRole.owner : GroupRole.normal, at: now });
  };
  const say = (channel: string, from: string, content: string, at: number) =>
    chat.keep({ channel, from, payload: { type: ContentType.text, content }, at });

  group(LARGE_GROUP, '两千人大厅', crowd);
  for (let number = 1; number <= MESSAGES; number += 1) {
    // Oldest first, 20 seconds apart: message 1 lies 99,980 seconds back and message 5,000 falls
    // on now.
    say(groupKey(LARGE_GROUP), crowd[number % 300]!, `第 ${number} 条消息`, now - (MESSAGES - number) * 20);
  }
  const smallGroups = Array.from(
    { length: SMALL_GROUPS },
    (_, index) => `g_9${String(index + 1).padStart(5, '0')}`,
  );
  // Starts at 1 since the large group is already one conversation: 200 small groups and 799 direct
  // chats follow.
  for (let number = 1; number < CONVERSATIONS; number += 1) {
    const other = crowd[number]!;
    const at = now - number * 300;
    if (number <= SMALL_GROUPS) {
      const no = smallGroups[number - 1]!;
      // The slice begins with crowd[number], so the sender below is a member. A hall gets 12
      // people besides the owner, enough for its eight fixed places.
      group(no, `小群 ${number}`, crowd.slice(number, number + (number <= HALLS ? 12 : 5)));
      say(groupKey(no), other, `小群 ${number} 的消息`, at);
    } else {
      store.changeRelation(uid, other, { friend: 1 });
      store.changeRelation(other, uid, { friend: 1 });
      say(channelKey(uid, other, ChannelTypePerson), other, `你好，这是第 ${number} 个会话`, at);
    }
  }
  addLargeHalls(service, smallGroups.slice(0, HALLS), uid);
}
