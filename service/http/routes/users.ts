/*
 * Tells a page where to connect, shows profiles, and keeps a person's settings for a chat and the
 * count of new friend requests. The profile is also where it is decided who may ask whom for
 * friendship: a request needs a code, and an empty one means that none is offered.
 */
import { createHash } from 'node:crypto';
import type { Requests } from '../../../src/im/requests.ts';
import { ChannelTypePerson } from '../../../src/im/wire.ts';
import { SOCKET_PATH } from '../../im/Sockets.ts';
import { channelKey } from '../../store/channels.ts';
import { groupVercode } from '../../store/relations.ts';
import { chatOf } from '../access.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { sideFields } from '../settings.ts';
import { personView } from '../views.ts';

type WithUID = { Params: { uid: string } };

export const users: Routes = (api, service) => {
  const { store, events } = service;

  api.get<WithUID>('/users/:uid/im', async (request) => {
    if (request.params.uid !== request.uid) throw new Refusal('只能连接自己的账号');
    const secure = request.protocol === 'https';
    // The page's own host and security carry over: a page loaded by https gets only the wss
    // address, any other only the ws one.
    const address = `${secure ? 'wss' : 'ws'}://${request.host}${SOCKET_PATH}`;
    return secure ? { ws_addr: '', wss_addr: address } : { ws_addr: address, wss_addr: '' };
  });

  /** The profile. Opened from a group it brings the code for a friend request, if that group allows them. */
  api.get<WithUID>('/users/:uid', async ({ uid, params, query }) => {
    const view = personView(service, uid, params.uid);
    if (!view) throw new Refusal('用户不存在');
    const groupNo = new Fields(query).text('group_no', '');
    // Both must be members, or naming any group would be enough to get a code.
    const together = store.member(groupNo, uid) && store.member(groupNo, params.uid);
    const stranger = params.uid !== uid && !view.follow;
    // Friends and the person themselves need no code. For strangers a shared group comes next and
    // decides alone; written messages count only without one.
    if (!stranger) return { ...view, vercode: '' };
    if (together) return { ...view, vercode: groupVercode(store, params.uid, groupNo) };
    // Whoever has written with them knows them, as after an ended friendship.
    const haveWritten = store.lastSeq(channelKey(uid, params.uid, ChannelTypePerson)) > 0;
    // Looks at the relation from the other side: what matters is whether the person shown has
    // blocked the one who asks.
    const mayAsk = haveWritten && !store.relation(params.uid, uid)?.black;
    return { ...view, vercode: mayAsk ? store.users.get(params.uid)!.vercode : '' };
  });

  api.put<WithUID>('/users/:uid/setting', async ({ uid, params, body }) => {
    const channel = chatOf(store, uid, params.uid, ChannelTypePerson);
    store.changeSide(uid, channel, sideFields(new Fields<Requests['users/:uid/setting']>(body)));
    // Sent to nobody else, as these settings belong to one side of the chat.
    events.command({ uids: [uid] }, { channel, cmd: 'channelUpdate' });
    return {};
  });

  /** The service's own short id of a device, which the connection names in its messages. */
  api.get<{ Params: { id: string } }>('/user/devices/:id', async ({ uid, params }) => ({
    id: createHash('sha256').update(`${uid} ${params.id}`).digest('hex').slice(0, 16),
  }));

  api.get('/user/reddot/friendApply', async ({ uid }) => ({
    count: [...store.appliesFor(uid)].filter(({ unread }) => unread).length,
  }));

  api.delete('/user/reddot/friendApply', async ({ uid }) => {
    for (const { from, to, unread } of store.appliesFor(uid)) {
      // Records are kept under the receiver first, then the sender. Those already read are passed
      // over, which saves a write.
      if (unread) store.applies.patch(`${to}|${from}`, { unread: 0 });
    }
    return {};
  });
};
