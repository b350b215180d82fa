/*
 * Gives a channel's settings a row that, when clicked, sends a window event with the channel's
 * number, which the guide of that group answers by opening at its first step.
 */
import { ListItemButton } from '../../../base/Components/List/ListItemButton';
import { HALL_GUIDE_OPEN_EVENT } from '../../../base/Hall/HallEvents';
import type { RouteContext } from '../../../base/Service/Route';
import type { ChannelSettingRouteData } from '../../../base/Service/RouteData';

/** Shows the guide again, to whoever wants it. */
export function GuideRow({ context }: { context: RouteContext }) {
  const { channelID: groupNo } = context.routeData<ChannelSettingRouteData>().channel;
  const open = () => {
    // Without cancelable, the guide's preventDefault would leave no mark on the event.
    const asked = { detail: { groupNo }, cancelable: true };
    if (groupNo) window.dispatchEvent(new CustomEvent(HALL_GUIDE_OPEN_EVENT, asked));
  };
  return <ListItemButton title="操作引导" onClick={open} />;
}
