/*
 * Keeps the state of the emoji panel and loads what its tabs show. Mounting asks for the user's
 * sticker sets unless some are known, and selecting a tab loads its stickers or the store. Adding
 * a set updates the store's list and then fetches the user's sets anew. The sets are shared by all
 * instances through the module, while the selection and the other lists belong to one instance;
 * notifyListener() tells the view about changes.
 */
import { EndpointID } from '../../Service/Const';
import type { Sticker, StickerCategory, StickerStoreItem } from '../../Service/DataSource/DataSource';
import type { DefaultEmojiService, Emoji } from '../../Service/EmojiService';
import { ProviderListener } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { logFailure } from '../../Utils/Failure';

export const EMOJI_TAB = 'emoji';
/** No sticker category can be called that. */
export const STORE_TAB = ' store';

/** The sticker sets that the user has added. Every chat's panel shows them, so they are kept with the page. */
let categories: StickerCategory[] = [];

/**
 * Turns a missing or malformed reply into an empty list, so that the views can go through it
 * without a check.
 */
const listOf = <Item>(reply: Item[] | undefined): Item[] => (Array.isArray(reply) ? reply : []);

export class EmojiPanelVM extends ProviderListener {
  readonly emojis: Emoji[] =
    ZRApp.endpointManager.invoke<DefaultEmojiService>(EndpointID.emojiService)?.getAllEmoji() ?? [];
  /** The selected tab: one of the two above, or a sticker category. */
  category = EMOJI_TAB;
  /** Of the category that was loaded last. */
  stickers: Sticker[] = [];
  storeItems: StickerStoreItem[] = [];
  storeLoading = false;
  storeError = '';
  /** The set that is being added; one at a time. */
  addingCategory = '';
  private gone = false;

  /**
   * Reads the shared list each time, so sets that one panel has loaded are there for every other
   * panel at its next drawing.
   */
  get categories(): StickerCategory[] {
    return categories;
  }

  override didMount(): void {
    this.loadCategories(false);
  }

  override didUnMount(): void {
    this.gone = true;
  }

  select(category: string): void {
    // Set before the loading starts: the tab reacts at once, and loadStickers() compares its late
    // reply with this value.
    this.category = category;
    this.notifyListener();
    if (category === STORE_TAB) this.loadStore();
    else if (category !== EMOJI_TAB) this.loadStickers(category);
  }

  async addCategory(category: string): Promise<void> {
    // An empty addingCategory means that nothing is being added, so both outcomes below must clear
    // it, or no further set could be added.
    if (!category || this.addingCategory) return;
    this.change({ addingCategory: category, storeError: '' });
    try {
      await ZRApp.dataSource.commonDataSource.addStickerCategory(category);
      // Marks the set in a copy of the list, which spares another request for the store.
      const storeItems = this.storeItems.map((item) =>
        item.category === category ? { ...item, status: 1 } : item,
      );
      this.change({ addingCategory: '', storeItems });
      // loadCategories() handles its own failure, so a set that was added is not reported as
      // failed when only the reload goes wrong.
      if (!this.gone) await this.loadCategories(true);
    } catch (failure) {
      logFailure('表情包添加失败', failure);
      this.change({ addingCategory: '', storeError: '表情包添加失败，请稍后重试' });
    }
  }

  private async loadCategories(forced: boolean): Promise<void> {
    // An empty list counts as not loaded: a user without sets causes a request at each mounting.
    // After an addition the list is out of date, hence the forced reload.
    if (categories.length > 0 && !forced) return;
    try {
      categories = listOf(await ZRApp.dataSource.commonDataSource.userStickerCategory());
      this.notifyListener();
    } catch (failure) {
      logFailure('表情包列表加载失败', failure);
      this.change({ storeError: '表情包列表加载失败' });
    }
  }

  private async loadStickers(category: string): Promise<void> {
    try {
      const reply = await ZRApp.dataSource.commonDataSource.getStickers(category);
      // Meanwhile another tab may have been selected.
      if (this.category === category) this.change({ stickers: listOf(reply?.list) });
    } catch (failure) {
      logFailure('表情加载失败', failure);
    }
  }

  private async loadStore(): Promise<void> {
    // Selecting the store again while it loads relies on the request under way; once that has
    // ended, each selection loads it afresh.
    if (this.storeLoading) return;
    this.change({ storeLoading: true, storeError: '' });
    try {
      const storeItems = listOf(await ZRApp.dataSource.commonDataSource.stickerStore(1, 100));
      this.change({ storeLoading: false, storeItems });
    } catch (failure) {
      logFailure('表情商店加载失败', failure);
      this.change({ storeLoading: false, storeError: '表情商店加载失败，请稍后重试' });
    }
  }

  /**
   * Takes only fields that loading and adding change. The category is left out because select()
   * sets it.
   */
  private change(
    state: Partial<
      Pick<EmojiPanelVM, 'stickers' | 'storeItems' | 'storeLoading' | 'storeError' | 'addingCategory'>
    >,
  ): void {
    // All fields are set before the single notification, so the view never sees, say, storeLoading
    // false with the new items still to come.
    Object.assign(this, state);
    this.notifyListener();
  }
}
