/*
 * Holds the state of a dialog that sends one friend's card into one conversation. Opening it
 * clears the last choice and loads the friends; select marks one of them, and send makes the card
 * and waits for the acknowledgement. The result comes back through sent, which is also called when
 * the wait takes too long. A number that grows with every opening ties a send to the dialog it
 * began in.
 */
import { toast } from '../../base/Components/Look/toast';
import { PATIENCE_MS, sendFromDialog } from '../../base/Components/Toolbars/sendMedia';
import type { Card } from '../../base/Messages/Contents/Card';
import type { ConversationContext } from '../../base/Service/ConversationContext';
import { type Contacts, isFriend } from '../../base/Service/DataSource/Contacts';
import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import { tellNotSent } from '../../base/Service/tellNotSent';
import { ZRApp } from '../../base/Service/ZRApp';
import { cardName } from './friends';
import { cardOf } from './shareCard';

/** Picks one friend, whose card goes into the open conversation. */
export class CardSendVM extends ProviderListener {
  visible = false;
  sending = false;
  readonly reading = new LatestRead(() => this.notifyListener());
  contacts: Contacts[] = [];
  selectedUID = '';
  /** Raised with every list, so that the picker starts afresh. */
  reloadKey = 0;
  private opening = 0;
  /**
   * Kept after a failed send, so that another try with the same friend sends the same object.
   * Another friend or a new opening gives a new card.
   */
  private card?: Card;

  constructor(private readonly context: ConversationContext) {
    super();
  }

  get selected(): Contacts | undefined {
    return this.contacts.find(({ uid }) => uid === this.selectedUID);
  }

  open(): void {
    this.opening += 1;
    this.visible = true;
    this.sending = false;
    this.selectedUID = '';
    this.card = undefined;
    this.load();
  }

  close(): void {
    if (this.sending) return;
    this.visible = false;
    this.notifyListener();
  }

  select(uid: string): void {
    this.selectedUID = uid;
    this.notifyListener();
  }

  async load(): Promise<void> {
    // The getter looks the choice up in this list, so nobody is selected while it is empty, even
    // if selectedUID is still set.
    this.contacts = [];
    const take = () => {
      this.contacts = ZRApp.dataSource.contactsList.filter(isFriend);
      this.reloadKey += 1;
    };
    await this.reading.run(() => ZRApp.dataSource.contactsSync(), take, '联系人加载失败');
  }

  async send(): Promise<void> {
    const { selected, opening } = this;
    if (!selected || this.sending) return;
    this.sending = true;
    this.notifyListener();
    // When no answer comes in time the dialog closes, but the send goes on and its toast still
    // appears.
    const patience = setTimeout(() => this.sent(opening, true), PATIENCE_MS);
    let done = false;
    try {
      if (this.card?.uid !== selected.uid) {
        // An empty name gives way to cardName: with the remark 陈姐 and no name, the card says 陈姐.
        // The spread leaves the contact in the list as it is.
        this.card = cardOf({ ...selected, name: selected.name || cardName(selected) });
      }
      await sendFromDialog(this.context, this.card).acknowledged;
      toast.success('名片已发送');
      done = true;
    } catch (failure) {
      tellNotSent(failure, '名片发送失败');
    }
    clearTimeout(patience);
    this.sent(opening, done);
  }

  private sent(opening: number, close: boolean): void {
    // A send from opening 1 that ends after the dialog was opened again finds 1 against 2, and
    // must not close the new dialog or end its sending state.
    if (opening !== this.opening) return;
    this.sending = false;
    if (close) this.visible = false;
    this.notifyListener();
  }
}
