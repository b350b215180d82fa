/*
 * Turns the parameters of a hall command into an effect that can be shown, or into undefined. Both
 * parsers go through the same gate for command name, schema version and group, and then check the
 * identity, the kind and the times of what was told. Whether an event is still worth showing is
 * judged against the `now` that the caller passes in, so nothing here reads a clock or keeps
 * state. A result carries its own start and end in milliseconds.
 */
import { isRecord, type JSONRecord, recordOf } from '../../../base/Utils/jsonValues';
import type { DecorationAppearanceRef, HallEffectCategory } from '../../../cydecoration/api/records';
import { type NewcomerEffectID, resolveNewcomerEffectId } from '../../../cydecoration/playback/newcomer';
import {
  type HallAppearanceEvent,
  type HallRuntimeEvents,
  type Told,
  toldByCommand,
  type WithAppearance,
} from '../../core/records/events';
import type { HallEffect } from './EffectQueue';

type RuntimeEvent = keyof HallRuntimeEvents;

// What the commands of a hall tell of: read strictly, since anything odd is better not shown at all.

export interface HallPublicAppearanceEvent extends HallEffect {
  type: HallEffectCategory;
  subjectUID: string;
  actorUID: string;
  displayName?: string;
  appearance?: DecorationAppearanceRef;
}

export interface HallTopCardUse extends HallEffect {
  effectID: NewcomerEffectID;
}

const serving: RuntimeEvent[] = ['hall.queue-cycle.membership.serving'];
/**
 * The runtime events that may carry a category. A category that arrives under an event from
 * another row is refused, so a new command has to be entered here before its effect can show.
 */
const commandsOf: Record<HallEffectCategory, RuntimeEvent[]> = {
  away_report: ['hall.away.changed'],
  return_reminder: ['hall.queue.reminder.requested'],
  replace_effect: [
    'hall.queue-cycle.membership.fought',
    'hall.queue-cycle.membership.bought-slot',
    'hall.away.membership_replaced',
    'hall.queue.changed',
  ],
  normal_queue: serving,
  task_queue: serving,
};

const LONGEST_APPEARANCE_MS = 3000;
const TOP_CARD_LIFE_MS = 12_000;
/** How far ahead of the service's clock an event may seem to lie. */
const AHEAD_MS = 1000;
const LONGEST_NAME = 200;

/**
 * Anything that isn't a string becomes NaN, and every comparison with NaN is false, so a missing
 * or unreadable time fails the timing test without a check of its own.
 */
const time = (value: unknown) => (typeof value === 'string' ? Date.parse(value) : Number.NaN);
const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** The parameters of a command about this group's running hall. */
function runtimeParam(cmd: string, param: unknown, groupNo: string): JSONRecord | undefined {
  if (cmd !== 'hallRuntimeChanged' || !isRecord(param) || param.schema_version !== 1) return undefined;
  // A command without a group number passes for whichever group asks; a different number is what
  // stops it.
  return !param.group_no || param.group_no === groupNo ? param : undefined;
}

export function parsePublicAppearance(
  cmd: string,
  given: unknown,
  groupNo: string,
  now: number,
): HallPublicAppearanceEvent | undefined {
  const param = runtimeParam(cmd, given, groupNo);
  const payload: Told<WithAppearance & HallRuntimeEvents['hall.queue.changed']> = recordOf(param?.payload);
  const event: Told<HallAppearanceEvent> = recordOf(payload.public_appearance_event);
  const { event_id, event_type, actor_uid, subject_uid, appearance_owner_uid, display_name } = event;
  // The id inside the event has to equal the id of the command around it.
  if (!param || !isText(event_id) || event_id !== param.event_id) return undefined;
  // With `in`, an inherited name such as toString would pass as a category; hasOwn makes the cast
  // below hold.
  if (!isText(event_type) || !Object.hasOwn(commandsOf, event_type)) return undefined;
  const type = event_type as HallEffectCategory;
  if (!commandsOf[type].some((name) => name === param.event_type)) return undefined;

  const [occurredAt, endsAt] = [time(event.occurred_at), time(event.play_until)];
  const lasts = endsAt - occurredAt;
  // An event that begins at now + 1000 and ends at now + 4000 just passes; one that lasts 3001 ms,
  // or ends exactly at now, doesn't.
  const isTimely =
    endsAt > now && occurredAt <= now + AHEAD_MS && lasts > 0 && lasts <= LONGEST_APPEARANCE_MS;
  if (!isTimely || !isText(actor_uid) || !isText(subject_uid)) return undefined;
  // In a reminder the appearance belongs to whoever reminds; in the other categories it belongs to
  // the subject.
  if (appearance_owner_uid !== (type === 'return_reminder' ? actor_uid : subject_uid)) return undefined;
  // A free place was taken: nobody had to go.
  if (type === 'replace_effect' && payload.outcome === 'joined') return undefined;
  // A long name is cut and an incomplete appearance is left out, but neither of them stops the
  // event itself.
  return {
    eventID: event_id,
    type,
    subjectUID: subject_uid,
    actorUID: actor_uid,
    displayName: typeof display_name === 'string' ? display_name.slice(0, LONGEST_NAME) : undefined,
    appearance: appearanceRef(event.appearance),
    occurredAt,
    endsAt,
  };
}

/** Nothing for what names no decoration in full. */
export function appearanceRef(value: unknown): DecorationAppearanceRef | undefined {
  if (!isRecord(value)) return undefined;
  const { renderer, item_id, release_id, appearance_version, release_version, manifest_hash } = value;
  const known = ['static_image', 'pag', 'sprite_animation'].includes(String(renderer));
  // Each of the five has to be a non-empty string, so a numeric version counts as missing. The
  // record is then handed back as it came, not copied.
  const whole = [item_id, release_id, appearance_version, release_version, manifest_hash].every(isText);
  return known && whole ? (value as unknown as DecorationAppearanceRef) : undefined;
}

/**
 * The zone is required because Date.parse reads a date and time without one as local time. Only
 * the shape is tested: month 13 fits, parses to NaN and fails the comparisons at the end.
 */
const INSTANT = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d+)?(Z|[+-]\d\d:\d\d)$/;

/** A newcomer's top card that has just been used. */
export function parseTopCardUse(
  cmd: string,
  given: unknown,
  groupNo: string,
  now: number,
): HallTopCardUse | undefined {
  const param = runtimeParam(cmd, given, groupNo);
  const event_id = param?.event_id;
  const told = param && toldByCommand(param, 'hall.top-card.used');
  const { status, used_at }: Told<HallRuntimeEvents['hall.top-card.used']['card']> = recordOf(told?.card);
  const isNamed = isText(event_id) && event_id.trim() !== '' && event_id.length <= 200;
  if (!told || !isNamed) return undefined;
  if (told.top_card_type !== 'newcomer' || status !== 'used') return undefined;
  const { effect_skin_id: skin, effect_skin_release_version: version } = told;
  // The skin and its release version are needed together to find an effect; if either is missing
  // or empty there is none.
  const effectID = isText(skin) && isText(version) ? resolveNewcomerEffectId(skin, version) : undefined;
  if (!effectID || !isText(used_at) || !INSTANT.test(used_at)) return undefined;
  const occurredAt = Date.parse(used_at);
  // Counted from the use, not from the arrival: a card used at 10:00:00 ends at 10:00:12, even if
  // its command is read at 10:00:05.
  const endsAt = occurredAt + TOP_CARD_LIFE_MS;
  return occurredAt <= now + AHEAD_MS && endsAt > now
    ? { eventID: event_id, effectID, occurredAt, endsAt }
    : undefined;
}
