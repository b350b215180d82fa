import { contentText } from '../../../base/Utils/jsonValues';
import type { Version } from '../records/common';
import type { HallQueueRuleGroup } from '../records/settings';
import { compareHallVersions } from '../versions';

/**
 * What a write would meet in the newest version: nothing that its author doesn't know, what he wants already, or what
 * somebody else has put there since he looked.
 */
export type Standing = 'free' | 'done' | 'conflict';

/** A type of the section that lists it. */
export interface SettingsItem {
  type_id: string;
  version: Version;
}

const KEPT_VERSIONS = 50;
const ruleGroups: HallQueueRuleGroup[] = ['publish_insert', 'repair_queue', 'other'];

/** The last versions of one part of the settings, and what own writes have put into it. */
export class KnownVersions<Part extends { version: Version }> {
  private readonly parts = new Map<Version, Part>();
  private ownWrites: { version: Version; changes: object }[] = [];

  note(part: Part): void {
    this.parts.set(part.version, part);
    const [oldest] = this.parts.keys();
    if (this.parts.size > KEPT_VERSIONS) this.parts.delete(oldest!);
  }

  noteOwn(version: Version, changes: object): void {
    this.ownWrites = [...this.ownWrites, { version, changes }].slice(-KEPT_VERSIONS);
  }

  at(version: Version): Part | undefined {
    return this.parts.get(version);
  }

  /** `seen` is the version that the author of `changes` had before him. */
  standingOf(changes: object, seen: Version, now: Part): Standing {
    const wanted = fieldsOf(changes);
    const held = fieldsOf(now);
    const others = [...wanted].filter(([field, value]) => held.get(field) !== value);
    if (!others.length) return 'done';
    const before = this.at(seen);
    const shown = before && fieldsOf(before);
    const own = this.ownWrites
      .filter(({ version }) => compareHallVersions(version, seen) > 0)
      .map((write) => fieldsOf(write.changes));
    const isKnown = ([field]: [string, unknown]) =>
      (shown && shown.get(field) === held.get(field)) ||
      own.some((fields) => fields.has(field) && fields.get(field) === held.get(field));
    return others.every(isKnown) ? 'free' : 'conflict';
  }
}

/** An item that has the same fields and wasn't there before: a write that had no answer has made it. */
export function madeSince<One extends SettingsItem>(
  fields: object,
  before: SettingsItem[],
  now: One[],
): One | undefined {
  return now.find(
    (item) => !before.some(({ type_id }) => type_id === item.type_id) && hasFields(item, fields),
  );
}

export function hasFields(item: object, fields: object): boolean {
  const held = fieldsOf(item);
  return [...fieldsOf(fields)].every(([field, value]) => held.get(field) === value);
}

/** Every field that a write can name by itself, as text. Those of the lineup stand in groups. */
function fieldsOf(part: object): Map<string, string | undefined> {
  return new Map(
    Object.entries(part).flatMap(([name, value]) =>
      (ruleGroups as string[]).includes(name)
        ? Object.entries(value).map(([field, inner]) => [`${name}.${field}`, contentText(inner)] as const)
        : [[name, contentText(value)] as const],
    ),
  );
}
