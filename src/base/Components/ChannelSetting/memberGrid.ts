import type { Subscriber } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import type { ChannelSettingRouteData } from '../../Service/RouteData';

/** Cells of the grid, those that add and remove members included. */
const CELLS = 20;

export interface MemberGrid {
  /** The members that get a cell. */
  members: Subscriber[];
  showAdd: boolean;
  showRemove: boolean;
  hasMore: boolean;
}

export function memberGrid(
  page: Pick<ChannelSettingRouteData, 'channel' | 'subscribers' | 'isManagerOrCreatorOfMe'>,
): MemberGrid {
  const showAdd = page.channel.channelType !== ChannelTypePerson;
  const showRemove = page.isManagerOrCreatorOfMe;
  const room = CELLS - Number(showAdd) - Number(showRemove);
  return {
    members: page.subscribers.slice(0, room),
    showAdd,
    showRemove,
    hasMore: page.subscribers.length > room,
  };
}
