import type { DecorationAppearanceRef, HallEffectCategory } from '../../../cydecoration/api/records';
import type { DecimalText, Instant } from './common';

/** What all members see for a moment, drawn with what its owner wears. */
export interface HallAppearanceEvent {
  event_id: string;
  event_type: HallEffectCategory;
  occurred_at: Instant;
  play_until: Instant;
  actor_uid: string;
  subject_uid: string;
  appearance_owner_uid: string;
  display_name: string;
  appearance: DecorationAppearanceRef | null;
}

/** Any of the events may show one. */
export interface WithAppearance {
  public_appearance_event?: HallAppearanceEvent;
}

/** A place was taken; "joined" when nobody had to go for it. */
interface TakenPlace {
  outcome?: 'replaced' | 'joined';
}

/** What the command `hallRuntimeChanged` tells of, and what each event carries. */
export interface HallRuntimeEvents {
  'hall.away.changed': object;
  'hall.away.membership_replaced': object;
  'hall.queue.changed': TakenPlace;
  'hall.queue.reminder.requested': {
    group_no: string;
    reminder_text: string;
    targets: { uid: string }[];
    /** Where older services name the event. */
    event_id?: string;
  };
  'hall.queue-cycle.membership.bought-slot': TakenPlace;
  'hall.queue-cycle.membership.fought': TakenPlace;
  'hall.queue-cycle.membership.serving': object;
  'hall.top-card.used': {
    top_card_type: string;
    card: { card_id: string; status: string; used_at: Instant };
    effect_skin_id: string;
    effect_skin_release_version?: string;
  };
}

interface GearEvent {
  planned_start_at: Instant;
  planned_end_at: Instant;
  gear_label?: string;
  gear_no?: string;
  guild_name?: string;
}

/** What a hall writes into the chat of its group. */
export interface HallChatEvents {
  'hall.away.changed': {
    message_schema_version: 1;
    status: 'active';
    member_uid: string;
    /** Where older services name the member. */
    uid?: string;
    member_display_name: string;
    started_at: Instant;
  };
  'hall.gear.opened': GearEvent;
  'hall.gear.closed': GearEvent;
  'hall.report-submission.changed': {
    message_schema_version: 1;
    action: 'created';
    creator_uid: string;
    creator_name: string;
    statistic_name: string;
    display_value: string;
    slot_start_at: Instant;
    slot_end_at: Instant;
    created_at: Instant;
  };
  'hall.thanks.sent': {
    schema_version: 1;
    thanks_id: string;
    group_no: string;
    target_uid: string;
    target_name: string;
    title: string;
    today_waves: DecimalText;
    week_waves: DecimalText;
    remarks: string;
    occurred_at: Instant;
    expires_at: Instant;
    play_until: Instant;
  };
}

/** One event of a table, as the service puts it together. */
export type EventOf<Events, More = object> = {
  [Name in keyof Events]: { event_type: Name; payload: Events[Name] & More };
}[keyof Events];

/** The fields that are known, with whatever came in them. */
export type Told<Payload> = { [Field in keyof Payload]?: unknown };

type Received = Record<string, unknown>;

/** What a command tells, if it is of this event. */
export function toldByCommand<Name extends keyof HallRuntimeEvents>(
  { event_type, payload }: { event_type?: unknown; payload?: unknown },
  name: Name,
): Told<HallRuntimeEvents[Name]> | undefined {
  const isWhole = typeof payload === 'object' && payload !== null && !Array.isArray(payload);
  return event_type === name && isWhole ? payload : undefined;
}

/** What a message tells, if it is of this event. */
export function toldByMessage<Name extends keyof HallChatEvents>(
  { eventType, payload = {} }: { eventType: string; payload?: Received },
  name: Name,
): Told<HallChatEvents[Name]> | undefined {
  return eventType === name ? payload : undefined;
}
