/*
 * Draws the contacts pane: a search field, the contributed header entries and the friends in
 * sections by letter. ContactsVM holds the keyword, the index and the marks; Page lays the pane
 * out, and Friends hands clicks back to it through onOpen and onMenu. Opening a friend puts
 * OpenProfile on the right, and its effect tells the view model whom to mark. One context menu
 * serves all rows, so the friend it is for has to be stored before it is shown.
 */
import { type MouseEvent, useEffect, useRef } from 'react';
import { ContextMenus, type ContextMenusContext } from '../../base/Components/ContextMenus/ContextMenus';
import { IconListItem } from '../../base/Components/Form/IconListItem';
import { Icon } from '../../base/Components/Look/Icon';
import { Empty, Failed, Skeleton } from '../../base/Components/Look/States';
import type { Contacts } from '../../base/Service/DataSource/Contacts';
import { Provider } from '../../base/Service/Provider';
import { leavePage } from '../../base/Service/unsent';
import { ZRApp } from '../../base/Service/ZRApp';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { ContactProfile } from '../Profile/ContactProfile';
import { AddMenu } from './AddMenu';
import { CategoryButton } from './CategoryButton';
import { ChannelRow } from './ChannelRow';
import { ContactsVM } from './ContactsVM';
import { askToShareCard } from './shareCard';
import './contactsList.css';

/**
 * Entries with one of these titles are drawn by CategoryButton, the others by IconListItem. The
 * whole title has to match: an entry that is renamed where it is contributed changes its look
 * without an error.
 */
const categories = ['新的朋友', '保存的群聊', '黑名单'];

/** The left pane with everybody whom the user knows. */
export function ContactsList() {
  return <Provider create={() => new ContactsVM()} render={(vm) => <Page vm={vm} />} />;
}

function Page({ vm }: { vm: ContactsVM }) {
  // Filled through onContext below. Until then the optional calls that show or hide the menu do
  // nothing.
  const menu = useRef<ContextMenusContext>(undefined);
  // The mark isn't set here but by OpenProfile once it is mounted, so a profile that doesn't get
  // opened marks nobody. The uid as key gives each friend a profile of their own instead of new
  // props for the one before.
  const open = ({ uid }: Contacts) =>
    leavePage(() => ZRApp.routeRight.replaceToRoot(<OpenProfile key={uid} uid={uid} vm={vm} />));
  const showMenu = (contact: Contacts, event: MouseEvent) => {
    // The menu's entries read selectedItem only when they are clicked, so it is set without
    // telling the listeners.
    vm.selectedItem = contact;
    menu.current?.show(event);
  };
  return (
    <div className="zr-contacts">
      <h1 className="zr-visually-hidden">通讯录</h1>
      <div className="zr-pane-bar">
        <label className="zr-search">
          <Icon name="search" size={18} />
          <input
            type="search"
            placeholder="搜索"
            aria-label="搜索联系人"
            value={vm.keyword}
            onChange={(event) => vm.search(event.target.value)}
          />
        </label>
        <AddMenu />
      </div>
      <div className="zr-contacts-body" onScroll={() => menu.current?.hide()}>
        {ZRApp.endpoints.contactsHeaders().map((entry) => {
          const Entry = categories.includes(entry.title) ? CategoryButton : IconListItem;
          return <Entry key={entry.title} {...entry} />;
        })}
        <button
          type="button"
          className="zr-contacts-toggle"
          aria-expanded={vm.contactsExpanded}
          onClick={() => vm.toggleContacts()}
        >
          <Icon name="right" size={16} />
          联系人
        </button>
        {vm.contactsExpanded && <Friends vm={vm} onOpen={open} onMenu={showMenu} />}
      </div>
      <ContextMenus
        menus={[
          { title: '查看资料', onClick: () => vm.selectedItem && open(vm.selectedItem) },
          { title: '分享给朋友...', onClick: () => vm.selectedItem && askToShareCard(vm.selectedItem) },
        ]}
        onContext={(context) => {
          menu.current = context;
        }}
      />
    </div>
  );
}

interface FriendsProps {
  vm: ContactsVM;
  onOpen: (contact: Contacts) => void;
  onMenu: (contact: Contacts, event: MouseEvent) => void;
}

function Friends({ vm, onOpen, onMenu }: FriendsProps) {
  // The reason for an empty list is sought in order: a keyword that matches nobody, a reading
  // under way, a failure, no friends at all. As all of this stands inside the check, friends who
  // are already there stay visible while the contacts are read again or when that fails.
  if (!vm.indexList.length) {
    if (vm.keyword) return <Empty text="没有匹配的联系人" />;
    const { loading, error } = vm.reading;
    if (loading) return <Skeleton rows={8} height={62} />;
    if (error) return <Failed message={error} onRetry={() => vm.load()} />;
    return <Empty text="暂无联系人" />;
  }
  const { openChannel } = ZRApp.shared;
  return vm.indexList.map((letter) => {
    const rows = vm.indexItemMap.get(letter) ?? [];
    return (
      <section key={letter}>
        <h2 className="zr-contacts-letter">{`${letter}（${rows.length}人）`}</h2>
        {rows.map(({ name, contact }) => {
          // Built for the avatar and for the mark: a row is marked when the friend's profile is
          // open or when the open channel is the chat with them.
          const channel = new Channel(contact.uid, ChannelTypePerson);
          return (
            <ChannelRow
              key={contact.uid}
              channel={channel}
              name={name}
              selected={contact.uid === vm.selectedUID || channel.isEqual(openChannel)}
              onClick={() => onOpen(contact)}
              onContextMenu={(event) => onMenu(contact, event)}
            />
          );
        })}
      </section>
    );
  });
}

/**
 * Tells the list when it opens, which is once a chat in its place has gone, and when it closes: no friend stays marked
 * who isn't shown.
 */
function OpenProfile({ uid, vm }: { uid: string; vm: ContactsVM }) {
  useEffect(() => {
    vm.select(uid);
    return () => {
      // Clears only its own mark. If the profile of b has been marked before that of a is cleaned
      // up, selectedUID is already b, and clearing it for a would leave b without a mark.
      if (vm.selectedUID === uid) vm.select();
    };
  }, [uid, vm]);
  return <ContactProfile uid={uid} />;
}
