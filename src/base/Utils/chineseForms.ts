import { SIMPLIFIED, TRADITIONAL } from './chineseForms.generated';

function formTable(from: string, to: string): Map<string, string> {
  const table = new Map<string, string>();
  // The first pair that holds a character counts.
  for (let at = from.length - 1; at >= 0; at--) table.set(from[at], to[at]);
  return table;
}

function convert(text: string, table: Map<string, string>): string {
  let converted = '';
  for (const character of text) converted += table.get(character) ?? character;
  return converted;
}

let simplifiedForms: Map<string, string> | undefined;
let traditionalForms: Map<string, string> | undefined;

/** Each traditional character becomes its simplified form. */
export function toSimplized(text: string): string {
  simplifiedForms ??= formTable(TRADITIONAL, SIMPLIFIED);
  return convert(text, simplifiedForms);
}

/** Each simplified character becomes its traditional form. */
export function toTraditionalized(text: string): string {
  traditionalForms ??= formTable(SIMPLIFIED, TRADITIONAL);
  return convert(text, traditionalForms);
}
