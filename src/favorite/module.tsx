/*
 * Hooks the favourites into the app: init() registers an entry in the message menu, one in the
 * main menu, the route, a listener for the global search and a button in the chat toolbar.
 * Entering by the main menu clears the search, while a hit of the global search sets it. Both then
 * show the same page, which works from that shared state.
 */
import { Icon } from '../base/Components/Look/Icon';
import { lateView } from '../base/Components/Look/lateView';
import { toast } from '../base/Components/Look/toast';
import { CHAT_TOOLBAR_SORT } from '../base/Service/Const';
import { FAVORITE_SEARCH_OPEN_EVENT, type FavoriteSearchOpen } from '../base/Service/favoriteSearch';
import { Menus } from '../base/Service/Menus';
import type { FeatureModule } from '../base/Service/Module';
import { leavePage } from '../base/Service/unsent';
import { ZRApp } from '../base/Service/ZRApp';
import { failureMessage } from '../base/Utils/Failure';
import { type FavoriteRecord, favoriteFileName, favoriteText } from './records';
import { favoriteSearchState } from './searchState';
import { markFavoriteUsed } from './sending';
import { SendFavoriteToolbar } from './views/SendFavoriteToolbar';

/**
 * import() loads the code of the page apart from this module, once lateView asks for it.
 */
const FavoritesPage = lateView(() =>
  import('./views/FavoritesPage').then(({ FavoritesPage }) => FavoritesPage),
);
const FavoritesCategoryNav = lateView(() =>
  import('./views/FavoritesCategoryNav').then(({ FavoritesCategoryNav }) => FavoritesCategoryNav),
);

const path = '/favorites';

/** What the user keeps of his chats. */
export class FavoriteModule implements FeatureModule {
  id(): string {
    return 'FavoriteModule';
  }

  init(): void {
    console.log('【FavoriteModule】初始化');
    ZRApp.endpoints.registerMessageContextMenus(
      'contextmenus.favrority',
      (message) => {
        const { contentType, messageID, content } = message;
        // What burns after reading isn't kept, and what never left has no key to be kept under.
        if (!ZRApp.shared.supportFavorites.includes(contentType) || !messageID || content.flame)
          return undefined;
        const keep = () =>
          ZRApp.dataSource.commonDataSource.favorities(message).then(
            () => toast.success('收藏成功'),
            (failure) => toast.error(failureMessage(failure)),
          );
        return { title: '收藏', onClick: keep };
      },
      1010,
    );
    ZRApp.menus.register(
      'favorites',
      () => new Menus('favorites', path, '收藏', picture(false), picture(true), open),
      3000,
    );
    ZRApp.route.register(path, () => <FavoritesCategoryNav onShow={show} />);
    // openFound runs only when leavePage calls it, so search and page stay as they are until then.
    window.addEventListener(FAVORITE_SEARCH_OPEN_EVENT, (event) =>
      leavePage(() => openFound((event as CustomEvent<FavoriteSearchOpen>).detail)),
    );
    ZRApp.endpoints.registerChatToolbar(
      'chattoolbar.favorite',
      (context) => (
        <SendFavoriteToolbar icon={<Icon name="star" size={24} />} conversationContext={context} />
      ),
      CHAT_TOOLBAR_SORT.favorite,
    );
  }
}

const picture = (selected: boolean) => (
  <span role="img" aria-label="收藏">
    <Icon name="star" selected={selected} />
  </span>
);

/**
 * The route itself shows just the categories. The page becomes the root of routeRight, which the
 * navigation can also bring about through onShow.
 */
const show = () => ZRApp.routeRight.replaceToRoot(<FavoritesPage />);

function open(): void {
  // The reset comes first, since the page reads this state as soon as it mounts.
  favoriteSearchState.reset();
  show();
}

/** The global search has found something among the favourites. */
function openFound({ item, keyword }: FavoriteSearchOpen): void {
  const found = item as FavoriteRecord | undefined;
  // The keyword comes first, then the favourite's own text, then its file name. Without any of
  // them the search is empty and the whole list shows.
  const text = keyword || (found && (favoriteText(found) || favoriteFileName(found))) || '';
  // Set before the page is shown, so that its first read already asks for this text.
  favoriteSearchState.set({ category: 'all', keyword: text.trim() });
  ZRApp.route.push(path);
  show();
  if (found) markFavoriteUsed(found);
}
