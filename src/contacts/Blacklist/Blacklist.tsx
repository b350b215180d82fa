/*
 * Shows the blacklisted people as rows, each of which opens the user's card, or a line of text
 * when there are none. `Provider` creates the `BlacklistVM`, which reports changes of the
 * contacts, so somebody let out from the card leaves the page once the contacts say so.
 */
import { Empty } from '../../base/Components/Look/States';
import { Provider } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { ChannelRow } from '../Contacts/ChannelRow';
import { ContactsSubPage } from '../Contacts/ContactsSubPage';
import { BlacklistVM } from './BlacklistVM';

/** The people whom the user has blacklisted. Their cards let them out again. */
export function Blacklist() {
  return (
    <Provider
      create={() => new BlacklistVM()}
      render={(vm) => {
        // Taken once for each drawing, so that the empty text and the rows agree.
        const people = vm.blacklist();
        return (
          <ContactsSubPage title="黑名单">
            {people.length === 0 && <Empty text="黑名单中没有人" />}
            {people.map(({ uid, name }) => (
              <ChannelRow
                key={uid}
                channel={new Channel(uid, ChannelTypePerson)}
                name={name}
                onClick={() => ZRApp.shared.baseContext?.showUserInfo(uid)}
              />
            ))}
          </ContactsSubPage>
        );
      }}
    />
  );
}
