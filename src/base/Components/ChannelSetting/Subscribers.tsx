/*
 * Draws the top of a chat's member list as a small grid, with cells for inviting and removing
 * where the page data allows them. How many members fit, and which extra cells appear, is worked
 * out by memberGrid from the route data. A press on a member opens their card, and the button
 * below the grid, present only when some members didn't fit, pushes the full list onto the route.
 */
import type { ReactNode } from 'react';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { type RouteContext, RouteContextConfig } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { ZRApp } from '../../Service/ZRApp';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { SmallTable, SmallTableCell, SmallTableIcon } from '../List/SmallTable';
import { Icon, type IconName } from '../Look/Icon';
import { memberGrid } from './memberGrid';
import { groupNameOf } from './memberNames';
import { SubscriberList } from './SubscriberList';
import { showMember } from './showMember';
import './subscribers.css';

export interface SubscribersProps {
  context: RouteContext;
  channel: Channel;
  /** Opens the page on which members are taken out. */
  onRemove: () => void;
  /** "hall" writes captions under the cells that add and remove. */
  appearance?: string;
  /** In place of the usual page behind "查看更多群成员". */
  renderMemberList?: (channel: Channel) => React.ReactElement;
}

/** The first members of a chat, and the ways to add and remove some. */
export function Subscribers(props: SubscribersProps) {
  const { context, channel, onRemove, appearance, renderMemberList } = props;
  // Members share the grid with the two extra cells: of 20, a group's manager sees 18 members and
  // an ordinary member 19.
  const { members, showAdd, showRemove, hasMore } = memberGrid(context.routeData<ChannelSettingRouteData>());
  const withCaptions = appearance === 'hall';
  const showAll = () => {
    // The list element is made on the press, so a caller's renderMemberList runs only when the
    // page is opened.
    const list = renderMemberList ? renderMemberList(channel) : <SubscriberList channel={channel} />;
    context.push(list, new RouteContextConfig({ title: '成员列表' }));
  };
  return (
    <>
      <SmallTable>
        {members.map((member) => (
          <SmallTableCell
            key={member.uid}
            title={groupNameOf(member)}
            face={<ZRAvatar channel={new Channel(member.uid, ChannelTypePerson)} />}
            name={groupNameOf(member)}
            onClick={() => showMember(channel, member)}
          />
        ))}
        {showAdd && ZRApp.endpoints.organizationalTool(channel, face('userplus', '邀请', withCaptions))}
        {showRemove && (
          <button type="button" onClick={onRemove}>
            {face('userminus', '移除', withCaptions)}
          </button>
        )}
      </SmallTable>
      {hasMore && (
        <button type="button" className="zr-subscribers-more" onClick={showAll}>
          查看更多群成员
          <Icon name="right" size={14} />
        </button>
      )}
    </>
  );
}

/**
 * The label goes either under the cell or to the icon, not both; the title has it in each case.
 */
function face(icon: IconName, label: string, withCaption: boolean): ReactNode {
  return (
    <SmallTableCell
      title={label}
      face={<SmallTableIcon icon={icon} label={withCaption ? undefined : label} />}
      name={withCaption ? label : undefined}
    />
  );
}
