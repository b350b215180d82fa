/*
 * Names, ranks, finds and groups the people of a hall. The rank is derived from the role label, so
 * both follow one precedence, and the initial is taken from the name that falls back on the uid.
 * Grouping turns each name into a key by its pinyin, then orders the groups by key and the members
 * by name.
 */
import { GroupRole } from '../../../base/Service/Const';
import { ZRApp } from '../../../base/Service/ZRApp';
import { compareZhText } from '../../../base/Utils/compareZhText';
import { getPinyin } from '../../../base/Utils/pinyin';

interface Named {
  name: string;
  uid: string;
}

interface Searched extends Named {
  /** People are known by this one, too. */
  ownName?: string;
}

interface Ranked {
  role: GroupRole;
  isHost?: boolean;
}

/**
 * The position is the rank, and the texts must equal those that hallRoleLabel returns.
 */
const ranks = ['厅主', '管理', '主持'];

/** Empty for ordinary members. */
export function hallRoleLabel({ role, isHost }: Ranked): string {
  if (role === GroupRole.owner) return '厅主';
  if (role === GroupRole.manager) return '管理';
  return isHost ? '主持' : '';
}

/**
 * Lower ranks come first: 0 for the owner, 1 for a manager, 2 for a host and 3 for everybody else.
 */
export function hallRoleRank(member: Ranked): number {
  const rank = ranks.indexOf(hallRoleLabel(member));
  return rank < 0 ? ranks.length : rank;
}

export function hallMemberName({ name, uid }: Named): string {
  return name || uid;
}

/** `wanted`: in small letters. */
export function isMemberFound({ uid, name, ownName = '' }: Searched, wanted: string): boolean {
  // Only the texts are lower-cased here, so capitals in the wanted text would find nobody. An
  // empty one finds everybody.
  return [uid, name, ownName].some((text) => text.toLowerCase().includes(wanted));
}

export function hallMemberInitial(member: Named): string {
  return hallMemberName(member).trim().charAt(0).toUpperCase() || '?';
}

export function hallAvatarUrl(uid: string): string {
  return ZRApp.shared.avatarUser(uid);
}

/** Names that don't begin with a letter when read aloud. */
export const OTHER_INITIAL_KEY = '#';

export function compareInitialKeys(a: string, b: string): number {
  if (a === b) return 0;
  // Puts the group of other names behind all letters, whatever the text comparison would make of
  // its key.
  if (a === OTHER_INITIAL_KEY) return 1;
  return b === OTHER_INITIAL_KEY ? -1 : compareZhText(a, b);
}

export function initialGroupLabel(key: string, count: number): string {
  return `${key === OTHER_INITIAL_KEY ? '其他' : key}（${count}人）`;
}

export interface MemberGroup<Item> {
  key: string;
  label: string;
  items: Item[];
}

/** By the letter that a name begins with when read aloud, sorted by name within each. */
export function groupMembersByInitial<Item>(
  items: Item[],
  nameOf: (item: Item) => string,
): MemberGroup<Item>[] {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const key = initialKeyOf(nameOf(item));
    // Builds a new array each time, so the sort in place further down never reorders the caller's
    // items.
    groups.set(key, [...(groups.get(key) ?? []), item]);
  }
  return [...groups]
    .sort(([a], [b]) => compareInitialKeys(a, b))
    .map(([key, members]) => ({
      key,
      label: initialGroupLabel(key, members.length),
      items: members.sort((a, b) => compareZhText(nameOf(a), nameOf(b))),
    }));
}

function initialKeyOf(name: string): string {
  // A name that is empty or starts with a digit yields no letter from A to Z and falls under the
  // other key.
  const first = getPinyin(name.trim()).trim().charAt(0).toUpperCase();
  return /[A-Z]/.test(first) ? first : OTHER_INITIAL_KEY;
}
