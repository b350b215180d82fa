import { groupNameOf } from '../base/Components/ChannelSetting/memberNames';
import { IndexTableItem } from '../base/Components/IndexTable/itemIndex';
import { GroupRole, SubscriberStatus } from '../base/Service/Const';
import type { ChannelSettingRouteData } from '../base/Service/RouteData';
import type { Subscriber } from '../im/Channel';

type Members = Pick<ChannelSettingRouteData, 'subscribers' | 'subscriberAll'>;

const isManager = ({ role }: Subscriber) => role === GroupRole.owner || role === GroupRole.manager;

/** The owner and the managers. */
export function managersOf({ subscribers }: Members): Subscriber[] {
  return subscribers.filter(isManager);
}

/** Who can be made a manager or put on the blacklist. */
export function ordinaryMembersOf({ subscribers }: Members): Subscriber[] {
  return subscribers.filter((member) => !isManager(member));
}

export function blacklistedOf({ subscriberAll = [] }: Members): Subscriber[] {
  return subscriberAll.filter(({ status }) => status === SubscriberStatus.blacklist);
}

/** Who can take the group over: anybody but the user and accounts of the service. */
export function heirsOf({ subscribers }: Members, others: string[]): Subscriber[] {
  return subscribers.filter(({ uid }) => !others.includes(uid));
}

export function toItem(member: Subscriber): IndexTableItem {
  return new IndexTableItem(member.uid, groupNameOf(member), member.avatar);
}
