/*
 * Draws a guild's name behind an icon that `status` chooses, and puts the status into the class
 * name as well, so that styles can follow it.
 */
import { Icon } from '../../../base/Components/Look/Icon';
import './hallGuildIdentityBadge.css';

export interface HallGuildIdentityBadgeProps {
  name: string;
  status: 'certified' | 'uncertified';
  className?: string;
  title?: string;
}

/** A guild's name, with whether it is what it says. */
export function HallGuildIdentityBadge({ name, status, className = '', title }: HallGuildIdentityBadgeProps) {
  return (
    <span className={`zr-hall-guild-badge is-${status} ${className}`} title={title}>
      <Icon name={status === 'certified' ? 'verified-solid' : 'unverified'} size={14} />
      <span>{name}</span>
    </span>
  );
}
