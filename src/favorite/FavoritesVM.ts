/*
 * Keeps the list behind the favourites page: reads it page by page, holds the choice of several
 * records, and copies, saves, forwards or deletes them. Mounting follows the shared search state,
 * and a change there starts again at the first page through load() and read(). Only read()
 * replaces the data, and it drops chosen keys that are no longer in it. Changes to the choice set
 * the fields first and then call notifyListener(), so that the view draws the new state.
 */
import { toast } from '../base/Components/Look/toast';
import { LatestRead } from '../base/Service/LatestRead';
import { fileAddress } from '../base/Service/openFile';
import { ProviderListener } from '../base/Service/Provider';
import { sendToChats } from '../base/Service/sendToChats';
import { tellNotSent } from '../base/Service/tellNotSent';
import { ZRApp } from '../base/Service/ZRApp';
import { copyText } from '../base/Utils/copyText';
import { logFailure } from '../base/Utils/Failure';
import { saveBlob, saveFile } from '../base/Utils/saveFile';
import type { Channel } from '../im/Channel';
import { loadAllFavorites, loadFavorites } from './loader';
import {
  type FavoriteRecord,
  favoriteFileName,
  favoriteItemKey,
  favoriteKind,
  favoritesQuery,
  favoriteText,
  isFavoriteSendable,
  shownFavorites,
} from './records';
import { favoriteSearchState } from './searchState';
import { favoriteToMessageContent, markFavoriteUsed } from './sending';

/** The favourites of the chosen category, and what is done with them. */
export class FavoritesVM extends ProviderListener {
  data: FavoriteRecord[] = [];
  hasMore = false;
  multiSelect = false;
  selectedKeys = new Set<string>();
  deleting = false;
  readonly reading = new LatestRead(() => this.notifyListener());
  /** The first page is being read. Until then what is known already is shown, as far as it fits. */
  private startsAnew = true;
  private readsMore = false;
  private nextCursor = '';
  /** While the page is there. */
  private stop?: () => void;

  get loading(): boolean {
    // Records already there that fit the search make this false, and so does a failed read,
    // although startsAnew stays true then.
    return this.startsAnew && !this.reading.error && !this.shown.length;
  }

  get loadingMore(): boolean {
    return this.readsMore && this.reading.loading;
  }

  get shown(): FavoriteRecord[] {
    const { category, keyword } = favoriteSearchState.get();
    // Filtered here as well: after a change of search the data is still that of the earlier one,
    // and a service without pages sends everything.
    return shownFavorites(this.data, category, keyword);
  }

  get selected(): FavoriteRecord[] {
    // Comes in the order of the list, not in that of choosing.
    return this.data.filter((record) => this.selectedKeys.has(favoriteItemKey(record)));
  }

  override didMount(): void {
    this.stop = favoriteSearchState.follow(() => this.load());
    this.load();
  }

  override didUnMount(): void {
    this.leave();
  }

  /** The page goes, or has begun to. */
  leave(): void {
    this.stop?.();
    // delete() takes a missing stop as the sign that the page is gone. A second call of leave()
    // finds nothing to stop.
    this.stop = undefined;
    this.reading.drop();
  }

  load(): Promise<boolean> {
    this.startsAnew = true;
    this.hasMore = false;
    return this.read();
  }

  loadMore(): Promise<boolean> {
    // The cursor comes from the last page read. An empty one makes this a read of the first page,
    // which replaces the list instead of adding to it.
    return this.read(this.nextCursor);
  }

  select(record: FavoriteRecord): void {
    this.multiSelect = true;
    this.selectedKeys = new Set([favoriteItemKey(record)]);
    this.notifyListener();
  }

  toggle(record: FavoriteRecord): void {
    const keys = new Set(this.selectedKeys);
    const key = favoriteItemKey(record);
    if (!keys.delete(key)) keys.add(key);
    this.selectedKeys = keys;
    this.notifyListener();
  }

  leaveMultiSelect(): void {
    this.multiSelect = false;
    this.selectedKeys = new Set();
    this.notifyListener();
  }

  copy(record: FavoriteRecord): void {
    const text = favoriteText(record);
    if (!text) {
      toast.error('收藏内容为空，无法复制');
      return;
    }
    copyText(text).then(
      () => toast.success('已复制'),
      () => toast.error('复制失败，请重试'),
    );
  }

