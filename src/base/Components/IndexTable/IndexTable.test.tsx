// @vitest-environment happy-dom
import { act, type ReactElement } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { Contacts } from '../../Service/DataSource/Contacts';
import { ZRApp } from '../../Service/ZRApp';
import { ContactsSelect } from './ContactsSelect';
import { IndexTable, type IndexTableProps } from './IndexTable';
import { IndexTableItem, indexItems, searchItems } from './itemIndex';

/**
 * The name doubles as the id, so the tests can use names in disableSelectList and when they
 * compare ids.
 */
const person = (name: string) => new IndexTableItem(name, name, '');

test('names are grouped by the first letter of their pinyin, the rest under "#" at the head', () => {
  // "張" and "龍" land under Z and L because names are simplified before their pinyin is taken. A
  // leading space sends " 空" to "#", while the full-width mark before "阿鹿" doesn't count. Within a
  // letter the given order stays.
  const names = ['李四', 'bob', '張三', '🙂', '7号', ' 空', '！阿鹿', '白榆', 'Zoe', '龍'];
  const { indexList, indexItemMap } = indexItems(names.map(person));
  expect(indexList.map((letter) => [letter, indexItemMap.get(letter)!.map((item) => item.name)])).toEqual([
    ['#', ['🙂', '7号', ' 空']],
    ['A', ['！阿鹿']],
    ['B', ['bob', '白榆']],
    ['L', ['李四', '龍']],
    ['Z', ['張三', 'Zoe']],
  ]);
});

test('search finds a part of the name in any case', () => {
  const found = searchItems(['Bob', '小BOB', '李四'].map(person), 'bob');
  expect(found.map((item) => item.name)).toEqual(['Bob', '小BOB']);
});

/**
 * Undefined until a test draws; the first two don't, hence the optional calls in afterEach.
 */
let root: Root | undefined;
let frame: HTMLElement;

function draw(view: ReactElement) {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  frame = document.body.appendChild(document.createElement('div'));
  root = createRoot(frame);
  act(() => root!.render(view));
}
const show = (props: Omit<IndexTableProps, 'items'>) =>
  draw(<IndexTable items={['阿鹿', '白榆', '程一诺'].map(person)} {...props} />);

afterEach(() => {
  act(() => root?.unmount());
  frame?.remove();
});

/**
 * Gives undefined for a name that has no row, despite the "!"; the tests below use that to show
 * that someone isn't offered. Chosen names in the search field aren't rows and don't count.
 */
const line = (name: string) =>
  [...frame.querySelectorAll<HTMLButtonElement>('.zr-pickrow')].find((item) =>
    item.textContent?.includes(name),
  )!;

test('several are chosen, newest first; the choice survives a search and disabled ones stay out', () => {
  const onSelect = vi.fn();
  show({ canSelect: true, onSelect, disableSelectList: ['程一诺'] });
  const chosen = () => onSelect.mock.lastCall?.[0].map((item: IndexTableItem) => item.name);
  act(() => line('阿鹿').click());
  // A disabled row reports nothing, so the last call is still the one for "阿鹿".
  act(() => line('程一诺').click());
  expect(chosen()).toEqual(['阿鹿']);

  const search = frame.querySelector('input')!;
  // React drops an input event if the value equals the one it last recorded, and assigning
  // search.value would record it. The prototype's setter avoids that.
  act(() => {
    // Set behind React's back, as typing does.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(search, '白');
    search.dispatchEvent(new Event('input', { bubbles: true }));
  });
  expect(line('阿鹿')).toBeUndefined();
  act(() => line('白榆').click());
  expect(chosen()).toEqual(['白榆', '阿鹿']);
  // A second click takes the choice back, and the one hidden by the search remains.
  act(() => line('白榆').click());
  expect(chosen()).toEqual(['阿鹿']);
});

// Without canSelect the second report holds just the second item: nothing is gathered between
// clicks.
test('a single pick is reported at once and leaves no mark', () => {
  const onSelect = vi.fn();
  show({ onSelect });
  act(() => line('阿鹿').click());
  act(() => line('白榆').click());
  expect(onSelect.mock.calls.map(([items]) => items.map((item: IndexTableItem) => item.id))).toEqual([
    ['阿鹿'],
    ['白榆'],
  ]);
  expect(frame.querySelector('.zr-chosen')).toBeNull();
});

test('of the contacts only friends are offered, not who was one until now or is blacklisted', () => {
  const contact = (name: string, follow: number, status: number) =>
    Object.assign(new Contacts(), { uid: name, name, follow, status });
  // Set before drawing, since the picker reads the contacts once. "白榆" fails by follow 0, "程一诺" by
  // status 2.
  ZRApp.dataSource.contactsList = [contact('阿鹿', 1, 1), contact('白榆', 0, 1), contact('程一诺', 1, 2)];
  draw(<ContactsSelect />);
  expect(['阿鹿', '白榆', '程一诺'].filter(line)).toEqual(['阿鹿']);
});
