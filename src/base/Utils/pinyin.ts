import { PINYIN_TABLE } from './pinyinTable.generated';

let syllables: Map<string, string> | undefined;

function syllablesByCharacter(): Map<string, string> {
  if (!syllables) {
    syllables = new Map();
    for (const [syllable, characters] of Object.entries(PINYIN_TABLE)) {
      const capitalised = syllable[0].toUpperCase() + syllable.slice(1);
      for (const character of characters) syllables.set(character, capitalised);
    }
  }
  return syllables;
}

/**
 * The text under which a name is grouped, sorted and found: "张三" gives "ZhangSan". Letters, digits and hyphens
 * stay, blanks become hyphens, and what has no reading is left out.
 */
export function getPinyin(text: string): string {
  const table = syllablesByCharacter();
  let read = '';
  for (const character of text) {
    read += /[A-Za-z0-9\- ]/.test(character) ? character : (table.get(character) ?? '');
  }
  return read.replace(/[ -]+/g, '-');
}
