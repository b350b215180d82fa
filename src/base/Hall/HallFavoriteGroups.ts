import { Listeners } from '../../im/Listeners';
import { ZRApp } from '../Service/ZRApp';
import { listOf, recordOf, textOf } from '../Utils/jsonValues';

/** A hall group that the user keeps among the favourites. */
export interface HallFavoriteGroup {
  groupNo: string;
  name: string;
  avatar: string;
  favoritedAt: string;
}

export interface HallFavoriteChange {
  groupNo: string;
  favorited: boolean;
  /** There when it was added. */
  favorite?: HallFavoriteGroup;
}

/** The user's favourite hall groups: kept on the service, cached for one account at a time. */
export class HallFavoriteGroupService {
  static readonly shared = new HallFavoriteGroupService();

  private readonly listeners = new Listeners<[change: HallFavoriteChange]>('排档收藏状态同步失败');
  private cacheOwnerUid?: string;
  /** Raised by every clearing, so that a reply from before isn't cached. */
  private cacheGeneration = 0;
  private favoriteSnapshot?: HallFavoriteGroup[];
  private listPromise?: Promise<HallFavoriteGroup[]>;

  subscribe(listener: (change: HallFavoriteChange) => void): () => void {
    return this.listeners.add(listener);
  }

  /** A copy of the cached list, or nothing before the first one. */
  snapshot(): HallFavoriteGroup[] | undefined {
    this.checkOwner();
    return this.favoriteSnapshot && [...this.favoriteSnapshot];
  }

  /** The cached list, or the service's; callers at the same time share one request, forced or not. */
  async list(force = false): Promise<HallFavoriteGroup[]> {
    this.checkOwner();
    if (!force && this.favoriteSnapshot) return [...this.favoriteSnapshot];
    this.listPromise ??= this.request();
    return [...(await this.listPromise)];
  }

  async add(groupNo: string): Promise<HallFavoriteGroup> {
    this.checkOwner();
    const favorite = toFavorite(await ZRApp.apiClient.put(pathOf(groupNo)));
    if (!favorite) throw new Error('排档收藏服务返回了无效群聊');
    if (this.favoriteSnapshot) {
      this.favoriteSnapshot = [favorite, ...without(this.favoriteSnapshot, favorite.groupNo)];
    }
    this.listeners.tell({ groupNo: favorite.groupNo, favorited: true, favorite });
    return favorite;
  }

  async remove(groupNo: string): Promise<void> {
    this.checkOwner();
    await ZRApp.apiClient.delete(pathOf(groupNo));
    if (this.favoriteSnapshot) this.favoriteSnapshot = without(this.favoriteSnapshot, groupNo);
    this.listeners.tell({ groupNo, favorited: false });
  }

  clearCache(): void {
    this.cacheGeneration += 1;
    this.favoriteSnapshot = undefined;
    this.listPromise = undefined;
  }

  private checkOwner(): void {
    const uid = ZRApp.loginInfo.uid;
    if (uid === this.cacheOwnerUid) return;
    this.cacheOwnerUid = uid;
    this.clearCache();
  }

  private request(): Promise<HallFavoriteGroup[]> {
    const generation = this.cacheGeneration;
    const request = ZRApp.apiClient
      .get<{ items?: unknown } | undefined>('hall/favorite-groups')
      .then((reply) => {
        const favorites = listOf(reply?.items)
          .map(toFavorite)
          .filter((favorite) => favorite !== undefined);
        if (generation === this.cacheGeneration) this.favoriteSnapshot = favorites;
        return favorites;
      })
      .finally(() => {
        if (this.listPromise === request) this.listPromise = undefined;
      });
    return request;
  }
}

function pathOf(groupNo: string): string {
  return `hall/favorite-groups/${encodeURIComponent(groupNo)}`;
}

function without(favorites: HallFavoriteGroup[], groupNo: string): HallFavoriteGroup[] {
  return favorites.filter((favorite) => favorite.groupNo !== groupNo);
}

function toFavorite(value: unknown): HallFavoriteGroup | undefined {
  const json = recordOf(value);
  const groupNo = textOf(json.group_no).trim();
  if (!groupNo) return undefined;
  return {
    groupNo,
    name: textOf(json.name),
    avatar: textOf(json.avatar),
    favoritedAt: textOf(json.favorited_at),
  };
}
