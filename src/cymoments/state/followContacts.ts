import { ZRApp } from '../../base/Service/ZRApp';

/** Calls back after each change of the contacts; returns the way to stop. */
export function followContacts(changed: () => void): () => void {
  ZRApp.dataSource.addContactsChangeListener(changed);
  return () => ZRApp.dataSource.removeContactsChangeListener(changed);
}
