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

type Reply = Record<string, unknown>;

export function normalizeUserLabelName(text: string): string {
  const name = text.trim().replace(/\s+/g, ' ');
  return Array.from(name).slice(0, USER_LABEL_NAME_MAX_LENGTH).join('');
}

/** Entries without an id or a name are left out. */
export function normalizeUserLabels(reply: unknown): UserLabel[] {
  return records(reply)
    .map(toUserLabel)
    .filter(({ id, name }) => Number.isFinite(id) && id > 0 && name);
}

function toUserLabel(entry: Reply): UserLabel {
  const members = records(entry.members)
    .map((member) => ({ uid: text(member.uid), name: text(member.name) }))
    .filter(({ uid }) => uid);
  const groups = records(entry.groups)
    .map((group) => ({ group_no: text(group.group_no), group_name: text(group.group_name) }))
    .filter(({ group_no }) => group_no);
  const listed = list(entry.group_ids).map(text).filter(Boolean);
  const groupIDs = listed.length ? listed : groups.map(({ group_no }) => group_no);
  const count = Number(entry.group_count);
  return {
    id: Number(entry.id),
    name: text(entry.name),
    members,
    groups,
    groupIDs,
    groupCount: Math.max(Number.isFinite(count) ? count : 0, groupIDs.length),
    version: versionOf(entry.version),
  };
}

function versionOf(value: unknown): number | undefined {
  if (value === undefined || value === null || value === '') return undefined;
  const version = Number(value);
  return Number.isFinite(version) && version >= 0 ? version : undefined;
}

const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const records = (value: unknown): Reply[] =>
  list(value).filter((entry): entry is Reply => typeof entry === 'object' && entry !== null);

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
