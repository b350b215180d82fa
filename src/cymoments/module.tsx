/*
 * Hooks moments into the app: a menu entry with a badge, a route, and entries on user cards and in
 * the user's own info. init registers callbacks that build these parts later, from the preferences
 * and route data of that time. The menu opens the main view on the right, while a card's entry
 * opens one person's moments in a global modal.
 */
import { Icon } from '../base/Components/Look/Icon';
import { lateView } from '../base/Components/Look/lateView';
import { Menus } from '../base/Service/Menus';
import type { FeatureModule } from '../base/Service/Module';
import {
  followOtherWindows,
  loadMomentsPreferences,
  markMomentsFeedRead,
  subscribeMomentsPreferences,
} from '../base/Service/MomentsPreferences';
import type { RouteContext } from '../base/Service/Route';
import type { UserInfoRouteData } from '../base/Service/RouteData';
import { Row, Section } from '../base/Service/Section';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import { MomentNews } from './MomentNews';
import { momentsUIStore } from './state/uiStore';
import { MomentsNavigation } from './views/MomentsNavigation';
import { UserMomentsEntry } from './views/UserMomentsEntry';

/**
 * The view's code is fetched by import() when lateView calls this, not together with the module.
 */
const MomentsMainView = lateView(() =>
  import('./views/MomentsMainView').then(({ MomentsMainView }) => MomentsMainView),
);

const path = '/moments';

/** Moments: pictures and words for one's contacts. */
export class CYMomentsModule implements FeatureModule {
  id(): string {
    return 'CYMomentsModule';
  }

  init(): void {
    ZRApp.menus.register('moments', menu, 2200);
    ZRApp.route.register(path, () => <MomentsNavigation onShow={show} />);
    ZRApp.shared.userInfoRegister('userinfo.moments', momentsSection, 150);
    ZRApp.endpoints.registerMeInfoRow(
      'meinfo.moments',
      ({ uid, name, close }) =>
        uid && <UserMomentsEntry uid={uid} name={name} limit={4} onOpen={openAfter(close)} />,
      100,
    );
    // The badge is worked out while the menu entry is built, so changed preferences need a refresh
    // to show.
    subscribeMomentsPreferences(() => ZRApp.menus.refresh());
    followOtherWindows();
    // take is passed without its instance, so if it uses this it has to be bound to it.
    im.chatManager.addCMDListener(new MomentNews().take);
  }
}

const picture = (selected: boolean) => (
  <span role="img" aria-label="朋友圈">
    <Icon name="moments" selected={selected} />
  </span>
);

function menu(): Menus {
  const { notificationsEnabled, unreadInteractions, hasUnreadFeed } = loadMomentsPreferences();
  const open = () => {
    // Set before the view is shown, so that it starts with the feed even if the section was last
    // 'mine'.
    momentsUIStore.set({ section: 'feed' });
    markMomentsFeedRead();
    show();
  };
  const entry = new Menus('moments', path, '朋友圈', picture(false), picture(true), open);
  // An unread feed counts as one: 3 interactions with an unread feed give 4. With notifications
  // off the badge is 0, whatever is unread.
  entry.badge = notificationsEnabled ? unreadInteractions + Number(hasUnreadFeed) : 0;
  return entry;
}

const show = () => ZRApp.routeRight.replaceToRoot(<MomentsMainView />);

/** On the cards of others; one's own card has its row. */
function momentsSection(context: RouteContext): Section | undefined {
  const { uid, isSelf, channelInfo } = context.routeData<UserInfoRouteData>();
  if (isSelf || !uid) return undefined;
  const onOpen = openAfter(() => ZRApp.shared.baseContext?.hideUserInfo());
  const properties = { uid, name: channelInfo?.title ?? '', onOpen };
  return new Section({ rows: [new Row({ cell: UserMomentsEntry, properties })] });
}

/** Closes the card, then shows the person's moments in a window. */
const openAfter = (closeCard: () => void) => (uid: string, name: string) => {
  const host = ZRApp.shared.baseContext;
  const onClose = () => host?.leaveGlobalModal(() => host.hideGlobalModal());
  // The card may stand over the moments of somebody else.
  host?.leaveGlobalModal(() => {
    // Card and window change together: if leaveGlobalModal doesn't call back, the card stays and
    // no window opens.
    closeCard();
    host.showGlobalModal({
      label: `${name}的朋友圈`,
      body: <MomentsMainView user={{ uid, name, onClose }} />,
      width: '445px',
      closable: false,
      className: 'zr-user-moments-modal',
      onCancel: onClose,
    });
  });
};
