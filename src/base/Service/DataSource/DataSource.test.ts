/*
 * Runs the contact sync of `DataSource` against a scripted service. The first test checks which
 * version each request sends, how changed contacts are merged and when listeners hear of it; the
 * second checks that callers of `knowContacts` share a request.
 */
import { expect, test, vi } from 'vitest';
import { type CommonDataSourceAPI, Contacts, DataSource } from './DataSource';

const contact = (uid: string, version: string, name = uid) =>
  Object.assign(new Contacts(), { uid, version, name });

test('changed contacts move to the end, where the next sync reads its version', async () => {
  const replies = [[contact('a', '1'), contact('b', '2')], [contact('a', '3', 'new')], []];
  const contactsSync = vi.fn(async (_version: string) => replies.shift()!);
  const source = new DataSource();
  source.commonDataSource = { contactsSync } as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
  const changed = vi.fn();
  source.addContactsChangeListener(changed);

  // One at a time, since each request takes its version from the list that the one before left: ''
  // for the empty list, '2' from b, then '3' from the renamed a.
  for (let sync = 0; sync < 3; sync++) await source.contactsSync();
  expect(contactsSync.mock.calls).toEqual([[''], ['2'], ['3']]);
  expect(source.contactsList.map(({ uid, name }) => [uid, name])).toEqual([
    ['b', 'b'],
    ['a', 'new'],
  ]);
  // The empty third reply returns before the listeners are told.
  expect(changed).toHaveBeenCalledTimes(2);

  contactsSync.mockRejectedValueOnce(new Error('offline'));
  await expect(source.contactsSync()).rejects.toThrow('offline');
  expect(source.contactsList).toHaveLength(2);
});

test('whoever must know the contacts asks again after a failed request, but not once they are there', async () => {
  const dataSource = new DataSource();
  const contactsSync = vi
    .fn()
    .mockRejectedValueOnce(new Error())
    .mockResolvedValue([contact('u1', '1')]);
  dataSource.commonDataSource = { contactsSync } as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
  await expect(dataSource.contactsSync()).rejects.toThrow();
  // The pair waits on one pending request and the later call finds the contacts known, so with the
  // failed sync there are two requests.
  await Promise.all([dataSource.knowContacts(), dataSource.knowContacts()]);
  await dataSource.knowContacts();
  expect(dataSource.contactsList).toHaveLength(1);
  expect(contactsSync).toHaveBeenCalledTimes(2);
});
