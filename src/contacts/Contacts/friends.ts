import { type Contacts, isFriend } from '../../base/Service/DataSource/Contacts';

/** The name that the user gave the friend, else the friend's own. */
export function contactName({ remark, name }: Contacts): string {
  return remark || name;
}

/** Friends whose remark or own name holds the keyword, in the order of the contacts. */
export function findFriends(contacts: Contacts[], keyword = ''): Contacts[] {
  return contacts.filter(
    (contact) => isFriend(contact) && (contact.remark.includes(keyword) || contact.name.includes(keyword)),
  );
}

/** The name under which a friend's card is offered: never empty. */
export function cardName({ remark, name, uid }: Contacts): string {
  return remark.trim() || name.trim() || uid;
}
