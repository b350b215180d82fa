/*
 * Lets the user pick several friends from the contact list. Choices come up from UserSelect
 * through select, which sets the state of the finish button and then passes them to the caller.
 * The button's context arrives through the header and is kept in a ref, so without showHeader
 * there is no button to switch.
 */
import { useRef, useState } from 'react';
import { isFriend } from '../../Service/DataSource/Contacts';
import { ZRApp } from '../../Service/ZRApp';
import { type FinishButtonContext, ZRViewQueueHeader } from '../ViewQueue/ZRViewQueueHeader';
import { IndexTableItem } from './itemIndex';
import { UserSelect } from './UserSelect';

export interface ContactsSelectProps {
  onSelect?: (items: IndexTableItem[]) => void;
  disableSelectList?: string[];
  showHeader?: boolean;
  showFinishButton?: boolean;
  onFinished?: () => void;
  onBack?: () => void;
  onFinishButtonContext?: (header: FinishButtonContext) => void;
}

function contactItems(): IndexTableItem[] {
  return ZRApp.dataSource.contactsList
    .filter(isFriend)
    .map((contact) => new IndexTableItem(contact.uid, contact.name, contact.avatar));
}

/** A picker of the user's friends. */
export function ContactsSelect({
  onSelect,
  disableSelectList,
  showHeader,
  showFinishButton,
  onFinished,
  onBack,
  onFinishButtonContext,
}: ContactsSelectProps) {
  // Given as a function, so the list is built once, at the first drawing; contacts that change
  // later don't reach an open picker.
  const [users] = useState(contactItems);
  const finishButton = useRef<FinishButtonContext>(undefined);

  const takeFinishButton = (header: FinishButtonContext) => {
    finishButton.current = header;
    // Nothing is chosen yet; select enables it with the first choice and disables it when the last
    // one is removed.
    header.disable(true);
    onFinishButtonContext?.(header);
  };
  const select = (items: IndexTableItem[]) => {
    finishButton.current?.disable(items.length === 0);
    onSelect?.(items);
  };

  return (
    <div className="zr-contactsselect">
      {showHeader ? (
        <ZRViewQueueHeader
          title="联系人选择"
          showFinishButton={showFinishButton}
          onFinished={onFinished}
          onBack={onBack}
          onFinishButtonContext={takeFinishButton}
        />
      ) : null}
      <UserSelect users={users} onSelect={select} disableSelectList={disableSelectList} />
    </div>
  );
}