  saveAs(record: FavoriteRecord): void {
    const text = favoriteText(record);
    if (!text) {
      toast.error('收藏内容为空，无法另存');
      return;
    }
    // For these kinds the text is the address of a file; other favourites are saved as a text
    // file.
    if (['image', 'video', 'file', 'voice'].includes(favoriteKind(record))) {
      const name = favoriteFileName(record);
      saveFile(fileAddress(text, name), name);
      return;
    }
    saveBlob(new Blob([text], { type: 'text/plain;charset=utf-8' }), '收藏内容.txt');
  }

  /** Lets the user pick chats and sends the favourites to each, one chat after the other. */
  forward(records: FavoriteRecord[]): void {
    if (!records.length) return;
    if (!records.every(isFavoriteSendable)) {
      toast.error('选中的收藏中包含暂不支持转发的类型');
      return;
    }
    ZRApp.shared.baseContext?.showConversationSelect((channels) => this.send(records, channels), '转发收藏');
  }

  async delete(records: FavoriteRecord[]): Promise<void> {
    if (!records.length || this.deleting) return;
    this.deleting = true;
    this.notifyListener();
    let left: FavoriteRecord[] = [];
    // One request after the other. A record without unique_key can't be named to the service and
    // counts as left over.
    for (const record of records) {
      if (!record.unique_key || !(await deleteFavorite(record.unique_key))) left.push(record);
    }
    if (!this.stop) return;
    await this.read();
    // A failed request may have deleted its record all the same, so the leftovers are looked up in
    // the full list. With 3 records and 1 still there, failed is 1 and done is 2, and multi-select
    // stays on.
    if (left.length) left = await stillThere(left);
    this.deleting = false;
    const failed = left.length;
    const done = records.length - failed;
    if (!failed) this.leaveMultiSelect();
    this.notifyListener();
    if (failed) toast.error(done ? `已删除 ${done} 项，${failed} 项删除失败` : '收藏删除失败');
    else toast.success(done > 1 ? `已删除 ${done} 项收藏` : '收藏已删除');
  }

  private send(records: FavoriteRecord[], channels: Channel[]): void {
    if (!channels.length) return;
    // A sendable kind isn't enough, the content must also be buildable here. Checking all of them
    // first means nothing is sent when one fails, and the ! below holds.
    if (!records.every(favoriteToMessageContent)) {
      toast.error('当前客户端未加载此收藏类型');
      return;
    }
    sendToChats(() => records.map((record) => favoriteToMessageContent(record)!), channels).then(
      () => toast.success('收藏已转发'),
      (failure) => tellNotSent(failure, '转发失败，请重试'),
    );
    // Marked and deselected at once, without waiting for the outcome of the sending.
    records.forEach(markFavoriteUsed);
    this.leaveMultiSelect();
  }

  private read(cursor = ''): Promise<boolean> {
    const { category, keyword } = favoriteSearchState.get();
    this.readsMore = !!cursor;
    return this.reading.run(
      () => loadFavorites(ZRApp.dataSource.commonDataSource, favoritesQuery(category, keyword, cursor)),
      ({ items, nextCursor, hasMore }) => {
        // The first record of a key wins and keeps its place: a, b followed by a page of b, c
        // gives a, b, c.
        const byKey = new Map<string, FavoriteRecord>();
        for (const record of cursor ? [...this.data, ...items] : items) {
          const key = favoriteItemKey(record);
          if (!byKey.has(key)) byKey.set(key, record);
        }
        this.data = [...byKey.values()];
        this.selectedKeys = new Set([...this.selectedKeys].filter((key) => byKey.has(key)));
        this.nextCursor = nextCursor;
        this.hasMore = hasMore;
        this.startsAnew = false;
      },
      '收藏加载失败',
    );
  }
}

/** Perhaps only an answer got lost. */
async function stillThere(records: FavoriteRecord[]): Promise<FavoriteRecord[]> {
  try {
    const keys = new Set((await loadAllFavorites(ZRApp.dataSource.commonDataSource)).map(favoriteItemKey));
    return records.filter((record) => keys.has(favoriteItemKey(record)));
  } catch {
    // Without the list nothing proves a deletion, so all of them count as failed.
    return records;
  }
}

/**
 * Turns a failure into false, so that one refused record doesn't end the loop in delete().
 */
async function deleteFavorite(key: string): Promise<boolean> {
  try {
    await ZRApp.dataSource.commonDataSource.favoritiesDelete(key);
    return true;
  } catch (failure) {
    logFailure('收藏删除失败', failure);
    return false;
  }
}
