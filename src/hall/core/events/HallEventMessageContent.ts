/*
 * Turns the JSON of a hall event into fields and back, and gives the line that the list of
 * conversations shows for it. decodeJSON puts a default in place of what is missing or of the
 * wrong kind, so the wording in eventTexts can count on the types of the fields. encodeJSON writes
 * them under the names they were read from. The digest leaves the sentence to hallEventText and
 * chooses only what stands before it.
 */
import { isRecord, type JSONRecord, numberOrNone } from '../../../base/Utils/jsonValues';
import { MessageContent } from '../../../im/MessageContent';
import { ContentType } from '../../../im/wire';
import { toldByMessage } from '../records/events';
import { hallEventText, hallPayloadText, isHallGearEvent } from './eventTexts';

export const HALL_EVENT_CONTENT_TYPE = ContentType.hallEvent;

/** How the service wishes an event to look. */
export interface HallEventPresentation {
  schema_version: number;
  effect_key: string;
  skin_id?: string;
  release_version?: number;
  manifest_hash?: string;
  fallback_text: string;
}

/** Something that happened in a hall, told by the service in the chat of its group. */
export class HallEventMessageContent extends MessageContent {
  schemaVersion = 1;
  eventID = '';
  eventType = '';
  aggregateType = '';
  aggregateID = '';
  /**
   * Stays text, because a long version would lose digits as a number.
   */
  aggregateVersion = '0';
  summary = '公会信息已更新';
  payload: JSONRecord = {};
  presentation?: HallEventPresentation;

  override get contentType(): number {
    return HALL_EVENT_CONTENT_TYPE;
  }

  override get conversationDigest(): string {
    const text = hallEventText(this);
    if (toldByMessage(this, 'hall.thanks.sent')) return `[感谢] ${text}`;
    if (!isHallGearEvent(this)) return `[公会] ${text}`;
    // An opened or closed place is announced under the name of its guild, as in "[苍屿公会] 排档结束
    // 20-22:30"; without a name there are no brackets at all.
    const guild = hallPayloadText(this.payload.guild_name);
    return guild ? `[${guild}] ${text}` : text;
  }

  override get showSenderInConversationDigest(): boolean {
    return !isHallGearEvent(this);
  }

  override decodeJSON(json: JSONRecord): void {
    // `||` also turns a version of 0 into 1.
    this.schemaVersion = numberOrNone(json.schema_version) || 1;
    this.eventID = textOr(json.event_id, '');
    this.eventType = textOr(json.event_type, '');
    this.aggregateType = textOr(json.aggregate_type, '');
    this.aggregateID = textOr(json.aggregate_id, '');
    this.aggregateVersion = textOr(json.aggregate_version, '0');
    this.summary = textOr(json.summary, '公会信息已更新');
    this.payload = isRecord(json.payload) ? json.payload : {};
    // Set to undefined when absent, so that decoding into the same object again doesn't keep the
    // former look.
    this.presentation = isRecord(json.presentation) ? presentationOf(json.presentation) : undefined;
  }

  override encodeJSON(): JSONRecord {
    return {
      schema_version: this.schemaVersion,
      event_id: this.eventID,
      event_type: this.eventType,
      aggregate_type: this.aggregateType,
      aggregate_id: this.aggregateID,
      aggregate_version: this.aggregateVersion,
      summary: this.summary,
      payload: this.payload,
      ...(this.presentation && { presentation: this.presentation }),
    };
  }
}

/**
 * Optional fields that are empty, or a release that isn't above 0, are left out altogether, so
 * encoding doesn't send keys without a meaning.
 */
function presentationOf(json: JSONRecord): HallEventPresentation {
  const skin = textOr(json.skin_id, '');
  const release = numberOrNone(json.release_version) ?? 0;
  const hash = textOr(json.manifest_hash, '');
  return {
    schema_version: numberOrNone(json.schema_version) || 1,
    effect_key: textOr(json.effect_key, ''),
    ...(skin && { skin_id: skin }),
    ...(release > 0 && { release_version: release }),
    ...(hash && { manifest_hash: hash }),
    fallback_text: textOr(json.fallback_text, ''),
  };
}

/** Zero, false and empty count as absent, and what isn't plain isn't text. */
function textOr(value: unknown, fallback: string): string {
  // Numbers are accepted as text: an aggregate version of 3 becomes '3'.
  return value && typeof value !== 'object' ? String(value) : fallback;
}
