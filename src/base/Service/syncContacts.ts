import { inTurns } from './inTurns';
import { ZRApp } from './ZRApp';

/** Brings the contacts up to date after something has changed them. */
export function syncContacts(): void {
  inTurns('contacts', () => ZRApp.dataSource.contactsSync(), '联系人同步失败');
}
