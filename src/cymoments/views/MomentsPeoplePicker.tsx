/*
 * Lets the user choose up to a given number of friends in a dialog and hands back their uids on
 * confirmation. The outer component holds the dialog, the inner one the choice and the keyword.
 * Because the dialog destroys its content when hidden, an abandoned choice is lost and the next
 * opening starts from what the caller passes. The friends are read from the shared contacts list
 * at each drawing, so the choice is checked against them each time.
 */
import { Button, Modal } from 'antd';
import { useState } from 'react';
import { Search } from '../../base/Components/Form/Search';
import { PickRow } from '../../base/Components/List/PickRow';
import { Empty } from '../../base/Components/Look/States';
import { WhenOpened } from '../../base/Components/Look/WhenOpened';
import { type Contacts, isFriend } from '../../base/Service/DataSource/Contacts';
import { ZRApp } from '../../base/Service/ZRApp';
import { useRedraw } from '../../base/Utils/useRedraw';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { followContacts } from '../state/followContacts';
import './momentsPeoplePicker.css';

interface PickerProps {
  /** How many can be chosen. */
  most: number;
  chosen: string[];
  /**
   * Gets only uids that are still friends, in the order in which they were chosen.
   */
  onConfirm: (uids: string[]) => void;
  onCancel: () => void;
}

interface MomentsPeoplePickerProps extends PickerProps {
  open: boolean;
  title: string;
}

/** Picks some of the user's friends. */
export function MomentsPeoplePicker({ open, title, ...picker }: MomentsPeoplePickerProps) {
  return (
    <WhenOpened open={open}>
      {(isOpen) => (
        <Modal
          className="zr-moments-picker"
          title={title}
          open={isOpen}
          width={336}
          centered
          closable={false}
          mask={{ closable: false }}
          footer={null}
          destroyOnHidden
          onCancel={picker.onCancel}
        >
          <Picker {...picker} />
        </Modal>
      )}
    </WhenOpened>
  );
}

function Picker({ most, chosen, onConfirm, onCancel }: PickerProps) {
  useRedraw(followContacts);
  // Read once, when the content is mounted: a later change of chosen doesn't reach an open dialog.
  // With most at 2, the uids a, b, c start as a, b.
  const [selected, setSelected] = useState(chosen.slice(0, most));
  const [keyword, setKeyword] = useState('');
  const friends = ZRApp.dataSource.contactsList.filter(
    (contact) => isFriend(contact) && contact.uid !== ZRApp.loginInfo.uid,
  );
  // Whoever is no friend any more can't be meant.
  const uids = selected.filter((uid) => friends.some((friend) => friend.uid === uid));
  // A blank keyword becomes an empty string, which every text includes, so all friends are shown.
  const shown = friends.filter((friend) => searchText(friend).includes(keyword.trim().toLowerCase()));
  // Builds on uids rather than selected, so that a former friend is dropped for good at the next
  // click. The limit isn't checked here: rows not yet chosen are disabled once it is reached.
  const toggle = (uid: string) =>
    setSelected(uids.includes(uid) ? uids.filter((one) => one !== uid) : [...uids, uid]);
  return (
    <>
      <Search placeholder="搜索联系人" onChange={setKeyword} />
      <div className="zr-moments-picker-count">
        <span>已选 {uids.length} 人</span>
        <span>最多 {most} 人</span>
      </div>
      <div className="zr-moments-picker-list">
        {shown.map((friend) => {
          const isChosen = uids.includes(friend.uid);
          return (
            <PickRow
              key={friend.uid}
              channel={new Channel(friend.uid, ChannelTypePerson)}
              name={nameOf(friend)}
              checked={isChosen}
              disabled={!isChosen && uids.length >= most}
              onClick={() => toggle(friend.uid)}
            />
          );
        })}
        {!shown.length && <Empty text={friends.length ? '没有匹配的联系人' : '暂无可选联系人'} />}
      </div>
      <div className="zr-moments-picker-buttons">
        <Button onClick={onCancel}>取消</Button>
        <Button type="primary" onClick={() => onConfirm(uids)}>
          确认
        </Button>
      </div>
    </>
  );
}

const nameOf = ({ remark, name, uid }: Contacts) => remark.trim() || name.trim() || uid;

function searchText(contact: Contacts): string {
  const { name, remark, shortNo, uid } = contact;
  // Lower case here must match the lower-cased keyword above, or capitals would never be found.
  return [nameOf(contact), name, remark, shortNo, uid].filter(Boolean).join(' ').toLowerCase();
}
