import type { ReactNode } from 'react';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { type RouteContext, RouteContextConfig } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { ZRApp } from '../../Service/ZRApp';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { Icon, type IconName } from '../Look/Icon';
import { memberGrid } from './memberGrid';
import { groupNameOf } from './memberNames';
import { SubscriberList } from './SubscriberList';
import { showMember } from './showMember';
import '../List/smallTable.css';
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
  const { members, showAdd, showRemove, hasMore } = memberGrid(context.routeData<ChannelSettingRouteData>());
  const withCaptions = appearance === 'hall';
  const showAll = () => {
    const list = renderMemberList ? renderMemberList(channel) : <SubscriberList channel={channel} />;
    context.push(list, new RouteContextConfig({ title: '成员列表' }));
  };
  return (
    <>
      <div className="zr-smalltable">
        {members.map((member) => (
          <button
            key={member.uid}
            type="button"
            className="zr-smalltable-cell"
            title={groupNameOf(member)}
            onClick={() => showMember(channel, member)}
          >
            <ZRAvatar channel={new Channel(member.uid, ChannelTypePerson)} />
            <span className="zr-smalltable-name">{groupNameOf(member)}</span>
          </button>
        ))}
        {showAdd && ZRApp.endpoints.organizationalTool(channel, face('userplus', '邀请', withCaptions))}
        {showRemove && (
          <button type="button" onClick={onRemove}>
            {face('userminus', '移除', withCaptions)}
          </button>
        )}
      </div>
      {hasMore && (
        <button type="button" className="zr-subscribers-more" onClick={showAll}>
          查看更多群成员
          <Icon name="right" size={14} />
        </button>
      )}
    </>
  );
}

function face(icon: IconName, label: string, withCaption: boolean): ReactNode {
  return (
    <span className="zr-smalltable-cell" title={label}>
      <span className="zr-smalltable-add" role="img" aria-label={withCaption ? undefined : label}>
        <Icon name={icon} size={20} />
      </span>
      {withCaption && <span className="zr-smalltable-name">{label}</span>}
    </span>
  );
}
