import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import type { WalletAccountStore } from '../../cywallet/state/WalletAccountStore';
import type { DecorationApiClient } from '../api/DecorationApiClient';
import type {
  DecorationCapabilities,
  DecorationCategory,
  DecorationEquippedEntry,
  DecorationEquippedState,
  DecorationItem,
  DecorationQuote,
  DecorationRedemption,
  DecorationSku,
} from '../api/records';
import { decorationOperationFor, isDecorationSkuRedeemable } from '../api/terms';
import {
  DECORATION_PUBLIC_REVISION,
  DECORATION_STATE_CHANGED,
  notifyDecorationStateChanged,
} from '../appearance/current';
import { type RedemptionJournal, type RedemptionSnapshot, UNSAVED } from './RedemptionJournal';

export type CentreView = 'all' | 'bag' | 'invalid';
export type CentreDialog = 'preview' | 'success' | 'insufficient' | 'recharge';

const PAGE = 50;
const SOONEST_RELOAD = 30_000;
const LATEST_RELOAD = 300_000;
const LOAD_FAILED = '装扮目录暂时无法加载，请稍后重试';

/** What the decoration centre shows, and what its controls do. */
export class DecorationCentreVM extends ProviderListener {
  category: DecorationCategory = 'normal_queue';
  view: CentreView = 'all';
  keyword = '';
  items: DecorationItem[] = [];
  nextCursor?: string;
  quote?: DecorationQuote;
  /** The term whose price is being asked for. */
  quotingSku?: string;
  message = '';
  /** What is there is being read again, which needs no word. */
  isReloading = false;
  dialog?: CentreDialog;
  successItem?: DecorationItem;
  /** Chosen in the notice that the coins don't suffice. */
  rechargeTier?: string;
  readonly list = new LatestRead(() => this.notifyListener());
  readonly wearing = new LatestRead(() => this.notifyListener());

  private readonly details = new LatestRead();
  private selectedID?: string;
  /** The term that the user last asked a price for. It outlives the price, which every reload drops. */
  private chosen?: { item_id: string; sku_id: string };
  private capabilities?: DecorationCapabilities;
  private state?: DecorationEquippedState;
  /** How far this device's clock is behind the service's, in milliseconds. */
  private clockLag = 0;
  /** What is worn is being changed. */
  private isChanging = false;
  /** Raised by all that makes the answer to an earlier press meaningless. */
  private action = 0;
  private isHere = false;
  private timer?: ReturnType<typeof setTimeout>;
  private stops: (() => void)[] = [];

  constructor(
    private readonly repository: DecorationApiClient,
    private readonly account: WalletAccountStore,
    private readonly journal: RedemptionJournal,
  ) {
    super();
  }

  override didMount(): void {
    this.isHere = true;
    const redraw = () => this.notifyListener();
    this.stops = [
      this.account.subscribe(redraw),
      this.journal.subscribe(redraw),
      ...[DECORATION_STATE_CHANGED, DECORATION_PUBLIC_REVISION, 'focus', 'pageshow'].map((event) => {
        window.addEventListener(event, this.reloadSoon);
        return () => window.removeEventListener(event, this.reloadSoon);
      }),
    ];
    document.addEventListener('visibilitychange', this.reloadSoon);
    this.readBalance();
    this.load(true);
    this.readWorn();
    this.tellOutcome(this.journal.recover());
  }

  override didUnMount(): void {
    this.isHere = false;
    this.action += 1;
    for (const stop of this.stops) stop();
    document.removeEventListener('visibilitychange', this.reloadSoon);
    clearTimeout(this.timer);
    for (const read of [this.list, this.wearing, this.details]) read.drop();
  }

  get balance(): string {
    return this.account.getSnapshot()?.balance ?? '--';
  }

  get redemption(): DecorationRedemption | undefined {
    return this.journal.getSnapshot().result;
  }

  /** Coins or what is worn are changing: nothing else may begin. */
  get isBusy(): boolean {
    return this.isChanging || this.journal.getSnapshot().loading;
  }

  get selected(): DecorationItem | undefined {
    return this.items.find(({ item_id }) => item_id === this.selectedID);
  }

  /** Those on offer, in their order. */
  get terms(): DecorationSku[] {
    const enabled = this.selected?.skus.filter((sku) => sku.enabled) ?? [];
    return enabled.sort((a, b) => a.sort_order - b.sort_order);
  }

