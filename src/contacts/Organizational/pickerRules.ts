import { IndexTableItem, indexItems, searchItems } from '../../base/Components/IndexTable/itemIndex';
import { UserRelation } from '../../base/Service/Const';
import type { Contacts } from '../../base/Service/DataSource/DataSource';
import { toSimplized } from '../../base/Utils/chineseForms';
import { compareZhText } from '../../base/Utils/compareZhText';
import { getPinyin } from '../../base/Utils/pinyin';

/** Contacts who can still join, in the order of the contact list. */
export function candidatesOf(contacts: Contacts[], members: Iterable<string>): IndexTableItem[] {
  const inside = new Set(members);
  return contacts
    .filter(({ uid, follow }) => follow === UserRelation.friend && !inside.has(uid))
    .map(({ uid, name, avatar }) => new IndexTableItem(uid, name, avatar));
}

export interface LetterGroup {
  initial: string;
  people: IndexTableItem[];
}

/** Those whose name holds the text, by the letter that it starts with when read aloud. */
export function listed(candidates: IndexTableItem[], search: string): LetterGroup[] {
  const sorted = searchItems(candidates, search)
    .map((person) => ({ person, key: getPinyin(toSimplized(person.name)).toUpperCase() }))
    .sort((one, other) => compareZhText(one.key, other.key))
    .map(({ person }) => person);
  const { indexList, indexItemMap } = indexItems(sorted);
  return indexList.map((initial) => ({ initial, people: indexItemMap.get(initial)! }));
}

/**
 * The choice after one person was ticked or unticked: those ticked on the screen in their order there, then who was
 * chosen before and isn't shown now.
 */
export function toggled(
  chosen: IndexTableItem[],
  shown: IndexTableItem[],
  person: IndexTableItem,
): IndexTableItem[] {
  const ticked = new Set(chosen.map(({ id }) => id));
  if (!ticked.delete(person.id)) ticked.add(person.id);
  const shownIDs = new Set(shown.map(({ id }) => id));
  const outOfSight = chosen.filter(({ id }) => !shownIDs.has(id));
  return [...shown, ...outOfSight].filter(({ id }) => ticked.has(id));
}
