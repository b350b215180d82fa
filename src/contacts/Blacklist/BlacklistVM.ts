/*
 * Tells the view when the contacts change, from mounting to unmounting, and filters the
 * blacklisted ones from the shared list at each call, so no copy can go stale.
 */
import { type Contacts, ContactsStatus } from '../../base/Service/DataSource/Contacts';
import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';

/** Follows the contacts, which also hold the blacklisted people. */
export class BlacklistVM extends ProviderListener {
  override didMount(): void {
    ZRApp.dataSource.addContactsChangeListener(this.changed);
  }

  override didUnMount(): void {
    ZRApp.dataSource.removeContactsChangeListener(this.changed);
  }

  blacklist(): Contacts[] {
    return ZRApp.dataSource.contactsList.filter(({ status }) => status === ContactsStatus.Blacklist);
  }

  /**
   * A field, so that adding and removing pass the same function.
   */
  private readonly changed = () => this.notifyListener();
}
