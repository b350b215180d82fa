/*
 * Changes a group on behalf of those who run it: name, notice and picture, who leads it, who is
 * barred, and its end. A route for one group first asks for the right, with groupOf for members,
 * managedGroup for owner and managers, or ownedGroup for the owner alone. Then it writes to the
 * store, and only after that are the pages told. Where several people are named, membersWho checks
 * them all before the first write; only lifting a ban passes over unknown names instead.
 */
import { GroupRole, SubscriberStatus } from '../../../src/base/Service/Const.ts';
import type { Requests } from '../../../src/im/requests.ts';
import { ChannelTypeGroup } from '../../../src/im/wire.ts';
import { announce, membersChanged, tellRemoved } from '../../im/groups.ts';
import { changedMessage, newOwnerMessage } from '../../im/systemMessages.ts';
import { groupKey } from '../../store/channels.ts';
import { leave } from '../../store/membership.ts';
import type { Group, Member } from '../../store/records.ts';
import { groupOf, managedGroup } from '../access.ts';
import { Fields, texts } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { receivePicture } from '../uploads.ts';
import { groupView } from '../views.ts';

type WithNo = { Params: { no: string } };

const DAY_MS = 86_400_000;
/** As many characters as the pages take. */
const LONGEST_NAME = 20;
const LONGEST_NOTICE = 400;

