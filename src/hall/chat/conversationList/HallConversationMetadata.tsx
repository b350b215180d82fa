/*
 * Draws a group's platform, guild badge and room ID as tags in its row of the conversation list.
 * The facts come from `useHallMetadata`, which finds the row through the hidden marker and loads
 * again when the guild or room signals report a change. With none of the three to show, only the
 * marker is left.
 */
import { useCallback, useRef } from 'react';
import { subscribeHallRoomProfile } from '../../core/roomProfiles';
import { subscribeHallGuildSummary } from '../../core/signals';
import { HallGuildIdentityBadge } from '../../core/views/HallGuildIdentityBadge';
import { useHallMetadata } from './useHallMetadata';
import './conversationMetadata.css';

const unverified = ['PENDING', 'REJECTED', 'UNVERIFIED'];

/** Where a hall is to be found, and whose it is, under its name in the list. */
export function HallConversationMetadata({ groupNo }: { groupNo: string }) {
  const marker = useRef<HTMLSpanElement>(null);
  // The hook's effect depends on this function. A new one at each render would subscribe and load
  // anew each time.
  const follow = useCallback(
    (reload: () => void) => {
      const heard = (changed?: string) => {
        // A signal that names no group concerns every row.
        if (changed === undefined || changed === groupNo) reload();
      };
      const stops = [subscribeHallGuildSummary(heard), subscribeHallRoomProfile(heard)];
      return () => {
        for (const stop of stops) stop();
      };
    },
    [groupNo],
  );
  const item = useHallMetadata(groupNo, marker, follow);

  const platform = item?.platform_name?.trim() ?? '';
  const room = item?.platform_room_id?.trim() ?? '';
  const guild = item?.guild_name?.trim() ?? '';
  const isVerified = item?.guild_verified === true;
  // A guild name alone is not enough: "PENDING" gives the uncertified badge, while a missing or
  // unlisted state gives none unless `guild_verified` is true.
  const hasBadge = guild !== '' && (isVerified || unverified.includes(item?.verification_state ?? ''));
  const status = isVerified ? '已认证' : '未认证';
  const kind = isVerified ? 'certified' : 'uncertified';
  return (
    <>
      <span ref={marker} hidden />
      {(platform || room || hasBadge) && (
        <section
          className={`zr-hall-tags${hasBadge ? ` is-${kind}` : ''}`}
          aria-label={hasBadge ? `公会信息（${status}）` : '群聊厅资料'}
        >
          {platform && <span title={`平台：${platform}`}>{platform}</span>}
          {hasBadge && <HallGuildIdentityBadge name={guild} status={kind} title={`${guild}（${status}）`} />}
          {room && <span title={`房间ID：${room}`}>ID {room}</span>}
        </section>
      )}
    </>
  );
}