  get canPurchase(): boolean {
    const entry = this.capabilities?.categories.find(({ category }) => category === this.category);
    return entry?.can_purchase === true && this.selected?.can_purchase === true;
  }

  /** What the user has chosen for the selected item, also when it can't be had any more. */
  get chosenSku(): string | undefined {
    return this.chosen?.item_id === this.selectedID ? this.chosen?.sku_id : undefined;
  }

  /** What the main button asks a price for: never another term than the chosen one. */
  get nextTerm(): DecorationSku | undefined {
    const { chosenSku } = this;
    return this.terms.find((sku) => this.canRedeem(sku) && (!chosenSku || sku.sku_id === chosenSku));
  }

  canRedeem(sku: DecorationSku): boolean {
    return !!this.selected && this.canPurchase && isDecorationSkuRedeemable(this.selected, sku);
  }

  /** What is worn in the open category. */
  get equipped(): DecorationEquippedEntry | undefined {
    return this.state?.items.find(({ category }) => category === this.category);
  }

  get wornItemID(): string | undefined {
    const { item, entitlement_id } = this.equipped ?? {};
    if (!entitlement_id) return undefined;
    const owned = this.items.find(({ entitlement }) => entitlement?.entitlement_id === entitlement_id);
    return item?.item_id ?? owned?.item_id;
  }

  get isWearingSelected(): boolean {
    const held = this.selected?.entitlement?.entitlement_id;
    return held !== undefined && held === this.equipped?.entitlement_id;
  }

  get canWear(): boolean {
    const { entitlement, allowed_actions } = this.selected ?? {};
    const action = this.isWearingSelected ? 'unequip' : 'equip';
    return entitlement?.state === 'active' && (allowed_actions?.includes(action) ?? true);
  }

  show(category: DecorationCategory, view = this.view): void {
    if (category === this.category && view === this.view) return;
    this.category = category;
    this.view = view;
    this.load(true);
    this.readWorn();
  }

  /** A word of the input method is looked for once it is finished. */
  search(keyword: string, isComposing = false): void {
    this.keyword = keyword;
    if (isComposing) this.notifyListener();
    else this.load(true);
  }

  select({ item_id }: DecorationItem): void {
    if (item_id !== this.selectedID) this.chosen = undefined;
    this.selectedID = item_id;
    this.dropQuote();
    this.readDetails();
    this.notifyListener();
  }

  open(dialog: CentreDialog): void {
    this.dialog = dialog;
    this.notifyListener();
  }

  /** Everything that is shown may be out of date. */
  readonly reload = () => {
    this.readBalance();
    this.load(false);
    this.readWorn();
    this.readDetails();
    this.arm();
  };

  /** Also after a failure. */
  loadMore(): void {
    const cursor = this.nextCursor;
    if (!cursor || this.list.loading) return;
    this.isReloading = false;
    this.list.run(
      () => this.readPage(cursor),
      (page) => {
        const known = new Map(this.items.map((item) => [item.item_id, item]));
        for (const item of page.items) known.set(item.item_id, item);
        this.items = [...known.values()];
        this.nextCursor = page.next_cursor === cursor ? undefined : page.next_cursor;
      },
      () => '加载更多失败，请重试。',
    );
  }

  /** Only a failed list can be read again by itself; a failed page has its own button. */
  get hasNoList(): boolean {
    return this.list.error === LOAD_FAILED;
  }

  async askPrice(sku: DecorationSku): Promise<void> {
    const item = this.selected;
    if (!item || this.quotingSku || !this.canRedeem(sku)) return;
    const { item_id } = item;
    const asked = { item_id, sku_id: sku.sku_id, operation: decorationOperationFor(item, sku) };
    this.dropQuote();
    const { action } = this;
    this.chosen = { item_id, sku_id: sku.sku_id };
    this.quotingSku = sku.sku_id;
    this.notifyListener();
    // What was charged for last may be this very item, and then it's here already.
    if (await this.tellOutcome(this.journal.settle())) return;
    if (action !== this.action) return;
    let outcome: { quote?: DecorationQuote; message?: string } = {};
    try {
      const intent = this.journal.begin(asked);
      const isOther =
        intent.item_id !== item_id || intent.sku_id !== asked.sku_id || intent.operation !== asked.operation;
      if (isOther) outcome = { message: '已有一笔兑换尚未确认，请重试原兑换，或十分钟后再试。' };
    } catch (failure) {
      outcome = { message: (failure as Error).message };
    }
    if (!outcome.message) {
      outcome = await this.repository.createQuote(asked).then(
        (quote) => ({ quote }),
        () => ({ message: '报价已过期，请重新选择兑换方案。' }),
      );
    }
    if (action !== this.action) return;
    const { quote, message } = outcome;
    if (quote?.sku_id === asked.sku_id && quote.operation === asked.operation) this.quote = quote;
    this.quotingSku = undefined;
    this.message = message ?? '';
    this.notifyListener();
  }

