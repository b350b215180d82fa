/*
 * Makes the requests that belong to the user's account rather than to one group, and builds the
 * addresses of files. Most methods pass their arguments on in a single request and return the
 * client's promise unchanged. The two friend lists share the friends helper and differ in what
 * they filter and convert. Storing a favourite also reads the author's name from the channel
 * manager, and the connection address depends on the logged-in user's ID, so that one needs a
 * login first.
 */
import type {
  CommonDataSourceAPI,
  Contacts,
  FavoritesQuery,
  Sticker,
  StickerCategory,
  StickerStoreItem,
} from '../base/Service/DataSource/DataSource';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import { Channel, type ChannelInfo } from '../im/Channel';
import type { Message } from '../im/Message';
import type { Requests } from '../im/requests';
import { ChannelTypePerson } from '../im/wire';
import { type Reply, toContacts, toListedChannelInfo } from './replies';

/** Users, friends, favourites, stickers and file addresses on the service. */
export class CommonDataSource implements CommonDataSourceAPI {
  blacklistAdd(uid: string): Promise<unknown> {
    return ZRApp.apiClient.post(`user/blacklist/${encodeURIComponent(uid)}`);
  }

  blacklistRemove(uid: string): Promise<unknown> {
    return ZRApp.apiClient.delete(`user/blacklist/${encodeURIComponent(uid)}`);
  }

  deleteFriend(uid: string): Promise<unknown> {
    return ZRApp.apiClient.delete(`friends/${encodeURIComponent(uid)}`);
  }

  userRemark(uid: string, remark: string): Promise<unknown> {
    return ZRApp.apiClient.put('friend/remark', { uid, remark } satisfies Requests['friend/remark']);
  }

  /**
   * Empty filters become undefined instead of empty strings: kinds ["a", "b"] gives "a,b", while
   * [] and a keyword of blanks give undefined. The limit is passed on as it is, even 0.
   */
  getFavorites({ kinds, keyword, cursor, limit, recent }: FavoritesQuery = {}): Promise<unknown> {
    return ZRApp.apiClient.get('favorites', {
      param: {
        kinds: kinds?.join(',') || undefined,
        keyword: keyword?.trim() || undefined,
        cursor: cursor || undefined,
        limit,
        recent: recent ? 1 : undefined,
      },
    });
  }

  getFavoritesAll(): Promise<unknown> {
    // Asks for everything as one large first page; no second page is requested.
    return ZRApp.apiClient.get('favorite/my', { param: { page_index: 1, page_size: 10000 } });
  }

  markFavoriteUsed(key: string): Promise<unknown> {
    return ZRApp.apiClient.post(`favorites/${encodeURIComponent(key)}/use`);
  }

  favorities({ shownContent: content, contentType, messageID, fromUID }: Message): Promise<unknown> {
    // Not all contents have encodeJSON, and its result is untyped, so it is checked before use.
    const encoded: unknown = content.encodeJSON?.();
    // The second test is for null, whose typeof is "object", too. Without a usable object the
    // content's contentObj is taken.
    const payload = typeof encoded === 'object' && encoded ? encoded : content.contentObj;
    // Read synchronously from what the channel manager has. For an unknown author the name is sent
    // empty, and the user ID still tells who it was.
    const author = im.channelManager.getChannelInfo(new Channel(fromUID, ChannelTypePerson));
    return ZRApp.apiClient.post('favorites', {
      type: contentType,
      unique_key: messageID,
      author_name: author?.title || '',
      author_uid: fromUID,
      payload: { ...payload },
    } satisfies Requests['favorites']);
  }

  favoritiesDelete(key: string): Promise<unknown> {
    return ZRApp.apiClient.delete(`favorites/${encodeURIComponent(key)}`);
  }

  userStickerCategory(): Promise<StickerCategory[]> {
    return ZRApp.apiClient.get('sticker/user/category');
  }

  getStickers(category: string): Promise<{ list: Sticker[] }> {
    return ZRApp.apiClient.get('sticker/user/sticker', { param: { category } });
  }

  stickerStore(pageIndex = 1, pageSize = 100): Promise<StickerStoreItem[]> {
    return ZRApp.apiClient.get('sticker/store', { param: { page_index: pageIndex, page_size: pageSize } });
  }

  addStickerCategory(category: string): Promise<unknown> {
    return ZRApp.apiClient.post(`sticker/user/${encodeURIComponent(category)}`);
  }

  searchUser(keyword: string): Promise<{ exist: number; data?: { uid: string; vercode: string } }> {
    return ZRApp.apiClient.get('user/search', { param: { keyword } });
  }

  qrcodeMy(): Promise<{ data: string }> {
    return ZRApp.apiClient.get('user/qrcode');
  }

  friendSure(token: string): Promise<unknown> {
    return ZRApp.apiClient.post('friend/sure', { token } satisfies Requests['friend/sure']);
  }

  friendApply({ uid, remark, vercode }: { uid: string; remark: string; vercode: string }): Promise<unknown> {
    return ZRApp.apiClient.post('friend/apply', {
      to_uid: uid,
      remark,
      vercode,
    } satisfies Requests['friend/apply']);
  }

  /**
   * An address that starts with "http" and goes on after it is returned unchanged. Others are
   * joined to the API address without a slash in between, so "chat/1.jpg" relies on apiURL ending
   * in one.
   */
  getImageURL(path: string): string {
    return path.length > 4 && path.startsWith('http') ? path : ZRApp.apiClient.config.apiURL + path;
  }

  getFileURL(path: string): string {
    return this.getImageURL(path);
  }

  /**
   * Deleted friends stay in this list, unlike in searchFriends, so the caller has to expect them.
   */
  async contactsSync(version: string): Promise<Contacts[]> {
    return (await friends({ version })).map(toContacts);
  }

  /**
   * Only an is_deleted of exactly 1 removes a friend; one without that field stays.
   */
  async searchFriends(keyword?: string): Promise<ChannelInfo[]> {
    return (await friends({ keyword }))
      .filter((friend) => friend.is_deleted !== 1)
      .map((friend) => toListedChannelInfo(new Channel(friend.uid, ChannelTypePerson), friend));
  }

  async imConnectAddrs(): Promise<string[]> {
    const uid = encodeURIComponent(ZRApp.loginInfo.uid);
    const reply = await ZRApp.apiClient.get<{ wss_addr?: string; ws_addr: string }>(`users/${uid}/im`);
    // The encrypted address wins, and an empty or missing one falls back to ws_addr. The list has
    // exactly one entry.
    return [reply.wss_addr || reply.ws_addr];
  }
}

async function friends(query: { version?: string; keyword?: string }): Promise<Reply[]> {
  // The version stands after the spread, so a query can't replace it.
  const param = { ...query, api_version: '1' };
  // A missing reply becomes an empty list, so both callers can filter and map without a check.
  return (await ZRApp.apiClient.get<Reply[] | undefined>('friend/sync', { param })) || [];
}
