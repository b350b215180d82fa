/*
 * Lets a signed-in person change their own picture, or their name or sex, and gives out the text
 * that others scan. Both kinds of change draw on one count per person, are stored on the user and
 * are then announced to the acquaintances by a command.
 */
import type { Requests } from '../../../src/im/requests.ts';
import { ChannelTypePerson } from '../../../src/im/wire.ts';
import { memberRecordsChanged } from '../../im/groups.ts';
import { acquaintances } from '../../store/relations.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { Tries } from '../Tries.ts';
import { receivePicture } from '../uploads.ts';

/** Of one person in a minute: the pages of everybody who knows them ask for each. */
export const MOST_CHANGES = 20;

/** What people change about themselves. Everybody who sees them somewhere hears of it. */
export const profile: Routes = (api, service) => {
  const { store, events, files } = service;
  const changes = new Tries(service.clock, MOST_CHANGES, 60_000);
  api.post<{ Params: { uid: string } }>('/users/:uid/avatar', async (request) => {
    const { uid } = request;
    if (request.params.uid !== uid) throw new Refusal('只能修改自己的头像');
    changes.count(uid);
    // The old picture is looked up only after this wait. Of two uploads at once, the later to
    // finish thus finds the one that the earlier stored, and removes it.
    const avatar = await receivePicture(request, files);
    const before = store.users.get(uid)!.avatar;
    store.users.patch(uid, { avatar });
    // The user already points to the new picture here, so the record doesn't name a file that is
    // gone. Pictures under seed/ stay.
    if (before && !before.startsWith('seed/')) await files.remove(before);
    events.command(
      { uids: acquaintances(store, uid) },
      { from: uid, cmd: 'userAvatarUpdate', param: { uid } },
    );
    return {};
  });

  api.put('/user/current', async ({ uid, body }) => {
    changes.count(uid);
    const fields = new Fields<Requests['user/current']>(body);
    // One request changes one thing: with a name in the body, a sex sent along is ignored.
    if (fields.has('name')) {
      const name = fields.name('name');
      if (!name || name.length > 40) throw new Refusal('名字应为 1 到 40 个字');
      store.users.patch(uid, { name });
      // Members' records carry the name.
      for (const group_no of store.groupsOf(uid)) {
        // The patch is empty because the name was stored on the user above, not in the member's
        // own fields.
        store.changeMember(group_no, uid, {});
        memberRecordsChanged(service, group_no);
      }
    } else {
      store.users.patch(uid, { sex: fields.flag('sex') });
    }
    const param = { channel_id: uid, channel_type: ChannelTypePerson };
    events.command({ uids: acquaintances(store, uid) }, { from: uid, cmd: 'channelUpdate', param });
    return {};
  });

  /** What others scan to ask this user for friendship. */
  api.get('/user/qrcode', async ({ uid }) => {
    const { vercode } = store.users.get(uid)!;
    return { data: `corvale://user?${new URLSearchParams({ uid, vercode })}` };
  });
};
