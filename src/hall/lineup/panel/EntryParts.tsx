/*
 * Gives the class list, the person and the value text for one queue membership, so that views
 * listing memberships can draw them alike. The class and the value both look the card up through
 * hallTopCardType, so an entry marked as a top card also shows that card's label.
 */
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import type { HallQueueMembership } from '../../core/records/runtime';
import { formatTaskValueText } from '../../core/runtime/lineup';
import { hallTopCardType } from '../../core/runtime/topCards';

// What the places of a round and those who stand by show alike.

export function entryClass({ state, top_card_type }: HallQueueMembership, marks: (string | false)[]): string {
  const card = hallTopCardType(top_card_type);
  const cardClass = card && `is-top-card is-top-card-${card.type}`;
  // filter(Boolean) drops a missing card class and the marks given as false: state "a" without a
  // card and marks [false, "b"] give "zr-hall-lineup-entry state-a b".
  return ['zr-hall-lineup-entry', `state-${state}`, cardClass, ...marks].filter(Boolean).join(' ');
}

export function EntryPerson({ membership }: { membership: HallQueueMembership }) {
  const name = membership.display_name || membership.uid;
  return (
    <>
      <ZRAvatar channel={new Channel(membership.uid, ChannelTypePerson)} />
      <span className="zr-hall-lineup-name" title={name}>
        {name}
      </span>
    </>
  );
}

/** The card that brought somebody in, else what their task is worth. */
export function EntryValue({ membership }: { membership: HallQueueMembership }) {
  const card = hallTopCardType(membership.top_card_type);
  const { task_value } = membership;
  const text = card ? `（${card.label}）` : task_value && formatTaskValueText(task_value);
  return <span className="zr-hall-lineup-value">{text}</span>;
}
