import { toldByMessage } from '../../core/records/events';

/** What a card of thanks says. */
export interface HallThanksFields {
  title: string;
  today_waves: string;
  week_waves: string;
  remarks: string;
}

export interface HallThanksRequest extends HallThanksFields {
  target_uids: string[];
}

const WAVES = /^(0|[1-9]\d{0,7})(\.\d{1,2})?$/;

/** Why the card can't be sent; "" when it can. Lengths count letters, an emoji being one. */
export function validateHallThanksFields(fields: HallThanksFields): string {
  const { title, today_waves, week_waves, remarks } = fields;
  const length = [...title.trim()].length;
  if (!length || length > 30) return '请填写名称，最多30字';
  if (!WAVES.test(today_waves) || !WAVES.test(week_waves)) {
    return '波数须为非负数字，最多8位整数和2位小数';
  }
  return remarks.split('\n').length > 15 || [...remarks].length > 2000 ? '备注最多15行、2000字' : '';
}

/** One card, for one member. */
export interface HallThanksRecord extends HallThanksFields {
  id: string;
  group_no: string;
  target_uid: string;
  target_name: string;
  created_at: string;
  /** Until then a pending one can be sent. */
  expires_at: string;
  /** Until then its effect may play. */
  play_until: string;
  /** "pending" until its receiver has sent it to the chat, then "activated". */
  status: string;
}

const LONGEST_EFFECT_MS = 10_000;

/** The card that a message of the service speaks of; nothing when any part of it is out of order. */
export function parseThanksSentEvent(event: {
  eventType: string;
  payload?: Record<string, unknown>;
}): HallThanksRecord | undefined {
  const told = toldByMessage(event, 'hall.thanks.sent');
  if (told?.schema_version !== 1) return undefined;
  const text = (field: keyof typeof told) => (typeof told[field] === 'string' ? told[field] : '');
  const record: HallThanksRecord = {
    id: text('thanks_id'),
    group_no: text('group_no'),
    target_uid: text('target_uid'),
    target_name: text('target_name'),
    title: text('title'),
    today_waves: text('today_waves'),
    week_waves: text('week_waves'),
    remarks: text('remarks'),
    created_at: text('occurred_at'),
    expires_at: text('expires_at'),
    play_until: text('play_until'),
    status: 'activated',
  };
  const plays = Date.parse(record.play_until) - Date.parse(record.created_at);
  const isWhole = /^[\w-]{1,100}$/.test(record.id) && !!record.target_uid;
  const isTimely = plays > 0 && plays <= LONGEST_EFFECT_MS;
  return isWhole && isTimely && !validateHallThanksFields(record) ? record : undefined;
}
