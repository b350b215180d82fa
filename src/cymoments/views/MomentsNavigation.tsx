/*
 * Draws the two entries that choose which list of moments is shown. The chosen section is kept in
 * momentsUIStore and the badge comes from the stored preferences, so the pane draws again when
 * either changes. A click on the other entry hands the switch to leavePage as a callback, and
 * onShow runs as its last step.
 */
import { CategoryRow } from '../../base/Components/List/CategoryRow';
import {
  loadMomentsPreferences,
  markMomentsFeedRead,
  subscribeMomentsPreferences,
} from '../../base/Service/MomentsPreferences';
import { leavePage } from '../../base/Service/unsent';
import { useModel } from '../../base/Service/useModel';
import { ZRApp } from '../../base/Service/ZRApp';
import { useRedraw } from '../../base/Utils/useRedraw';
import { type MomentsSection, momentsUIStore } from '../state/uiStore';
import './momentsNavigation.css';

/** The left pane of the moments. */
export function MomentsNavigation({ onShow }: { onShow: () => void }) {
  const shown = useModel(momentsUIStore, ({ section }) => section);
  useRedraw(subscribeMomentsPreferences);
  const { notificationsEnabled, hasUnreadFeed } = loadMomentsPreferences();
  const show = (section: MomentsSection) => {
    // The section is set before onShow, so whoever is told finds the new one in the store.
    const go = () => {
      momentsUIStore.set({ section });
      if (section === 'feed') markMomentsFeedRead();
      ZRApp.menus.refresh();
      onShow();
    };
    // The same list stays as it is.
    if (section === shown) go();
    else leavePage(go);
  };
  return (
    <nav aria-label="朋友圈导航">
      <h1 className="zr-moments-navigation-title">朋友圈</h1>
      <CategoryRow
        icon="moments"
        label="全部动态"
        selected={shown === 'feed'}
        badge={notificationsEnabled && hasUnreadFeed ? 1 : 0}
        onClick={() => show('feed')}
      />
      <CategoryRow
        icon="moments-mine"
        label="我的动态"
        selected={shown === 'mine'}
        onClick={() => show('mine')}
      />
    </nav>
  );
}
