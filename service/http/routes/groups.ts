import { SubscriberStatus } from '../../../src/base/Service/Const.ts';
import { formatBeijingSeconds } from '../../../src/base/Utils/beijingTime.ts';
import type { MemberRecord } from '../../../src/im/records.ts';
import type { Requests } from '../../../src/im/requests.ts';
import { memberRecordsChanged } from '../../im/groups.ts';
import { groupKey } from '../../store/channels.ts';
import type { Member } from '../../store/records.ts';
import { groupVercode } from '../../store/relations.ts';
import { groupOf, managedGroup } from '../access.ts';
import { Fields } from '../fields.ts';
import type { Routes } from '../server.ts';
import { groupFields, sideFields } from '../settings.ts';

type WithNo = { Params: { no: string } };

/** What a page reads of groups and their switches; joining, leaving and managing stand in a file of their own. */
export const groups: Routes = (api, service) => {
  const { store, events } = service;
  const memberView = (viewer: string, member: Member): MemberRecord => {
    const { group_no, uid, remark, role, status, is_deleted, version, created_at, invite_uid } = member;
    const stranger = uid !== viewer && !store.relation(viewer, uid)?.friend;
    return {
      group_no,
      uid,
      name: store.users.get(uid)?.name ?? '',
      remark,
      role,
      status,
      is_deleted,
      version,
      created_at: formatBeijingSeconds(created_at * 1000),
      invite_uid,
      vercode: stranger && !is_deleted ? groupVercode(store, uid, group_no) : '',
    };
  };

  api.get<WithNo>('/groups/:no/membersync', async ({ uid, params, query }) => {
    groupOf(store, uid, params.no);
    const fields = new Fields(query);
    const version = fields.int('version', 0);
    const changed = [...store.memberRecords(params.no)]
      .filter((member) => member.version > version && (version || !member.is_deleted))
      .sort((a, b) => a.version - b.version);
    return changed.slice(0, fields.int('limit', 10_000)).map((member) => memberView(uid, member));
  });

  api.get<WithNo>('/groups/:no/members', async ({ uid, params, query }) => {
    groupOf(store, uid, params.no);
    const fields = new Fields(query);
    const page = Math.max(1, fields.int('page', 1));
    const limit = Math.min(Math.max(1, fields.int('limit', 100)), 10_000);
    const keyword = fields.text('keyword', '').trim().toLowerCase();
    const rank = ({ role }: Member) => [2, 0, 1][role]!;
    return [...store.membersOf(params.no)]
      .filter(({ status }) => status === SubscriberStatus.normal)
      .sort((a, b) => rank(a) - rank(b))
      .map((member) => memberView(uid, member))
      .filter(({ uid: other, name, remark }) => {
        // Pages show members by one's own name for them.
        const names = [name, remark, store.relation(uid, other)?.remark ?? ''];
        return names.join('\n').toLowerCase().includes(keyword);
      })
      .slice((page - 1) * limit, page * limit);
  });

  /** A request names one switch: the user's own of this chat, or one that holds for everybody. */
  api.put<WithNo>('/groups/:no/setting', async ({ uid, params, body }) => {
    const fields = new Fields<Requests['groups/:no/setting']>(body);
    const channel = groupKey(params.no);
    const forAll = groupFields(fields);
    if (Object.keys(forAll).length) {
      managedGroup(store, uid, params.no);
      store.groups.patch(params.no, forAll);
      events.command({ group: params.no }, { channel, from: uid, cmd: 'channelUpdate' });
      // Codes for friend requests travel with the members and have just changed.
      if (forAll.forbidden_add_friend !== undefined) {
        for (const member of store.membersOf(params.no)) store.changeMember(params.no, member.uid, {});
        memberRecordsChanged(service, params.no);
      }
    } else {
      groupOf(store, uid, params.no);
      store.changeSide(uid, channel, sideFields(fields));
      events.command({ uids: [uid] }, { channel, cmd: 'channelUpdate' });
    }
    return {};
  });
};
