import { logFailure } from '../Utils/Failure';
import { ZRApp } from './ZRApp';

/** Brings the contacts up to date after something has changed them. The next sync makes up for a failed one. */
export function syncContacts(): void {
  ZRApp.dataSource.contactsSync().catch((failure) => logFailure('联系人同步失败', failure));
}
