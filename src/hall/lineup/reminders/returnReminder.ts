import { listOf, onlyText, recordOf } from '../../../base/Utils/jsonValues';
import type { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { toldByCommand } from '../../core/records/events';

/** Somebody who runs a hall calls the user back to it. */
export interface HallReturnReminder {
  groupNo: string;
  /** May be "". */
  eventID: string;
  /** May be "". */
  reminderText: string;
}

const LONGEST_TEXT = 60;

/** One line, cut where it would grow too long for a notice. */
export function clipReminderText(value: unknown): string {
  const text = onlyText(value).replace(/\s+/g, ' ');
  return text.length > LONGEST_TEXT ? `${text.slice(0, LONGEST_TEXT - 1)}…` : text;
}

/** Nothing for commands that are no reminder, or one for others. */
export function parseReturnReminder(
  { channel, content }: { channel: Channel; content: unknown },
  myUid: string,
): HallReturnReminder | undefined {
  const uid = myUid.trim();
  const groupNo = channel.channelID.trim();
  const { cmd, param } = recordOf(content);
  if (!uid || !groupNo || channel.channelType !== ChannelTypeGroup || cmd !== 'hallRuntimeChanged') return;
  const news = recordOf(param);
  const told = toldByCommand(news, 'hall.queue.reminder.requested');
  if (news.schema_version !== 1 || !told) return;
  const named = onlyText(told.group_no);
  if (named && named !== groupNo) return;
  if (!listOf(told.targets).some((target) => onlyText(recordOf(target).uid) === uid)) return;
  return {
    groupNo,
    eventID: onlyText(news.event_id) || onlyText(told.event_id),
    reminderText: clipReminderText(told.reminder_text),
  };
}
