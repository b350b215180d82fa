/*
 * Draws the hall's version of the member section in the channel settings: a header with the head
 * count that opens the full list, then the rows of the usual section with a hall appearance. Both
 * the header and the rows get the same renderMemberList, so they lead to the same list page.
 */
import { Icon } from '../../../base/Components/Look/Icon';
import { type RouteContext, RouteContextConfig } from '../../../base/Service/Route';
import type { ChannelSettingRouteData } from '../../../base/Service/RouteData';
import type { Section } from '../../../base/Service/Section';
import type { Channel } from '../../../im/Channel';
import { HallMemberListPage } from './HallMemberListPage';
import './hallMemberCard.css';

interface HallMemberCardProps {
  context: RouteContext;
  /** The usual section of members, which this one takes in. */
  section: Section;
}

const renderMemberList = (channel: Channel) => <HallMemberListPage channel={channel} />;

export function HallMemberCard({ context, section }: HallMemberCardProps) {
  const { channel, channelInfo, subscribers } = context.routeData<ChannelSettingRouteData>();
  // Kept as unknown because the number comes from loosely typed channel data and is checked before
  // use.
  const told: unknown = channelInfo?.orgData.member_count;
  // The test is on the type, so a reported 0 is shown as 0. The subscribers at hand are counted
  // when no number was reported, and without them the count is 0.
  const count = typeof told === 'number' ? told : (subscribers?.length ?? 0);
  return (
    <div className="zr-section-free zr-hall-members">
      <header>
        <h3>群成员</h3>
        <button
          type="button"
          onClick={() =>
            context.push(renderMemberList(channel), new RouteContextConfig({ title: '成员列表' }))
          }
        >
          {count}人
          <Icon name="right" size={14} />
        </button>
      </header>
      {section.rows?.map(({ cell: Cell, properties }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows keep their places
        <Cell key={index} {...properties} appearance="hall" renderMemberList={renderMemberList} />
      ))}
    </div>
  );
}
