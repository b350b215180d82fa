import { GroupRole, SubscriberStatus } from '../../../src/base/Service/Const.ts';
import type { Requests } from '../../../src/im/requests.ts';
import { ReminderType } from '../../../src/im/wire.ts';
import { SYSTEM_UID } from '../../im/Events.ts';
import { addMembers, announce, memberRecordsChanged, membersChanged, tellRemoved } from '../../im/groups.ts';
import { approvalMessage, newOwnerMessage, removedMessage } from '../../im/systemMessages.ts';
import { groupKey } from '../../store/channels.ts';
import { blankGroup, join, leave, managersOf, nextOwner } from '../../store/membership.ts';
import type { Member } from '../../store/records.ts';
import { groupOf, managedGroup, refuseStrangers } from '../access.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { DAY_MS, Tries } from '../Tries.ts';
import { MOST_CHANGES } from './profile.ts';

type WithNo = { Params: { no: string } };

/** Names of a new group are made of its first people. */
const NAMED = 3;
/** Of one person in a day: each stands in the chat lists of all its members. */
const MOST_GROUPS = 50;
/** Of one person in a day: each is a message and a reminder for all managers. */
const MOST_QUESTIONS = 100;

/** How people come into groups and leave them. */
export const groupMembers: Routes = (api, service) => {
  const { store, chat, clock, events, answers } = service;
  const renamings = new Tries(clock, MOST_CHANGES, 60_000);
  const created = new Tries(clock, MOST_GROUPS, DAY_MS);
  const questions = new Tries(clock, MOST_QUESTIONS, DAY_MS);

  const known = (uids: string[]) => {
    if (uids.some((uid) => !store.users.get(uid))) throw new Refusal('用户不存在');
    return uids;
  };

  /** Whoever never heard that the group exists asks again under the same id. Older pages send none. */
  api.post('/group/create', async (request) => {
    const fields = new Fields<Requests['group/create']>(request.body);
    const create = () => createGroup(request.uid, fields.texts('members'));
    return fields.has('request_id') ? answers.once(request, create) : create();
  });

  function createGroup(uid: string, members: string[]): { group_no: string } {
    const others = known(members).filter((other) => other !== uid);
    if (!others.length) throw new Refusal('请选择联系人');
    refuseStrangers(store, uid, others);
    if (!created.allows(uid)) throw new Refusal('今天创建的群聊过多，请明天再试');
    const group_no = `g_${1_000_000 + store.next()}`;
    const names = [uid, ...others].slice(0, NAMED).map((one) => store.users.get(one)!.name);
    store.groups.put(group_no, {
      ...blankGroup,
      group_no,
      name: names.join('、'),
    });
    join(store, group_no, uid, { role: GroupRole.owner, at: clock.seconds() });
    addMembers(service, group_no, uid, others);
    return { group_no };
  }

  api.post<WithNo>('/groups/:no/members', async ({ uid, params, body }) => {
    const { group, me } = groupOf(store, uid, params.no);
    const others = known(new Fields<Requests['groups/:no/members']>(body).texts('members')).filter(
      (other) => !store.member(params.no, other),
    );
    refuseStrangers(store, uid, others);
    if (group.invite && !me.role) {
      askManagers(params.no, uid, others);
      return {};
    }
    const barred = others.find(
      (other) => store.memberRecord(params.no, other)?.status === SubscriberStatus.blacklist,
    );
    if (barred && !me.role) {
      const { name } = store.users.get(barred)!;
      throw new Refusal(`“${name}”在群黑名单中，只有群主和管理员可以邀请`);
    }
    addMembers(service, params.no, uid, others);
    return {};
  });

  function askManagers(groupNo: string, by: string, uids: string[]): void {
    if (!uids.length) return;
    if (!questions.allows(by)) throw new Refusal('今天发送的入群申请过多，请明天再试');
    const no = `i_${store.next()}`;
    const channel = groupKey(groupNo);
    const payload = approvalMessage(store, by, uids, no);
    const asked = chat.post({ channel, from: SYSTEM_UID, payload, red_dot: 0, for_managers: 1 });
    store.invitations.put(no, { no, group_no: groupNo, by, uids, message_id: asked.id, state: 'open' });
    chat.addReminders(managersOf(store, groupNo), {
      channel,
      message_id: asked.id,
      message_seq: asked.seq,
      reminder_type: ReminderType.joinGroupApply,
      text: '[进群申请]',
    });
  }

  api.delete<WithNo>('/groups/:no/members', async ({ uid, params, body }) => {
    const { me } = managedGroup(store, uid, params.no);
    const members = new Fields<Requests['groups/:no/members']>(body)
      .texts('members')
      .map((other) => store.member(params.no, other))
      .filter((member) => member !== undefined);
    for (const member of members) refuseRemoval(me, member);
    if (!members.length) return {};
    const uids = members.map((member) => member.uid);
    for (const other of uids) leave(store, params.no, other);
    announce(service, params.no, removedMessage(store, uid, uids), uids);
    membersChanged(service, params.no);
    tellRemoved(service, params.no, uids);
    return {};
  });

  function refuseRemoval(me: Member, { uid, role }: Member): void {
    if (uid === me.uid) throw new Refusal('不能移除自己，请使用“删除并退出”');
    if (role === GroupRole.owner) throw new Refusal('不能移除群主');
    if (role && me.role !== GroupRole.owner) throw new Refusal('只有群主可以移除管理员');
  }

  /** What somebody is called in the group, which is their own choice. */
  api.put<{ Params: { no: string; uid: string } }>(
    '/groups/:no/members/:uid',
    async ({ uid, params, body }) => {
      groupOf(store, uid, params.no);
      if (params.uid !== uid) throw new Refusal('只能修改自己的群昵称');
      renamings.count(uid);
      store.changeMember(params.no, uid, {
        remark: new Fields<Requests['groups/:no/members/:uid']>(body).name('remark', 100),
      });
      memberRecordsChanged(service, params.no);
      return {};
    },
  );

  /** Nobody is told, but a group never stays without an owner. */
  api.post<WithNo>('/groups/:no/exit', async ({ uid, params }) => {
    const { no } = params;
    const member = store.member(no, uid);
    if (!member) return {};
    leave(store, no, uid);
    for (const family of service.families) family.left?.(service, no, uid);
    // A message may have brought the chat back to the leaver's pages since they gave it up.
    events.command({ uids: [uid] }, { channel: groupKey(no), from: uid, cmd: 'conversationDeleted' });
    if (member.role === GroupRole.owner) {
      const heir = nextOwner(store, no);
      if (!heir) {
        store.groups.patch(no, { gone: 1 });
        // To read what is still to be paid there: see `allowedScopes`.
        store.changeMember(no, uid, { role: GroupRole.owner });
        return {};
      }
      store.changeMember(no, heir.uid, { role: GroupRole.owner });
      announce(service, no, newOwnerMessage(store, heir.uid));
    }
    membersChanged(service, no);
    return {};
  });
};
