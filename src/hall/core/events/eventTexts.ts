/*
 * Words hall events for people: a title, the hours, one line for the chat, and the data for cards
 * about reports and absences. toldByMessage tells the kinds of event apart, and hallEventText
 * tries them in a fixed order, from thanks down to title and hours. A text that can't be made
 * comes out empty, and a card that lacks something it needs comes out as null, so callers must be
 * ready for both.
 */
import { formatBeijingSeconds, formatBeijingTime, type Instant } from '../../../base/Utils/beijingTime';
import { textOf } from '../../../base/Utils/jsonValues';
import { type HallChatEvents, type Told, toldByMessage } from '../records/events';
import type { HallEventMessageContent } from './HallEventMessageContent';

type HallEvent = Pick<HallEventMessageContent, 'eventType' | 'summary' | 'payload' | 'presentation'>;

/** A place in a hall opened or closed for the day. */
export function isHallGearEvent(event: HallEvent): boolean {
  return !!(toldByMessage(event, 'hall.gear.opened') || toldByMessage(event, 'hall.gear.closed'));
}

/** Texts and numbers of a payload; everything else is nothing. */
export function hallPayloadText(value: unknown): string {
  return textOf(value).trim();
}

export function hallEventTitle(event: HallEvent): string {
  if (toldByMessage(event, 'hall.gear.opened')) return '排档开始';
  return toldByMessage(event, 'hall.gear.closed') ? '排档结束' : event.summary;
}

/** The hours it is about, such as "20-22:30". */
export function hallGearLabel(event: HallEvent): string {
  // The payload is read as that of an opening whatever the event is, so each field may be missing
  // or of another kind.
  const told: Told<HallChatEvents['hall.gear.opened'] & { display_name: string }> = event.payload;
  const { gear_label, planned_start_at, planned_end_at, gear_no, display_name } = told;
  const label = hoursIn(gear_label);
  // The label from the service is used only when it has the expected shape. '8-10' lacks the
  // leading zero, so the planned times are tried next.
  if (label) return label;
  if (planned_start_at && planned_end_at) {
    const hours = [planned_start_at, planned_end_at].map((at) => formatBeijingTime(at as Instant));
    // '--:--' stands for a time that couldn't be read, and one such time rules out both. From
    // 12:00 and 14:30 UTC come 20:00 and 22:30 in Beijing, and dropping the full hour's zeros
    // gives "20-22:30".
    if (!hours.includes('--:--')) return hours.map((hour) => hour.replace(/:00$/, '')).join('-');
  }
  // A gear event without readable hours gets no label, while other events may show the display
  // name.
  return hoursIn(gear_no) || (isHallGearEvent(event) ? '' : hallPayloadText(display_name));
}

function hoursIn(value: unknown): string {
  const text = hallPayloadText(value);
  // Takes two-digit hours, with or without minutes, and either dash; '08–10' comes out with a
  // plain hyphen.
  return /^\d\d(:\d\d)?[-–]\d\d(:\d\d)?$/.test(text) ? text.replace('–', '-') : '';
}

/** The event in one line. */
export function hallEventText(event: HallEvent): string {
  // Thanks come before the presentation, so its fallback text can't replace their sentence.
  const thanks = toldByMessage(event, 'hall.thanks.sent');
  if (thanks) {
    const { target_name } = thanks;
    // Line breaks inside a name would break the single line: ' 知\n夏 ' becomes '知 夏'.
    const name = typeof target_name === 'string' ? target_name.trim().replace(/\s+/g, ' ') : '';
    return `${name || '有成员'}发出了感谢`;
  }
  const wished = event.presentation?.fallback_text.trim();
  if (wished) return wished;
  // No reference is passed, so "今天" is judged at the moment of the call, and the same event reads
  // with its date a day later.
  const away = parseAwayEvent(event);
  if (away) return `${away.creatorName} 于 ${hallEventTimeLabel(away.submittedAt, away.referenceAt)} 离场了`;
  return [hallEventTitle(event), hallGearLabel(event)].filter(Boolean).join(' ');
}

/** With "今天" when both instants are of one day in Beijing, else with the date. */
export function hallEventTimeLabel(value: string, reference: string): string {
  const [day = '', time] = formatBeijingSeconds(value).split(' ');
  // Without a second part the value wasn't a readable time, and it is shown as it came.
  if (!time) return value;
  const isToday = formatBeijingSeconds(reference).startsWith(day);
  // Cutting off the year and its hyphen leaves '10-17', shown as '10/17'.
  return isToday ? `今天 ${time}` : `${day.slice(5).replace('-', '/')} ${time}`;
}

/** What a card about a member says. */
export interface HallEventCardData {
  creatorUID: string;
  creatorName: string;
  statisticName: string;
  value: string;
  slotLabel: string;
  submittedAt: string;
  /** When it was read, by which "today" is told. */
  referenceAt: string;
}

export function parseReportSubmissionEvent(
  event: Pick<HallEvent, 'eventType' | 'payload'>,
  reference = new Date().toISOString(),
): HallEventCardData | null {
  const told = toldByMessage(event, 'hall.report-submission.changed');
  const text = (key: keyof NonNullable<typeof told>) => hallPayloadText(told?.[key]);
  // For another kind of event `told` is absent and its version becomes NaN, so this line refuses
  // that too. A version sent as the text '1' is accepted.
  if (Number(told?.message_schema_version) !== 1 || text('action') !== 'created') return null;
  const hours = [text('slot_start_at'), text('slot_end_at')].map(formatBeijingTime);
  const data = {
    creatorUID: text('creator_uid'),
    creatorName: text('creator_name'),
    statisticName: text('statistic_name'),
    slotLabel: hours.includes('--:--') ? '' : hours.join('-'),
    submittedAt: text('created_at'),
  };
  // One unreadable hour empties the slot label and thereby refuses the whole card. The value is
  // added only afterwards, because it may be empty.
  const isComplete = Object.values(data).every(Boolean) && !Number.isNaN(Date.parse(data.submittedAt));
  return isComplete ? { ...data, value: text('display_value'), referenceAt: reference } : null;
}

export function parseAwayEvent(
  event: Pick<HallEvent, 'eventType' | 'payload'>,
  reference = new Date().toISOString(),
): HallEventCardData | null {
  const told = toldByMessage(event, 'hall.away.changed');
  if (Number(told?.message_schema_version) !== 1 || told?.status !== 'active') return null;
  const creatorUID = hallPayloadText(told.member_uid) || hallPayloadText(told.uid);
  const creatorName = hallPayloadText(told.member_display_name);
  const submittedAt = hallPayloadText(told.started_at);
  // Date.parse gives NaN for an empty text, so a missing start is refused here as well.
  if (!creatorUID || !creatorName || Number.isNaN(Date.parse(submittedAt))) return null;
  return {
    creatorUID,
    creatorName,
    statisticName: '已离场',
    value: '',
    slotLabel: '',
    submittedAt,
    referenceAt: reference,
  };
}