  async confirm(): Promise<void> {
    const { quote, selected: item } = this;
    if (!quote || quote.item_id !== item?.item_id) return;
    const result = await this.journal.confirm(quote);
    if (!this.isHere) {
      // Other pages show the balance, too.
      if (result?.status === 'succeeded') this.readBalance();
      return;
    }
    const { error, intent } = this.journal.getSnapshot();
    if (result?.status === 'succeeded') {
      this.celebrate(item);
    } else if (result?.reason_code === 'INSUFFICIENT_BALANCE') {
      // That outcome stands for good: with more coins it takes another quote.
      this.quote = undefined;
      this.dialog = 'insufficient';
    } else if (error instanceof Error && error.message === UNSAVED) {
      this.message = UNSAVED;
    } else if (error && intent) {
      this.message = '兑换结果尚未确认，请重试原请求。';
    } else if (error) {
      this.quote = undefined;
      this.message = '报价已失效，未扣款。请重新选择方案并确认。';
    }
    this.notifyListener();
  }

  /** Wears the selected item, or takes it off. */
  async toggleWorn(): Promise<void> {
    const { selected, equipped, category } = this;
    const held = selected?.entitlement?.entitlement_id;
    if (!held || !equipped || this.isBusy) return;
    this.dropQuote();
    const { action } = this;
    const entitlementID = this.isWearingSelected ? null : held;
    await this.changeWorn(async () => {
      try {
        await this.wear(category, equipped.version, entitlementID);
      } catch (failure) {
        if (action !== this.action) return;
        const hasMoved = (failure as { status?: number }).status === 409;
        if (hasMoved) this.reload();
        this.message = hasMoved ? '佩戴状态已变化，已刷新当前状态。' : '佩戴操作未完成，请重试。';
      }
    });
  }

  /** Wears what has just been redeemed. */
  async wearRedeemed(): Promise<void> {
    const { entitlement } = this.redemption ?? {};
    if (!entitlement || this.isBusy) return;
    const { category, entitlement_id } = entitlement;
    await this.changeWorn(async () => {
      try {
        const entry = await this.readEntry(category);
        if (!entry) throw new Error('Nothing is known of this category');
        await this.wear(category, entry.version, entitlement_id);
      } catch {
        this.message = '权益已发放，但佩戴未完成。可在背包中重试。';
      }
    });
    this.closeDialog();
  }

  closeDialog(): void {
    this.dialog = undefined;
    this.rechargeTier = undefined;
    if (this.redemption?.status === 'succeeded') {
      this.journal.dismissSucceeded();
      this.quote = undefined;
    }
    this.notifyListener();
  }

  recharge(tier?: string): void {
    this.rechargeTier = tier;
    this.open('recharge');
  }

  /** The coins have arrived; the price has to be asked for anew. */
  finishRecharge(): void {
    this.reload();
    this.message = '充值已确认到账，请重新获取报价后再次确认兑换。';
    this.closeDialog();
  }

  /** Whether an attempt whose answer got lost has worked. */
  private async tellOutcome(settling: Promise<RedemptionSnapshot>): Promise<boolean> {
    const { result, intent, error } = await settling;
    if (!this.isHere) return false;
    const hasWorked = result?.status === 'succeeded' && intent !== undefined;
    if (hasWorked) {
      const item = await this.repository.getItem(intent.item_id).catch(() => undefined);
      if (this.isHere) this.celebrate(item);
    } else if (error && intent) {
      this.message = '有一笔兑换结果待确认。重新选择原商品方案并确认时，只会重试原请求，不会创建重复订单。';
    } else if (error instanceof Error) {
      this.message = error.message;
    }
    this.notifyListener();
    return hasWorked;
  }

  private celebrate(item: DecorationItem | undefined): void {
    this.successItem = item;
    this.dialog = 'success';
    this.message = '';
    this.reload();
  }

