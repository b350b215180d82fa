/*
 * Takes two people from a search to a friendship and to its end. A search gives out a vercode, an
 * application turns it into a source and is stored with a fresh token, and accepting with that
 * token makes them friends. Relations are stored per direction: a friendship is two records, while
 * a remark or a blacklisting stands only in the record of whoever made it. Applications lie under
 * "asked|asking", at most one for each direction.
 */
import { randomBytes } from 'node:crypto';
import type { Requests } from '../../../src/im/requests.ts';
import { ChannelTypePerson } from '../../../src/im/wire.ts';
import { channelKey } from '../../store/channels.ts';
import type { User } from '../../store/records.ts';
import { serves, sourceOfVercode } from '../../store/relations.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { DAY_MS, Tries } from '../Tries.ts';

type WithUID = { Params: { uid: string } };

/** Of one person in a day: each rings on the pages of whoever is asked. */
const MOST_APPLIES = 100;

/** Finding people, asking for friendship, and what one thinks of another. */
export const friends: Routes = (api, { store, events, clock }) => {
  const applied = new Tries(clock, MOST_APPLIES, DAY_MS);

  // Stands before whatever changes a relation, so that no record arises for an unknown person or
  // between users and themselves.
  function someoneElse(uid: string, other: string): User {
    const user = store.users.get(other);
    if (!user) throw new Refusal('用户不存在');
    if (other === uid) throw new Refusal('不能对自己进行此操作');
    return user;
  }

  /** Both see each other anew: their relation shows on either side. */
  function updateBoth(uid: string, other: string): void {
    const channel = channelKey(uid, other, ChannelTypePerson);
    events.command({ uids: [uid, other] }, { channel, cmd: 'channelUpdate' });
  }

  api.get('/user/search', async ({ uid, query }) => {
    const keyword = new Fields(query).text('keyword', undefined, 100).trim();
    // Tried as a phone number with 0086 in front, then as a whole short number: "123" is looked up
    // as "0086123", then as "123". Users without a short number are passed over, so an empty
    // keyword doesn't match them.
    const found =
      store.userByPhone(`0086${keyword}`) ??
      [...store.users.values()].find(({ short_no }) => short_no && short_no === keyword);
    if (!found) return { exist: 0 };
    const { name, short_no } = found;
    // People who find themselves get no code, as they couldn't apply with it anyway.
    const vercode = found.uid === uid ? '' : found.vercode;
    return { exist: 1, data: { uid: found.uid, name, short_no, vercode } };
  });

  api.post('/friend/apply', async ({ uid, body }) => {
    const fields = new Fields<Requests['friend/apply']>(body);
    const to = someoneElse(uid, fields.text('to_uid'));
    const code = fields.text('vercode', '');
    if (store.relation(uid, to.uid)?.friend) throw new Refusal('你们已经是好友了');
    // Without a code, a customer service chat between the two is reason enough. Everything else,
    // an empty code included, is for sourceOfVercode to judge, and no source means no application.
    const source =
      !code && serves(store, uid, to.uid) ? '来自客服会话' : sourceOfVercode(store, uid, to.uid, code);
    if (!source) throw new Refusal('暂时无法添加对方为好友');
    // This reads the other's record about the user; whether the user has blacklisted them plays no
    // part.
    if (store.relation(to.uid, uid)?.black) throw new Refusal('对方暂不接收你的好友申请');
    const remark = fields.text('remark', '');
    if (remark.length > 500) throw new Refusal('申请内容不能超过 500 个字');
    // Asked last, so that an application refused for another reason never gets as far as the day's
    // limit.
    if (!applied.allows(uid)) throw new Refusal('今天发送的好友申请过多，请明天再试');
    const token = randomBytes(16).toString('hex');
    const at = clock.seconds();
    // Asking again replaces the earlier application, and with it the token: the old one can't be
    // accepted any more.
    store.applies.put(`${to.uid}|${uid}`, {
      from: uid,
      to: to.uid,
      remark,
      token,
      source,
      status: 0,
      unread: 1,
      at,
    });
    const apply_name = store.users.get(uid)!.name;
    const param = { apply_uid: uid, apply_name, remark, token };
    // The token goes to the person asked; whoever applies gets an empty answer and never learns it
    // here.
    events.command({ uids: [to.uid] }, { from: uid, cmd: 'friendRequest', param });
    return {};
  });

  /** A reply may have been lost, so that accepting twice is no mistake. */
  api.post('/friend/sure', async ({ uid, body }) => {
    const token = new Fields<Requests['friend/sure']>(body).text('token');
    // Looked for only among the applications to this user, so a token meant for somebody else
    // finds nothing.
    const request = [...store.appliesFor(uid)].find((one) => one.token === token);
    if (!request) throw new Refusal('好友申请已失效');
    const { from, source } = request;
    if (request.status === 1 && store.relation(uid, from)?.friend) return {};
    for (const [one, other] of [
      [uid, from],
      [from, uid],
    ] as const) {
      // Clears the mark that an earlier end of the friendship may have left, and gives both
      // records the same source.
      store.changeRelation(one, other, { friend: 1, is_deleted: 0, source });
      // They may have asked each other.
      const key = `${one}|${other}`;
      if (store.applies.get(key)) store.applies.patch(key, { status: 1, unread: 0 });
    }
    // Named from the view of the acceptance: `to_uid` is the one who had applied.
    const param = { to_uid: from, from_uid: uid };
    events.command({ uids: [uid, from] }, { from: uid, cmd: 'friendAccept', param });
    updateBoth(uid, from);
    return {};
  });

  api.get('/friend/apply', async ({ uid, query }) => {
    const fields = new Fields(query);
    // Page numbers begin at 1: page 3 with 20 to a page starts at 40. Numbers below 1 give the
    // first page.
    const size = Math.min(Math.max(1, fields.int('page_size', 20)), 1_000);
    const start = (Math.max(1, fields.int('page_index', 1)) - 1) * size;
    return [...store.appliesFor(uid)]
      .sort((a, b) => b.at - a.at)
      .slice(start, start + size)
      .map(({ from, remark, status, token }) => ({
        to_uid: from,
        to_name: store.users.get(from)?.name ?? '',
        remark,
        status,
        token,
      }));
  });

  api.delete<WithUID>('/friend/apply/:uid', async ({ uid, params }) => {
    // The one asked comes first in the key, so users drop what they have received, not what they
    // have sent.
    store.applies.delete(`${uid}|${params.uid}`);
    return {};
  });

  /** Kept to the letter: pages compare what they read with what they wrote. */
  api.put('/friend/remark', async ({ uid, body }) => {
    const fields = new Fields<Requests['friend/remark']>(body);
    const other = someoneElse(uid, fields.text('uid')).uid;
    // Only the user's own record changes, and only their own pages hear of it.
    store.changeRelation(uid, other, { remark: fields.text('remark', '') });
    const channel = channelKey(uid, other, ChannelTypePerson);
    events.command({ uids: [uid] }, { channel, cmd: 'channelUpdate' });
    return {};
  });

  /** Ends the friendship on both sides. Only who asks and is accepted anew gets it back. */
  api.delete<WithUID>('/friends/:uid', async ({ uid, params }) => {
    const other = someoneElse(uid, params.uid).uid;
    for (const [one, friend] of [
      [uid, other],
      [other, uid],
    ] as const) {
      // A side that was no friend is left as it is, so that no sync reports the loss of a contact
      // who never was one.
      if (store.relation(one, friend)?.friend) {
        store.changeRelation(one, friend, { friend: 0, is_deleted: 1 });
      }
      // Applications go in both directions, accepted ones too, since a token that stayed behind
      // could restore the friendship.
      store.applies.delete(`${one}|${friend}`);
    }
    events.command({ uids: [uid, other] }, { from: uid, cmd: 'friendDeleted' });
    updateBoth(uid, other);
    return {};
  });

  const blacklist = (black: 0 | 1) => async (request: { uid: string; params: { uid: string } }) => {
    const other = someoneElse(request.uid, request.params.uid).uid;
    // Somebody who is no friend is marked in both cases. While `black` is 1, the friend sync lists
    // them all the same; once it is 0, the mark makes the sync report them as gone.
    const is_deleted = store.relation(request.uid, other)?.friend ? 0 : 1;
    store.changeRelation(request.uid, other, { black, is_deleted });
    updateBoth(request.uid, other);
    return {};
  };
  api.post<WithUID>('/user/blacklist/:uid', blacklist(1));
  api.delete<WithUID>('/user/blacklist/:uid', blacklist(0));
};
