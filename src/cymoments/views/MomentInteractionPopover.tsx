/*
 * Shows the stored notices of likes and comments in a dialog under the bell, with a small menu to
 * clear them or to keep to friends. The preferences store holds both the notices and the friends
 * switch; list and menu read it anew at each drawing and redraw when it changes. While the list is
 * up, unread notices are marked as read. A click on a notice closes the dialog and hands the
 * moment's number to the UI store, from which the feed takes it.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { moveInMenu } from '../../base/Components/ContextMenus/moveInMenu';
import { beside, type Placing } from '../../base/Components/Layer/beside';
import { Layer } from '../../base/Components/Layer/Layer';
import { Icon } from '../../base/Components/Look/Icon';
import { IconButton } from '../../base/Components/Look/IconButton';
import { Empty } from '../../base/Components/Look/States';
import { toast } from '../../base/Components/Look/toast';
import { isFriend } from '../../base/Service/DataSource/Contacts';
import {
  loadMomentsPreferences,
  type MomentsNotification,
  markMomentsInteractionsRead,
  saveMomentsPreferences,
  subscribeMomentsPreferences,
} from '../../base/Service/MomentsPreferences';
import { ZRApp } from '../../base/Service/ZRApp';
import { useRedraw } from '../../base/Utils/useRedraw';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { momentMediaURL } from '../api/MomentsRepository';
import { noticeText } from '../model/notices';
import { formatNoticeEpochTime } from '../model/times';
import { followContacts } from '../state/followContacts';
import { momentsUIStore } from '../state/uiStore';
import './momentInteractionPopover.css';

/** Keeps this far from the window's edges. */
const EDGE = 12;

/**
 * The panel's right edge lies 40 past the bell's: with the bell's right at 1000 and a width of
 * 360, left is 1000 - 360 + 40 = 680. A window 1000 wide caps that at 1000 - 360 - 12 = 628. The
 * outer max comes last, so in a window too small for the panel the left and top edges stay at EDGE
 * and the far ones run over.
 */
const underBell: Placing = (bell, { width, height }, view) => ({
  left: Math.max(EDGE, Math.min(bell.right - width + 40, view.width - width - EDGE)),
  top: Math.max(EDGE, Math.min(bell.bottom + 16, view.height - height - EDGE)),
});
const underButton = beside({ side: 'bottom', align: 'end', gap: 4 });

interface MomentInteractionPopoverProps {
  anchor: RefObject<HTMLElement | null>;
  onClose: () => void;
}

/** What others did with the user's moments. */
export function MomentInteractionPopover({ anchor, onClose }: MomentInteractionPopoverProps) {
  // The section is set along with the number because the feed alone brings a focused moment into
  // sight; from the user's own list the number would just wait in the store.
  const open = (momentNo: string) => {
    onClose();
    momentsUIStore.set({ section: 'feed', focusedMomentNo: momentNo });
  };
  return (
    <Layer
      anchor={anchor}
      place={underBell}
      role="dialog"
      label="全部互动消息"
      className="zr-moments-notices"
      holdTab
      onDismiss={onClose}
    >
      <header>
        <h2>全部互动消息</h2>
        <NoticeMenu />
      </header>
      <Notices onOpen={open} />
    </Layer>
  );
}

