import { takeTurns } from './takeTurns.ts';

/** In characters: a few milliseconds. */
const PORTION = 1_000_000;

/**
 * The text that `JSON.stringify` gives for a list or a record of lists. One message may have 1 MB: where there are
 * many, everybody else has their turns between them.
 */
export async function jsonInTurns(value: object): Promise<string> {
  let written = 0;
  const listText = async (list: unknown[]) => {
    const texts: string[] = [];
    for (const entry of list) {
      const text = JSON.stringify(entry) ?? 'null';
      texts.push(text);
      written += text.length;
      if (written < PORTION) continue;
      written = 0;
      await takeTurns();
    }
    return `[${texts.join(',')}]`;
  };
  if (Array.isArray(value)) return listText(value);
  const fields: string[] = [];
  for (const [name, field] of Object.entries(value)) {
    const text = Array.isArray(field) ? await listText(field) : JSON.stringify(field);
    if (text !== undefined) fields.push(`${JSON.stringify(name)}:${text}`);
  }
  return `{${fields.join(',')}}`;
}