  private readBalance(): void {
    this.account.invalidate();
    this.account.refresh().catch(() => {});
  }

  private async changeWorn(work: () => Promise<void>): Promise<void> {
    this.isChanging = true;
    this.message = '';
    this.notifyListener();
    await work();
    this.isChanging = false;
    this.notifyListener();
  }

  private async readEntry(category: DecorationCategory): Promise<DecorationEquippedEntry | undefined> {
    const { items } = await this.repository.getEquipped();
    return items.find((entry) => entry.category === category);
  }

  private async wear(
    category: DecorationCategory,
    version: string,
    entitlementID: string | null,
  ): Promise<void> {
    const random = Math.random().toString(36).slice(2, 10);
    const request = {
      request_id: `web-decoration-equip-${Date.now().toString(36)}-${random}`,
      expected_version: version,
      entitlement_id: entitlementID,
    };
    const entry = await this.repository.setEquipped(category, request).catch(async (failure) => {
      // Perhaps only the answer got lost.
      const worn = await this.readEntry(category);
      if (worn?.entitlement_id === entitlementID) return worn;
      throw failure;
    });
    const items = this.state?.items.map((each) => (each.category === category ? entry : each));
    if (this.state && items) this.state = { ...this.state, items };
    // This page hears of it, too, and reads anew.
    notifyDecorationStateChanged();
  }

  private dropQuote(): void {
    this.action += 1;
    this.quote = undefined;
    this.quotingSku = undefined;
  }

  /** Another question starts with an empty list; the same one again keeps what is selected, wherever it is now. */
  private load(isNew: boolean): void {
    this.isReloading = !isNew;
    // What was charged for without an answer can be confirmed again, as it was.
    if (isNew || !this.journal.open) this.dropQuote();
    if (isNew) {
      this.message = '';
      this.items = [];
      this.selectedID = undefined;
      this.nextCursor = undefined;
    }
    this.list.run(
      () => Promise.all([this.repository.getCapabilities(), this.readPage()]),
      ([capabilities, page]) => {
        const held = this.selected;
        const isListed = page.items.some(({ item_id }) => item_id === held?.item_id);
        this.capabilities = capabilities;
        this.items = held && !isListed ? [...page.items, held] : page.items;
        this.nextCursor = page.next_cursor;
        this.selectedID = held?.item_id ?? page.items[0]?.item_id;
        if (!held) this.readDetails();
        this.arm();
      },
      () => LOAD_FAILED,
    );
  }

  private async readPage(cursor?: string): Promise<{ items: DecorationItem[]; next_cursor?: string }> {
    const { category, view } = this;
    const query = { category, keyword: this.keyword.trim() || undefined, cursor, limit: PAGE };
    if (view === 'all') return this.repository.listCatalog(query);
    const state = view === 'bag' ? 'active' : 'invalid';
    const { items, next_cursor } = await this.repository.getInventory({ ...query, state });
    return { items: items.map(({ item, ...account }) => ({ ...item, ...account })), next_cursor };
  }

  private readDetails(): void {
    const id = this.selectedID;
    if (!id) return;
    this.details.refresh(
      () => this.repository.getItem(id),
      (latest) => {
        this.items = this.items.map((item) => (item.item_id === id ? { ...item, ...latest } : item));
        this.arm();
        this.notifyListener();
      },
      '装扮详情读取失败',
    );
  }

  private readWorn(): void {
    this.wearing.run(
      () => this.repository.getEquipped(),
      (state) => {
        this.state = state;
        this.clockLag = Date.parse(state.server_time) - Date.now() || 0;
        this.arm();
      },
      () => '佩戴状态读取失败，请重试。',
    );
  }

  /** Reads anew when something that is shown ends, and now and then in any case. */
  private arm(wait?: number): void {
    const ends = [this.state?.cache_valid_until, this.selected?.entitlement?.expires_at]
      .map((end) => Date.parse(end ?? '') - Date.now() - this.clockLag)
      .filter((left) => !Number.isNaN(left));
    const next = Math.min(LATEST_RELOAD, Math.max(SOONEST_RELOAD, Math.min(...ends)));
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      if (!document.hidden) this.reload();
    }, wait ?? next);
  }

  /** Several events may tell of one return to the page. */
  private readonly reloadSoon = () => {
    if (!document.hidden) this.arm(0);
  };
}
