/*
 * Turns a hall event among the chat's messages into a thanks line, a card, a gear line or a plain
 * title, tried in that order. Cards redraw every minute so that their time stays right. Thanks are
 * shown in their own words only once the sender matches the known thanks account, and the line
 * redraws when that account becomes known.
 */
import { useSyncExternalStore } from 'react';
import { MessageCell } from '../../../base/Messages/MessageCell';
import { NoticeClass } from '../../../base/Messages/styleNames';
import { everyMinute } from '../../../base/Utils/everyMinute';
import { useRedraw } from '../../../base/Utils/useRedraw';
import {
  hallEventText,
  hallEventTitle,
  hallGearLabel,
  isHallGearEvent,
  parseAwayEvent,
  parseReportSubmissionEvent,
} from '../../core/events/eventTexts';
import type { HallEventMessageContent } from '../../core/events/HallEventMessageContent';
import { toldByMessage } from '../../core/records/events';
import { getHallThanksIdentity, HALL_THANKS_IDENTITY_EVENT } from '../../core/thanksIdentity';
import { parseThanksSentEvent } from '../../lineup/rules/thanks';
import { HallEventCard, type HallEventCardProps } from './HallEventCard';
import './hallEvents.css';

/** Something that happened in the hall, among the messages of its chat. */
export class HallEventMessageCell extends MessageCell {
  override render() {
    const { message } = this.props;
    const event = message.content as HallEventMessageContent;
    if (toldByMessage(event, 'hall.thanks.sent')) {
      // A payload that can't be parsed still gets a general sentence. Either text appears only if
      // the sender is believed.
      const text = parseThanksSentEvent(event) ? hallEventText(event) : '有成员发出了感谢';
      return <HallThanksEventLine text={text} fromUID={message.fromUID} eventID={event.eventID} />;
    }
    // Called here only to choose the branch; `EventCard` parses the event again at each of its
    // redraws.
    if (cardOf(event)) return <EventCard event={event} />;
    if (isHallGearEvent(event)) return <div className={NoticeClass.line}>{hallEventText(event)}</div>;
    const label = hallGearLabel(event);
    return (
      <div className={`${NoticeClass.line} zr-hall-business-event`}>
        <strong>{hallEventTitle(event)}</strong>
        {label && ` ${label}`}
      </div>
    );
  }
}

/**
 * An away event is tried before a report; null means that the event has no card and falls through
 * to the lines.
 */
function cardOf(event: HallEventMessageContent): HallEventCardProps | null {
  const away = parseAwayEvent(event);
  if (away) return { data: away, variant: 'away' };
  const report = parseReportSubmissionEvent(event);
  return report && { data: report };
}

/** Its time says "today" only as long as that is true. */
function EventCard({ event }: { event: HallEventMessageContent }) {
  useRedraw(everyMinute);
  const card = cardOf(event);
  return card && <HallEventCard {...card} />;
}

/**
 * Stands outside the component to stay the same function: `useSyncExternalStore` subscribes anew
 * whenever it is given another.
 */
function onIdentity(changed: () => void): () => void {
  window.addEventListener(HALL_THANKS_IDENTITY_EVENT, changed);
  return () => window.removeEventListener(HALL_THANKS_IDENTITY_EVENT, changed);
}

export interface HallThanksEventLineProps {
  text: string;
  fromUID: string;
  eventID: string;
}

/** Only the account that sends thanks is believed; who that is may become known later than the message. */
export function HallThanksEventLine({ text, fromUID, eventID }: HallThanksEventLineProps) {
  const identity = useSyncExternalStore(onIdentity, getHallThanksIdentity);
  // An empty identity matches nobody. Without the first check, a message with an empty `fromUID`
  // would be believed as long as the account is unknown.
  const isTrusted = identity !== '' && identity === fromUID;
  return (
    <div
      className={isTrusted ? NoticeClass.line : `${NoticeClass.line} zr-hall-business-event`}
      data-event={eventID}
    >
      {isTrusted ? text : '感谢消息'}
    </div>
  );
}