/** What owner and managers do with a group, and what its members have of it. */
export const groupManagement: Routes = (api, service) => {
  const { store, events, files, clock } = service;

  // Stricter than managedGroup: managers are refused here as well.
  function ownedGroup(uid: string, groupNo: string): { group: Group; me: Member } {
    const found = groupOf(store, uid, groupNo);
    if (found.me.role !== GroupRole.owner) throw new Refusal('只有群主可以操作');
    return found;
  }

  /** The records of the named people, all of whom must be members that pass the check. */
  function membersWho(groupNo: string, uids: string[], check: (member: Member) => boolean): Member[] {
    // The whole list is gone through before a caller writes anything. One wrong name, such as
    // somebody who has just left, refuses the request and changes nobody.
    return uids.map((uid) => {
      const member = store.member(groupNo, uid);
      if (!member || !check(member)) throw new Refusal('成员信息已变化，请刷新后重试');
      return member;
    });
  }

  api.put<WithNo>('/groups/:no', async ({ uid, params, body }) => {
    managedGroup(store, uid, params.no);
    const fields = new Fields<Requests['groups/:no']>(body);
    // One request changes one field: if both are sent, the name wins and the notice is ignored,
    // and without a name it is taken for a notice.
    const field = fields.has('name') ? 'name' : 'notice';
    const value =
      field === 'name'
        ? fields.name(field, LONGEST_NAME)
        : fields.text(field, undefined, LONGEST_NOTICE).trim();
    // A notice of nothing but blanks has been trimmed to an empty one by now.
    if (!value) throw new Refusal(field === 'name' ? '群名称不能为空' : '群公告不能为空');
    if (field === 'name') store.groups.patch(params.no, { name: value });
    else store.groups.patch(params.no, { notice: value, notice_editor: uid, notice_at: clock.seconds() });
    const param = { channel_id: params.no, channel_type: ChannelTypeGroup };
    events.command(
      { group: params.no },
      { channel: groupKey(params.no), from: uid, cmd: 'channelUpdate', param },
    );
    announce(service, params.no, changedMessage(store, uid, field, value));
    return {};
  });

  api.post<WithNo>('/groups/:no/avatar', async (request) => {
    const { no } = request.params;
    // Asked before the upload, so that the right is settled before any picture is taken in, and
    // the old file's name is read before the patch replaces it.
    const before = managedGroup(store, request.uid, no).group.avatar;
    const avatar = await receivePicture(request, files);
    store.groups.patch(no, { avatar });
    // Removed only once the group points to the new picture, so that it never names a file that is
    // gone. Pictures under "seed/" belong to the service and may serve several groups, so they
    // stay.
    if (before && !before.startsWith('seed/')) await files.remove(before);
    events.command(
      { group: no },
      { channel: groupKey(no), cmd: 'groupAvatarUpdate', param: { group_no: no } },
    );
    return {};
  });

  api.get<WithNo>('/groups/:no/qrcode', async ({ uid, params }) => {
    groupOf(store, uid, params.no);
    const until = new Date(clock.now() + 7 * DAY_MS);
    // The day as people in Shanghai have it: an end at 17:00 UTC falls on the next day there, at
    // 01:00. The code itself carries the exact moment in UTC.
    const expire = until.toLocaleDateString('zh-CN', {
      timeZone: 'Asia/Shanghai',
      month: 'long',
      day: 'numeric',
    });
    const query = new URLSearchParams({ group_no: params.no, until: until.toISOString() });
    return { qrcode: `corvale://group?${query}`, expire };
  });

  api.post<{ Params: { no: string; uid: string } }>('/groups/:no/transfer/:uid', async ({ uid, params }) => {
    const { no, uid: heir } = params;
    ownedGroup(uid, no);
    if (heir === uid || !store.isMember(no, heir)) throw new Refusal('请选择一位群成员');
    // The former owner becomes an ordinary member, not a manager. Nothing is awaited between the
    // two changes, so no other request meets the group without an owner.
    store.changeMember(no, uid, { role: GroupRole.normal });
    store.changeMember(no, heir, { role: GroupRole.owner });
    announce(service, no, newOwnerMessage(store, heir));
    membersChanged(service, no);
    return {};
  });

  // Makes both handlers, one that appoints managers and one that turns them back into ordinary
  // members. Inside the check, `role` is the one a member has now and hides the outer `role`,
  // which is the one to be given.
  const setManagers =
    (role: GroupRole) => async (request: { uid: string; params: { no: string }; body: unknown }) => {
      const { uid, params, body } = request;
      ownedGroup(uid, params.no);
      // The body is the bare list of uids. The owner can't be among them, since a new role would
      // leave the group without an owner, and neither can anybody who is barred.
      const members = membersWho(
        params.no,
        texts(body),
        ({ status, role }) => status === SubscriberStatus.normal && role !== GroupRole.owner,
      );
      for (const member of members) store.changeMember(params.no, member.uid, { role });
      membersChanged(service, params.no);
      return {};
    };
  api.post<WithNo>('/groups/:no/managers', setManagers(GroupRole.manager));
  api.delete<WithNo>('/groups/:no/managers', setManagers(GroupRole.normal));

  api.post<WithNo>('/groups/:no/blacklist/add', async ({ uid, params, body }) => {
    managedGroup(store, uid, params.no);
    const named = new Fields<Requests['groups/:no/blacklist']>(body).texts('uids');
    // Passes only those whose role is 0 or unset, so anybody with another role must lose it before
    // they can be barred.
    const members = membersWho(params.no, named, (member) => !member.role);
    // The record stays and only its status changes, which is what lets the ban be lifted later.
    for (const member of members)
      store.changeMember(params.no, member.uid, { status: SubscriberStatus.blacklist });
    membersChanged(service, params.no);
    const uids = members.map((member) => member.uid);
    tellRemoved(service, params.no, uids);
    return {};
  });

  api.post<WithNo>('/groups/:no/blacklist/remove', async ({ uid, params, body }) => {
    managedGroup(store, uid, params.no);
    for (const member of new Fields<Requests['groups/:no/blacklist']>(body).texts('uids')) {
      // Somebody without a record is skipped, so that a list partly out of date still frees the
      // others.
      if (store.member(params.no, member))
        store.changeMember(params.no, member, { status: SubscriberStatus.normal });
    }
    membersChanged(service, params.no);
    return {};
  });

  api.delete<WithNo>('/groups/:no/disband', async ({ uid, params }) => {
    const { no } = params;
    ownedGroup(uid, no);
    // Collected first, since the loop below takes these people out of the group and the command at
    // the end must still reach them.
    const uids = [...store.membersOf(no)].map((member) => member.uid);
    // Whatever has an `ending` gets its turn while the group and its members are still in place.
    for (const family of service.families) family.ending?.(service, no);
    store.groups.patch(no, { gone: 1 });
    for (const member of uids) leave(store, no, member);
    // To read what is still to be paid there: see `allowedScopes`.
    store.changeMember(no, uid, { role: GroupRole.owner });
    membersChanged(service, no);
    const param = { disbanded: 1 };
    // Addressed to the people themselves and not to the group, as they have left it by now.
    events.command({ uids }, { channel: groupKey(no), from: uid, cmd: 'conversationDeleted', param });
    return {};
  });

  /** The groups that the user keeps among the contacts. */
  api.get('/group/my', async ({ uid, query }) =>
    [...store.groupsOf(uid)]
      .filter((no) => store.side(uid, groupKey(no)).save && store.isMember(no, uid))
      .slice(0, new Fields(query).int('limit', 100))
      .map((no) => groupView(service, uid, store.groups.get(no)!)),
  );
};
