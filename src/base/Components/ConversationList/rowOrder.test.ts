// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { arrangeRows } from './rowOrder';

const list = document.createElement('div');
document.body.append(list);
/**
 * The spy still calls the real method, so the rows do move while the calls are counted.
 */
const insert = vi.spyOn(list, 'insertBefore');
const order = () => Array.from(list.children, (row) => (row as HTMLElement).dataset.key).join('');

beforeEach(() => {
  list.innerHTML = [...'abcdef'].map((key) => `<div data-key="${key}" tabindex="-1"></div>`).join('');
  // Comes after the rows are built, so that only the calls of arrangeRows count.
  insert.mockClear();
});

test.each([
  ['abcdef', 0],
  // A new message in the last chat, in the second one, and in two at once.
  ['fabcde', 1],
  ['bacdef', 1],
  ['feabcd', 2],
  // The newest message of the first chat was deleted.
  ['bcdefa', 1],
  ['bcadef', 1],
  ['fedcba', 5],
])('%s takes %i moves', (wanted, moves) => {
  // For 'bcdefa' the walk finds b right behind a, steps over a, and passes c to f in place; a is
  // then appended, which is the one move.
  arrangeRows(list, [...wanted]);
  expect(order()).toBe(wanted);
  expect(insert).toHaveBeenCalledTimes(moves);
});

test('any order from any other', () => {
  // A fixed seed gives the same orders on every run. The list isn't rebuilt between rounds, so
  // each starts from the order the last one left.
  let seed = 1;
  const random = () => {
    seed = (seed * 48271) % 2147483647;
    return seed;
  };
  for (let time = 0; time < 300; time += 1) {
    const wanted = [...'abcdef'].map((key) => ({ key, at: random() })).sort((a, b) => a.at - b.at);
    const keys = wanted.map(({ key }) => key);
    arrangeRows(list, keys);
    expect(order()).toBe(keys.join(''));
  }
});

test('a row that moves keeps the focus', () => {
  // The last row has to move to the front here, and it can take the focus because of its tabindex.
  const row = list.lastElementChild as HTMLElement;
  row.focus();
  arrangeRows(list, [...'fabcde']);
  expect(document.activeElement).toBe(row);
});
