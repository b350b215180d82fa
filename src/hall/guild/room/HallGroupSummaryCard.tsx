/*
 * Shows a group's name, platform, room type and guild as one button that opens the editing page.
 * The profile starts from what is cached, is then loaded afresh, and follows changes told through
 * the subscription or by the opened page. Loads and told changes share one counter, so an answer
 * that has been overtaken is dropped.
 */
import { useEffect, useState } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { Icon } from '../../../base/Components/Look/Icon';
import { type RouteContext, RouteContextConfig } from '../../../base/Service/Route';
import type { ChannelSettingRouteData } from '../../../base/Service/RouteData';
import type { RoomProfile } from '../../core/records/guild';
import { loadHallRoomProfile, peekHallRoomProfile, subscribeHallRoomProfile } from '../../core/roomProfiles';
import { HallGuildIdentityBadge } from '../../core/views/HallGuildIdentityBadge';
import { RoomProfilePage } from './RoomProfilePage';
import { RoomTypeBadge } from './RoomTypeBadge';
import './hallGroupSummaryCard.css';

/** How a group presents itself, at a glance, and the way to change it. */
export function HallGroupSummaryCard({ context }: { context: RouteContext }) {
  const { channel, channelInfo } = context.routeData<ChannelSettingRouteData>();
  const groupNo = channel.channelID;
  const [known, setProfile] = useState(() => peekHallRoomProfile(groupNo));
  // State outlives a change of group, so the former group's profile may still be in it; it is
  // ignored until one for this group arrives.
  const profile = known?.group_no === groupNo ? known : undefined;

  useEffect(() => {
    // The number of the newest load or change. If a load starts as turn 1 and a change then raises
    // this to 2, the answer to turn 1 no longer matches and can't overwrite the newer profile.
    let latest = 0;
    const load = () => {
      latest += 1;
      const turn = latest;
      loadHallRoomProfile(groupNo).then(
        (found) => {
          if (turn === latest) setProfile(found);
        },
        // What is known stays.
        () => {},
      );
    };
    const stop = subscribeHallRoomProfile((changed, told) => {
      // A change without a group number concerns all groups; one for another group is passed over.
      if (changed !== undefined && changed !== groupNo) return;
      latest += 1;
      // A told profile is taken if it belongs to this group, otherwise the cached one. When there
      // is neither, the card is cleared and a new load begins.
      const next: RoomProfile | undefined = told?.group_no === groupNo ? told : peekHallRoomProfile(groupNo);
      setProfile(next);
      if (!next) load();
    });
    // Comes after the subscription, so a change told while the load runs is heard.
    load();
    return () => {
      // Outdates a load still under way, so that it can't set state for a group that was left or a
      // card that is gone.
      latest += 1;
      stop();
    };
  }, [groupNo]);

  const bound = profile?.guild.bound === true;
  // A bound guild whose name is missing or blank still reads as bound, under a general label.
  const guild = bound ? profile.guild.guild_name?.trim() || '已绑定公会' : '未绑定公会';
  // setProfile goes along as onChange, so what is edited on the page appears here without another
  // load.
  const open = () =>
    context.push(
      <RoomProfilePage context={context} initialProfile={profile} onChange={setProfile} />,
      new RouteContextConfig({ title: '厅信息' }),
    );
  return (
    <button type="button" className="zr-section-free zr-hall-summary" aria-label="编辑厅信息" onClick={open}>
      <ZRAvatar channel={channel} className="zr-hall-summary-avatar" />
      <span className="zr-hall-summary-facts">
        <strong>{profile?.group_name || channelInfo?.title || '群聊'}</strong>
        {(profile?.platform || profile?.room_type || profile?.platform_room_id) && (
          <span className="zr-hall-summary-line">
            {profile.platform?.display_name}
            {profile.room_type && <RoomTypeBadge roomType={profile.room_type} />}
            {profile.platform_room_id && <small>ID {profile.platform_room_id}</small>}
          </span>
        )}
        <HallGuildIdentityBadge
          name={guild}
          status={bound ? 'certified' : 'uncertified'}
          title={`${guild}（${bound ? '已认证' : '未认证'}）`}
        />
      </span>
      <Icon name="right" size={16} />
    </button>
  );
}