function Notices({ onOpen }: { onOpen: (momentNo: string) => void }) {
  // Neither the preferences nor the contacts are React state. Without these two subscriptions a
  // new notice or a changed friendship would show only after some other redraw.
  useRedraw(subscribeMomentsPreferences);
  useRedraw(followContacts);
  const { notifications, friendsInteractionsOnly, unreadInteractions } = loadMomentsPreferences();
  // Also those that come while the list is open.
  useEffect(() => {
    // With nothing unread nothing is written, so the run that follows the count's fall to zero
    // ends here instead of starting another round.
    if (!unreadInteractions) return;
    markMomentsInteractionsRead();
    ZRApp.menus.refresh();
  }, [unreadInteractions]);
  // Built once for each drawing, so that every notice costs one lookup and not a walk through all
  // contacts.
  const friends = new Set(ZRApp.dataSource.contactsList.filter(isFriend).map(({ uid }) => uid));
  // Filters only what is drawn. Notices from others stay in the store and are back as soon as the
  // switch is turned off.
  const shown = notifications.filter(({ actorUID }) => !friendsInteractionsOnly || friends.has(actorUID));
  // An empty result has two causes, and the text tells them apart: notices exist but none come
  // from friends, or there are none at all.
  if (!shown.length) return <Empty text={notifications.length ? '暂无好友与我的互动' : '暂无互动消息'} />;
  return (
    <div className="zr-moments-notices-list">
      {shown.map((notice) => (
        <Notice key={notice.id} notice={notice} onOpen={onOpen} />
      ))}
    </div>
  );
}

interface NoticeProps {
  notice: MomentsNotification;
  onOpen: (momentNo: string) => void;
}

function Notice({ notice, onOpen }: NoticeProps) {
  const { action, actorUID, actorName, actionAt, momentNo, previewPath, momentText } = notice;
  // A notice without a moment number can be clicked but does nothing, which also leaves the dialog
  // open.
  return (
    <button type="button" className="zr-moments-notice" onClick={() => momentNo && onOpen(momentNo)}>
      <ZRAvatar className="zr-moments-notice-avatar" channel={new Channel(actorUID, ChannelTypePerson)} />
      <span className="zr-moments-notice-text">
        <b>{actorName || actorUID || '好友'}</b>
        <span>
          <Icon name={action === 'like' ? 'like' : 'comment'} size={14} />
          {noticeText(notice)}
        </span>
        <time>{formatNoticeEpochTime(actionAt)}</time>
      </span>
      {previewPath ? (
        <img
          className="zr-moments-notice-preview zr-picture"
          src={momentMediaURL(previewPath)}
          alt="动态预览"
          draggable={false}
        />
      ) : (
        <span className="zr-moments-notice-preview">{momentText || '查看动态'}</span>
      )}
    </button>
  );
}

function NoticeMenu() {
  const button = useRef<HTMLSpanElement>(null);
  const [open, setOpen] = useState(false);
  useRedraw(subscribeMomentsPreferences);
  const { friendsInteractionsOnly } = loadMomentsPreferences();
  // Hands over just the three values that belong to the notices, so the friends switch isn't among
  // what gets cleared. The count goes with the list, or the bell would go on announcing notices
  // that can't be found.
  const clear = () => {
    setOpen(false);
    saveMomentsPreferences({ notifications: [], unreadInteractions: 0, latestInteractorUID: '' });
    toast.success('互动消息已清空');
  };
  // Writes the opposite of the value last drawn; the subscription above then redraws this menu,
  // and the one in Notices filters the list again.
  const toggle = () => {
    setOpen(false);
    saveMomentsPreferences({ friendsInteractionsOnly: !friendsInteractionsOnly });
  };
  return (
    <span ref={button}>
      <IconButton icon="more" label="互动消息菜单" active={open} onClick={() => setOpen(!open)} />
      {open && (
        <Layer
          anchor={button}
          place={underButton}
          role="menu"
          label="互动消息菜单"
          className="zr-moments-notices-menu"
          holdTab
          onDismiss={() => setOpen(false)}
          onKeyDown={(event) => {
            // A key that moved the focus within the menu must not also have its usual effect, such
            // as an arrow key scrolling the page.
            if (moveInMenu(event.key, event.currentTarget)) event.preventDefault();
          }}
        >
          <button type="button" role="menuitem" onClick={clear}>
            清空所有消息
          </button>
          <button
            type="button"
            role="menuitemcheckbox"
            aria-checked={friendsInteractionsOnly}
            onClick={toggle}
          >
            仅提供朋友与我的互动
            {friendsInteractionsOnly && <Icon name="check" size={16} />}
          </button>
        </Layer>
      )}
    </span>
  );
}
