import { Readable } from 'node:stream';
import { takeTurns } from './takeTurns.ts';

/** In characters: a millisecond or two. */
const PORTION = 250_000;

/**
 * The text that `JSON.stringify` gives for a list or a record of lists. One entry may have 1 MB: where there are
 * many, the text is written as it's read, and everybody else has their turns between its portions.
 */
export async function jsonInTurns(uid: string, value: object): Promise<string | Readable> {
  const portions = portionsOf(value);
  await takeTurns(uid);
  const first = portions.next();
  return first.done ? first.value : Readable.from(all(uid, first, portions));
}

async function* all(uid: string, first: IteratorResult<string, string>, rest: Iterator<string, string>) {
  for (let portion = first; ; portion = rest.next()) {
    yield portion.value;
    if (portion.done) return;
    await takeTurns(uid);
  }
}

function* portionsOf(value: object): Generator<string, string> {
  let portion = '';
  for (const piece of piecesOf(value)) {
    portion += piece;
    if (portion.length < PORTION) continue;
    yield portion;
    portion = '';
  }
  return portion;
}

function* piecesOf(value: object): Generator<string> {
  if (Array.isArray(value)) {
    yield* listPieces(value);
    return;
  }
  let before = '{';
  for (const [name, field] of Object.entries(value)) {
    if (field === undefined) continue;
    yield `${before}${JSON.stringify(name)}:`;
    if (Array.isArray(field)) yield* listPieces(field);
    else yield JSON.stringify(field);
    before = ',';
  }
  yield before === '{' ? '{}' : '}';
}

function* listPieces(list: unknown[]): Generator<string> {
  yield '[';
  for (const [index, entry] of list.entries()) yield `${index ? ',' : ''}${JSON.stringify(entry) ?? 'null'}`;
  yield ']';
}
