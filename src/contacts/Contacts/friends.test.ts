/*
 * Checks which friends a keyword finds, under which letter and name they appear, and which name a
 * card takes. The first table runs findFriends, contactName and indexItems one after another, as
 * the list does; the second tries cardName alone.
 */
import { expect, test } from 'vitest';
import { indexItems } from '../../base/Components/IndexTable/itemIndex';
import { Contacts } from '../../base/Service/DataSource/Contacts';
import { cardName, contactName, findFriends } from './friends';

/**
 * The fields go in last and override the defaults. The uid is made from the name argument, so a
 * case that blanks the name still has u-Zoe to fall back on.
 */
const contact = (name: string, fields: Partial<Contacts> = {}) =>
  Object.assign(new Contacts(), { uid: `u-${name}`, name, follow: 1, status: 1, ...fields });

const contacts = [
  contact('Zoe', { remark: '陈姐' }),
  contact('程一诺'),
  contact('7号'),
  contact('晁盖'),
  contact('陌生人', { follow: 0 }),
  contact('拉黑的朋友', { status: 2 }),
];

test.each<[string, Record<string, string[]>]>([
  // Within a letter they stay in the order of the contacts.
  ['', { '#': ['7号'], C: ['陈姐', '程一诺', '晁盖'] }],
  ['陈', { C: ['陈姐'] }],
  ['Zo', { C: ['陈姐'] }],
  ['zo', {}],
  ['人', {}],
])('the friends found by "%s", by the letter of the name that is shown', (keyword, expected) => {
  const rows = findFriends(contacts, keyword).map((one) => ({ name: contactName(one) }));
  const { indexList, indexItemMap } = indexItems(rows);
  const shown = indexList.map((letter) => [letter, indexItemMap.get(letter)!.map(({ name }) => name)]);
  // Comparing entries also checks the order of the letters: # has to come before C.
  expect(shown).toEqual(Object.entries(expected));
});

test.each([
  [{ remark: ' 陈姐 ' }, '陈姐'],
  [{ remark: ' ' }, 'Zoe'],
  [{ name: ' ' }, 'u-Zoe'],
])('a card is offered under the first name that says something: %o', (fields, name) => {
  expect(cardName(contact('Zoe', fields))).toBe(name);
});
