import { GroupRole } from '../../base/Service/Const';
import { ZRApp } from '../../base/Service/ZRApp';
import { Channel } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';
import { answeredInTime } from './answeredInTime';

export interface HallGroupMember {
  uid: string;
  /** As the hall calls them: records, lineup and data centre use the same. */
  name: string;
  /** As they call themselves. */
  ownName: string;
  avatar: string;
  role: GroupRole;
}

const PAGE_SIZE = 100;
const MOST_PAGES = 100;

/** All members of a group, for those who choose among them. */
export async function loadHallGroupMembers(groupNo: string): Promise<HallGroupMember[]> {
  const channel = new Channel(groupNo, ChannelTypeGroup);
  const members = new Map<string, HallGroupMember>();
  for (let page = 1; page <= MOST_PAGES; page += 1) {
    const asked = ZRApp.dataSource.channelDataSource.subscribers(channel, { page, limit: PAGE_SIZE });
    const found = await answeredInTime(asked);
    const known = members.size;
    for (const { uid, name, remark, avatar, role } of found) {
      members.set(uid, {
        uid,
        name: remark || name || uid,
        ownName: name,
        avatar: avatar || '',
        role: typeof role === 'number' ? role : GroupRole.normal,
      });
    }
    // A service that gives the same page again would never come to an end.
    if (found.length < PAGE_SIZE || members.size === known) break;
  }
  return [...members.values()];
}
