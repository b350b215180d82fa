import {
  type JSONRecord,
  listOf,
  numberOf,
  numberOrNone,
  onlyText,
  recordsOf,
} from '../../base/Utils/jsonValues';

export const USER_LABEL_NAME_MAX_LENGTH = 20;

/** A named set of people and groups, as far as the service's record can be read. */
export interface UserLabel {
  id: number;
  name: string;
  members: { uid: string; name: string }[];
  groups: { group_no: string; group_name: string }[];
  groupIDs: string[];
  /** May be above the number of ids: some replies only count the groups. */
  groupCount: number;
  version?: number;
}

export function normalizeUserLabelName(text: string): string {
  const name = text.trim().replace(/\s+/g, ' ');
  return Array.from(name).slice(0, USER_LABEL_NAME_MAX_LENGTH).join('');
}

/** Entries without an id or a name are left out. */
export function normalizeUserLabels(reply: unknown): UserLabel[] {
  return recordsOf(reply)
    .map(toUserLabel)
    .filter(({ id, name }) => id > 0 && name);
}

function toUserLabel(entry: JSONRecord): UserLabel {
  const members = recordsOf(entry.members)
    .map((member) => ({ uid: onlyText(member.uid), name: onlyText(member.name) }))
    .filter(({ uid }) => uid);
  const groups = recordsOf(entry.groups)
    .map((group) => ({ group_no: onlyText(group.group_no), group_name: onlyText(group.group_name) }))
    .filter(({ group_no }) => group_no);
  const listed = listOf(entry.group_ids).map(onlyText).filter(Boolean);
  const groupIDs = listed.length ? listed : groups.map(({ group_no }) => group_no);
  const version = numberOrNone(entry.version);
  return {
    id: numberOf(entry.id),
    name: onlyText(entry.name),
    members,
    groups,
    groupIDs,
    groupCount: Math.max(numberOf(entry.group_count), groupIDs.length),
    version: version !== undefined && version >= 0 ? version : undefined,
  };
}

export function labelsOfUser(labels: UserLabel[], uid: string): UserLabel[] {
  const wanted = uid.trim();
  return wanted ? labels.filter(({ members }) => members.some((member) => member.uid === wanted)) : [];
}

export function labelHasGroups({ groupIDs, groupCount }: UserLabel): boolean {
  return groupIDs.length > 0 || groupCount > 0;
}

export interface UserLabelChange {
  label: UserLabel;
  /** Who is in it from now on. Without them the label goes: nobody and no group would be left. */
  uids?: string[];
}

/**
 * What has to change so that exactly the wanted labels hold the user. `before` are those that the user's choice
 * started from: a label that was not ticked or unticked stays as another device may have left it.
 */
export function planUserLabels(
  labels: UserLabel[],
  uid: string,
  wanted: number[],
  before?: number[],
): UserLabelChange[] {
  return labels.flatMap((label): UserLabelChange[] => {
    const { id, members } = label;
    const isWanted = wanted.includes(id);
    const others = members.map((member) => member.uid).filter((member) => member !== uid);
    const isMember = others.length < members.length;
    if (isMember === isWanted || before?.includes(id) === isWanted) return [];
    if (isWanted) return [{ label, uids: [...others, uid] }];
    return others.length || labelHasGroups(label) ? [{ label, uids: others }] : [{ label }];
  });
}
