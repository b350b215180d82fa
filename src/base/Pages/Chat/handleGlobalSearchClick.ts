/*
 * Routes a clicked search result by its type string. Contacts, groups and messages lead to a
 * conversation, files to openFile, and favourites to an event for their feature. Whatever leaves
 * the current view is wrapped in leaveForChat or leavePage, and the search is closed inside that
 * callback, before the target opens. An unknown type does nothing.
 */
import { Channel } from '../../../im/Channel';
import { searchResultPlainText } from '../../Components/GlobalSearch/markedText';
import { dispatchFavoriteSearchOpen } from '../../Service/favoriteSearch';
import { openFile } from '../../Service/openFile';
import { leaveForChat, leavePage } from '../../Service/unsent';
import { ZRApp } from '../../Service/ZRApp';

// biome-ignore lint/suspicious/noExplicitAny: each kind of hit has its own record, as the service sent it
type SearchHit = Record<string, any>;

/** Acts on a hit of the global search. `close` hides whatever shows the search. */
export function handleGlobalSearchClick(item: SearchHit, type: string, close: () => void): void {
  switch (type) {
    case 'contacts':
    case 'group': {
      const channel = new Channel(item.channel_id, item.channel_type);
      leaveForChat(channel, () => {
        close();
        ZRApp.endpoints.showConversation(channel);
      });
      break;
    }
    case 'message':
      leavePage(() => {
        close();
        ZRApp.endpoints.showConversation(new Channel(item.channel.channel_id, item.channel.channel_type), {
          initLocateMessageSeq: item.message_seq,
        });
      });
      break;
    case 'file':
      // Doesn't call close, so the results stay up. A missing payload, url or name becomes an
      // empty string.
      openFile(item.payload?.url ?? '', searchResultPlainText(item.payload?.name ?? ''));
      break;
    case 'favorite':
    case 'favorite-more':
      leavePage(() => {
        close();
        // The || also skips an empty search_keyword, so the keyword field gets its turn.
        dispatchFavoriteSearchOpen({
          item: type === 'favorite' ? item : undefined,
          keyword: item.search_keyword || item.keyword || '',
        });
      });
      break;
  }
}
