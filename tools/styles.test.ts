/*
 * Sets one fixed stylesheet against a second file per case and checks only whether `undecided`
 * reports a clash, not its wording.
 */
import { expect, test } from 'vitest';
import { undecided } from './styles';

/**
 * The rules weigh 0,1,0, then 0,2,0 with the state, then 0,0,0 inside `:where`; a rival clashes
 * only at equal weight, so `.zr-page > .zr-row` meets the hover rule alone.
 */
const own = '.zr-row { height: 20px } .zr-row:hover { color: red } :where(.zr-row) { margin: 0 }';

test.each<[name: string, other: string, found: boolean]>([
  ['the same class anew', '.zr-row { height: 30px }', true],
  ['as heavy as a state of its own', '.zr-page > .zr-row { color: blue }', true],
  ['a part of the same property', '@media print { .zr-row { height: 1px; min-height: 0 } }', true],
  ['behind a class of the page', '.zr-page > .zr-row { height: 30px }', false],
  ['where the own look has no weight', '.zr-row { margin: 4px }', false],
  ['another property', '.zr-row { width: 30px }', false],
  ['as a condition', '.zr-row > .zr-page, .zr-page:has(.zr-row) { height: 30px }', false],
])('%s', (_, other, found) => {
  expect(undecided({ 'row.css': own, 'page.css': other }).length > 0).toBe(found);
});
