/*
 * Lets the user search the favourites, choose one and send it into the conversation given to the
 * constructor. A new keyword or category goes through load(), which clears the choice and reads
 * anew; select() sets the choice that send() takes. The list is filtered again when shown, so
 * records read before a change don't appear where they don't fit.
 */
import { toast } from '../base/Components/Look/toast';
import type { ConversationContext } from '../base/Service/ConversationContext';
import { LatestRead } from '../base/Service/LatestRead';
import { ProviderListener } from '../base/Service/Provider';
import { ZRApp } from '../base/Service/ZRApp';
import { loadFavorites } from './loader';
import {
  type FavoriteRecord,
  favoriteItemKey,
  favoritesQuery,
  isFavoriteSendable,
  shownFavorites,
} from './records';
import { favoriteToMessageContent, markFavoriteUsed } from './sending';

/** The choice of one favourite, which goes into the open conversation. */
export class SendFavoriteVM extends ProviderListener {
  category = 'all';
  keyword = '';
  selectedKey = '';
  readonly reading = new LatestRead(() => this.notifyListener());
  private data: FavoriteRecord[] = [];

  constructor(
    private readonly context: ConversationContext,
    private readonly close: () => void,
  ) {
    super();
  }

  get shown(): FavoriteRecord[] {
    return shownFavorites(this.data, this.category, this.keyword);
  }

  /** There is something, but none of it was used lately. */
  get hasNoRecent(): boolean {
    return this.category === 'recent' && this.data.length > 0;
  }

  get selected(): FavoriteRecord | undefined {
    return this.data.find((record) => favoriteItemKey(record) === this.selectedKey);
  }

  override didMount(): void {
    this.load();
  }

  override didUnMount(): void {
    this.reading.drop();
  }

  search(keyword: string): void {
    this.keyword = keyword;
    this.load();
  }

  show(category: string): void {
    if (category === this.category) return;
    this.category = category;
    this.load();
  }

  select(record: FavoriteRecord): void {
    // A record that can't be sent is not chosen, and an earlier choice stays.
    if (!isFavoriteSendable(record)) return;
    this.selectedKey = favoriteItemKey(record);
    this.notifyListener();
  }

  async load(): Promise<void> {
    // The choice goes before the read starts, or send() could still send a record that the new
    // search no longer shows.
    this.selectedKey = '';
    const query = favoritesQuery(this.category, this.keyword);
    const { reading } = this;
    await reading.run(
      () => loadFavorites(ZRApp.dataSource.commonDataSource, query),
      ({ items }) => {
        // Just the items of this one reply are used; its cursor is left aside.
        this.data = items;
      },
      '收藏加载失败',
    );
    if (reading.error) toast.error(reading.error);
  }

  send(): void {
    const { selected } = this;
    if (!selected) return;
    const content = favoriteToMessageContent(selected);
    if (!content) {
      // The choice stays open here, so the user can take another favourite.
      toast.error('当前客户端未加载此收藏类型，暂时无法发送');
      return;
    }
    // The row in the chat tells what else may become of it: offline it waits there.
    this.context.startSending(content).acknowledged?.then(
      () => toast.success('收藏已发送'),
      () => {},
    );
    // Neither step waits for the acknowledgement, so its message may come after the closing.
    markFavoriteUsed(selected);
    this.close();
  }
}
