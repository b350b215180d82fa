/**
 * Writes the syllable table behind `getPinyin`: every Chinese character of GB 2312 under one syllable.
 * Run with `npx tsx tools/pinyinTable.ts`; the result is checked in, so that the page needs no library.
 */
import { writeFileSync } from 'node:fs';
import { pinyin } from 'pinyin-pro';

/** Names are read with these where the library prefers another reading. */
const OWN_READINGS: Record<string, string> = {
  行: 'xing',
  长: 'chang',
  重: 'zhong',
  乐: 'le',
  曾: 'zeng',
  嗯: 'en',
  艹: 'cao',
};

function gb2312Characters(): string[] {
  const decoder = new TextDecoder('gb18030');
  const characters: string[] = [];
  for (let row = 0xb0; row <= 0xf7; row++) {
    // The last five places of the first level are empty.
    const last = row === 0xd7 ? 0xf9 : 0xfe;
    for (let cell = 0xa1; cell <= last; cell++) characters.push(decoder.decode(new Uint8Array([row, cell])));
  }
  return characters;
}

const characters = gb2312Characters();
const table = new Map<string, string>();
for (const character of characters) {
  const read = OWN_READINGS[character] ?? pinyin(character, { toneType: 'none', v: true });
  const syllable = read.replace(/^([ln])ve$/, '$1ue');
  if (!/^[a-z]+$/.test(syllable)) throw new Error(`No syllable for ${character}: "${read}"`);
  table.set(syllable, (table.get(syllable) ?? '') + character);
}
if (characters.length !== 6763 || table.size !== 401) {
  throw new Error(`Expected 6763 characters under 401 syllables, got ${characters.length} and ${table.size}`);
}

const lines = [...table]
  .sort(([a], [b]) => (a < b ? -1 : 1))
  .map(([syllable, read]) => `  ${syllable}: '${read}',`);
writeFileSync(
  new URL('../src/base/Utils/pinyinTable.generated.ts', import.meta.url),
  `// Made by tools/pinyinTable.ts from pinyin-pro (MIT). Don't edit.
export const PINYIN_TABLE: Record<string, string> = {
${lines.join('\n')}
};
`,
);
