/** Reaches the contacts page while it is there. */
export class ContactsListManager {
  static readonly shared = new ContactsListManager();

  /** Set by the page between mounting and unmounting. */
  setRefreshList?: () => void;

  /** Draws the page again, with the current badges. */
  refreshList(): void {
    this.setRefreshList?.();
  }
}
