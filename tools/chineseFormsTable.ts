/**
 * Writes the pairs of simplified and traditional characters behind `toSimplized` and `toTraditionalized`.
 * Run with `npx tsx tools/chineseFormsTable.ts`; the result is checked in.
 */
import { writeFileSync } from 'node:fs';
// @ts-expect-error: plain data without types
import simplifiedToTraditional from 'opencc-js/dict/STCharacters';
// @ts-expect-error: plain data without types
import traditionalToSimplified from 'opencc-js/dict/TSCharacters';

/** Entries "from to", without characters outside the basic plane, which take two units of a text. */
function entriesOf(dictionary: string): [string, string][] {
  return dictionary
    .split('|')
    .map((entry) => entry.split(' ') as [string, string])
    .filter(([from, to]) => from.length === 1 && to.length === 1);
}

const toTraditional = new Map(entriesOf(simplifiedToTraditional));
const toSimplified = new Map(entriesOf(traditionalToSimplified));

// Both functions take the first pair that holds a character. So the pairs that are right both ways stand first;
// where the usual traditional form is the character itself, a pair says so. Rare simplified forms come last.
const bothWays: [simplified: string, traditional: string][] = [];
const rare: typeof bothWays = [];
for (const [simplified, traditional] of toTraditional) {
  const back = toSimplified.get(traditional) ?? simplified;
  (back === simplified ? bothWays : rare).push([simplified, traditional]);
}
const toSimplifiedOnly: typeof bothWays = [];
for (const [traditional, simplified] of toSimplified) {
  if (!toTraditional.has(simplified)) {
    toTraditional.set(simplified, simplified);
    bothWays.push([simplified, simplified]);
  }
  if (toTraditional.get(simplified) !== traditional) toSimplifiedOnly.push([simplified, traditional]);
}
const pairs = [...bothWays, ...toSimplifiedOnly, ...rare];

const simplified = pairs.map(([character]) => character).join('');
const traditional = pairs.map(([, character]) => character).join('');
const wrong: string[] = [];
const check = (expected: Map<string, string>, from: string, to: string) => {
  for (const [character, wanted] of expected) {
    const at = from.indexOf(character);
    if ((at < 0 ? character : to[at]) !== wanted) wrong.push(`${character} ${wanted} ${to[at]}`);
  }
};
check(toTraditional, simplified, traditional);
check(toSimplified, traditional, simplified);
if (wrong.length > 0) throw new Error(`Wrong pairs: ${wrong.join(', ')}`);

writeFileSync(
  new URL('../src/base/Utils/chineseForms.generated.ts', import.meta.url),
  `// Made by tools/chineseFormsTable.ts from the OpenCC dictionaries (Apache 2.0). Don't edit.
/** Characters at the same place of the two texts are the two forms of one character. */
export const SIMPLIFIED =
  '${simplified}';
export const TRADITIONAL =
  '${traditional}';
`,
);
