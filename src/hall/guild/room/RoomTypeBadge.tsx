/*
 * Shows a hall's room type as a badge, with an icon and a class of its own for the codes it knows
 * and the bare name for others.
 */
import { Icon, type IconName } from '../../../base/Components/Look/Icon';
import type { HallRoomType } from '../../core/records/guild';
import './roomTypeBadge.css';

const known = ['entertainment', 'female', 'male', 'order', 'social', 'song'];

export function RoomTypeBadge({ roomType: { code, display_name } }: { roomType: HallRoomType }) {
  // ' Song ' counts as song.
  const type = code.trim().toLowerCase();
  const isKnown = known.includes(type);
  return (
    <span
      className={`zr-room-type${isKnown ? ` is-${type}` : ''}`}
      role="img"
      aria-label={`房间类型：${display_name}`}
    >
      {isKnown && <Icon name={`room-${type}` as IconName} size={12} />}
      {display_name}
    </span>
  );
}
