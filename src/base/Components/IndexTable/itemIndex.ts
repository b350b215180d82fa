import { toSimplized } from '../../Utils/chineseForms';
import { getPinyin } from '../../Utils/pinyin';

/** A person or group in a letter-indexed list. */
export class IndexTableItem {
  constructor(
    readonly id: string,
    readonly name: string,
    /** Image address. */
    readonly avatar: string,
  ) {}
}

export interface ItemIndex<Item = IndexTableItem> {
  /** The letters in display order. */
  indexList: string[];
  indexItemMap: Map<string, Item[]>;
}

/** Groups items by the first letter of their names' pinyin; "#" holds all others and stands first. */
export function indexItems<Item extends { name: string }>(items: Item[]): ItemIndex<Item> {
  const indexItemMap = new Map<string, Item[]>();
  for (const item of items) {
    const letter = getPinyin(toSimplized(item.name)).charAt(0).toUpperCase();
    const group = /[A-Z]/.test(letter) ? letter : '#';
    const members = indexItemMap.get(group);
    if (members) members.push(item);
    else indexItemMap.set(group, [item]);
  }
  // "#" sorts before all letters.
  return { indexList: [...indexItemMap.keys()].sort(), indexItemMap };
}

export function searchItems(items: IndexTableItem[], text: string): IndexTableItem[] {
  const wanted = text.toLowerCase();
  return items.filter((item) => item.name.toLowerCase().includes(wanted));
}
