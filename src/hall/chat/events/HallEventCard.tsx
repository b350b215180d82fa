/*
 * Draws one event as a card: a ribbon with its kind, the creator's picture, the name with an
 * optional slot, what was reported, and when. The data comes ready from the caller; the only state
 * kept here is which picture failed to load.
 */
import { useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { type HallEventCardData, hallEventTimeLabel } from '../../core/events/eventTexts';
import { hallAvatarUrl, hallMemberInitial } from '../../core/runtime/members';
import './hallEvents.css';

export interface HallEventCardProps {
  data: HallEventCardData;
  variant?: 'report' | 'away';
}

/** Somebody has reported something, or gone away for a while. */
export function HallEventCard({ data, variant = 'report' }: HallEventCardProps) {
  const { creatorUID, statisticName, value, slotLabel, submittedAt, referenceAt } = data;
  // Holds the UID and not just a flag, so a card that is given another creator tries that one's
  // picture, while the failed one keeps its initial.
  const [failedUID, setFailedUID] = useState('');
  // A name of blanks only gives way to the UID, so the heading and the initial have something to
  // work with.
  const name = data.creatorName.trim() || creatorUID;
  // Used twice, on the ribbon and as the card's label. For a report the ribbon is hidden from
  // screen readers, which already get the label.
  const title = variant === 'away' ? '离场提醒' : '报备成功';
  return (
    <article className={`zr-hall-event-card is-${variant}`} aria-label={title}>
      <span className="zr-hall-event-ribbon" aria-hidden={variant === 'report'}>
        <Icon name={variant === 'away' ? 'leave' : 'report'} size={14} />
        {title}
      </span>
      {creatorUID && failedUID !== creatorUID ? (
        <img
          src={hallAvatarUrl(creatorUID)}
          alt=""
          width={42}
          height={42}
          onError={() => setFailedUID(creatorUID)}
        />
      ) : (
        <span className="zr-hall-event-initial">{hallMemberInitial({ name, uid: creatorUID })}</span>
      )}
      <div className="zr-hall-event-text">
        <h4 title={name}>
          <span>{name}</span>
          {slotLabel && <small>{slotLabel}</small>}
        </h4>
        <p title={[statisticName, value].filter(Boolean).join(' ')}>
          <strong>{statisticName}</strong>
          {value && <span>{value}</span>}
        </p>
        <time dateTime={submittedAt}>{hallEventTimeLabel(submittedAt, referenceAt)}</time>
      </div>
    </article>
  );
}
