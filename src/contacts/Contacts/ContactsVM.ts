import { type ItemIndex, indexItems } from '../../base/Components/IndexTable/itemIndex';
import type { Contacts } from '../../base/Service/DataSource/Contacts';
import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { im } from '../../im';
import type { ChannelInfo } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { ContactsListManager } from '../Service/ContactsListManager';
import { contactName, findFriends } from './friends';

/** A friend under the name that is shown. */
export interface FriendRow {
  name: string;
  contact: Contacts;
}

/** The friends by letter, and what the page has open. */
export class ContactsVM extends ProviderListener implements ItemIndex<FriendRow> {
  indexList: string[] = [];
  indexItemMap = new Map<string, FriendRow[]>();
  keyword = '';
  /** The friend whose context menu was opened last. */
  selectedItem?: Contacts;
  /** The friend whose profile is open. */
  selectedUID = '';
  contactsExpanded = true;
  /** The first reading of the contacts; later ones change what is there. */
  readonly reading = new LatestRead(() => this.notifyListener());

  override didMount(): void {
    ZRApp.dataSource.addContactsChangeListener(this.rebuildIndex);
    this.rebuildIndex();
    im.channelManager.addListener(this.onChannelInfo);
    ContactsListManager.shared.setRefreshList = () => this.notifyListener();
    if (!ZRApp.dataSource.contactsList.length) this.load();
  }

  override didUnMount(): void {
    ContactsListManager.shared.setRefreshList = undefined;
    ZRApp.dataSource.removeContactsChangeListener(this.rebuildIndex);
    im.channelManager.removeListener(this.onChannelInfo);
  }

  async load(): Promise<void> {
    await this.reading.run(
      () => ZRApp.dataSource.contactsSync(),
      () => {},
      () => '联系人加载失败',
    );
  }

  search(keyword: string): void {
    this.keyword = keyword;
    this.contactsExpanded = true;
    this.rebuildIndex();
  }

  toggleContacts(): void {
    this.contactsExpanded = !this.contactsExpanded;
    this.notifyListener();
  }

  /** The friend's profile is shown, or (without one) no longer. */
  select(uid = ''): void {
    this.selectedUID = uid;
    this.notifyListener();
  }

  private readonly rebuildIndex = () => {
    const friends = findFriends(ZRApp.dataSource.contactsList, this.keyword);
    const rows = friends.map((contact) => ({ name: contactName(contact), contact }));
    Object.assign(this, indexItems(rows));
    this.notifyListener();
  };

  /** Names change between two syncs of the contacts. */
  private readonly onChannelInfo = ({ channel, title, orgData }: ChannelInfo) => {
    if (channel.channelType !== ChannelTypePerson) return;
    const contact = ZRApp.dataSource.contactsList.find(({ uid }) => uid === channel.channelID);
    const remark = orgData.remark || '';
    // Most news is about who is online.
    if (!contact || (contact.name === title && contact.remark === remark)) return;
    contact.name = title;
    contact.remark = remark;
    this.rebuildIndex();
  };
}
