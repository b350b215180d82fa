import { toast } from '../../base/Components/Look/toast';
import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import type { WalletApiClient } from '../api/WalletApiClient';
import { isRechargeOrderPending } from '../model/order';
import type { RechargeChannel, RechargeSKUList, WalletOverview } from '../model/records';
import { type RechargeSelection, rechargeSelectionKey } from '../model/selection';
import type { WalletAccountStore } from '../state/WalletAccountStore';
import type {
  RechargeIntent,
  WalletRechargeSession,
  WalletRechargeSnapshot,
} from '../state/WalletRechargeSession';

/** What the wallet page shows, and what its controls do. */
export class WalletPageVM extends ProviderListener {
  tiers?: RechargeSKUList;
  selection?: RechargeSelection;
  channel: RechargeChannel = 'wechat';
  /** Chosen, but the agreement has to be accepted before it is ordered. */
  waiting?: RechargeSelection;
  readonly reading = new LatestRead(() => this.notifyListener());
  private agreed = false;
  /** Something else was chosen while an order was being made: it's ordered as soon as that is done. */
  private isPostponed = false;
  private stops: (() => void)[] = [];

  constructor(
    private readonly repository: WalletApiClient,
    private readonly account: WalletAccountStore,
    private readonly session: WalletRechargeSession,
  ) {
    super();
  }

  override didMount(): void {
    this.stops = [
      this.account.subscribe(() => this.notifyListener()),
      this.session.subscribe(this.followRecharge),
      () => window.removeEventListener('focus', this.readBalance),
    ];
    // Another window may have spent coins meanwhile.
    window.addEventListener('focus', this.readBalance);
    this.load();
    this.followRecharge();
    this.session.restore();
  }

  override didUnMount(): void {
    for (const stop of this.stops) stop();
    this.reading.drop();
  }

  get overview(): WalletOverview | undefined {
    return this.account.getSnapshot();
  }

  get recharge(): WalletRechargeSnapshot {
    return this.session.getSnapshot();
  }

  get isReady(): boolean {
    return !!this.overview && !!this.tiers && !this.reading.error;
  }

  get isEnabled(): boolean {
    return this.overview?.recharge_enabled === true && this.tiers?.recharge_enabled === true;
  }

  /** The attempt that is open is about what is chosen now. */
  get isAttemptChosen(): boolean {
    const { intent } = this.recharge;
    const { selection, channel } = this;
    if (!selection || intent?.channel !== channel) return false;
    return selection.kind === 'sku'
      ? selection.sku.sku_no === intent.skuNo
      : selection.amount === intent.customAmount;
  }

  readonly load = () =>
    this.reading.run(
      () => Promise.all([this.account.refresh(), this.repository.listRechargeSKUs()]),
      ([, tiers]) => {
        this.tiers = { ...tiers, items: tiers.items.toSorted((a, b) => a.sort_order - b.sort_order) };
        this.takeIntent();
      },
      '钱包数据加载失败',
    );

  choose(selection: RechargeSelection): void {
    const { agreement } = this.overview ?? {};
    this.selection = selection;
    if (this.isEnabled && agreement?.need_ack && !this.agreed) this.waiting = selection;
    else this.order();
    this.notifyListener();
  }

  agree(): void {
    this.agreed = true;
    this.waiting = undefined;
    this.order();
    this.notifyListener();
  }

  decline(): void {
    this.waiting = undefined;
    this.notifyListener();
  }

  pay(channel: RechargeChannel): void {
    if (channel === this.channel) return;
    this.channel = channel;
    if (!this.waiting) this.order();
    this.notifyListener();
  }

  /** A new order in place of one that has ended. */
  orderAnew(): void {
    this.order(true);
  }

  /** Goes on with the attempt that is open, if it is this one or may still have made an order. */
  retry(): void {
    const { intent, order } = this.recharge;
    if (intent && !order) this.select(intent);
    if (intent && (!order || this.isAttemptChosen)) this.session.retry();
    else this.order();
  }

  private readonly readBalance = () => {
    this.account.refresh().catch(() => {});
  };

  private order(forceNewRequestId = false): void {
    const { selection, channel } = this;
    if (!selection || !this.isEnabled) return;
    const bought =
      selection.kind === 'sku' ? { skuNo: selection.sku.sku_no } : { customAmount: selection.amount };
    const agreementVersion = this.overview?.agreement?.version;
    const key = rechargeSelectionKey(selection, channel);
    const { loading, intent } = this.recharge;
    this.isPostponed = loading && intent?.key !== key;
    if (loading) return;
    this.session.start({ key, channel, ...bought, agreementVersion }, forceNewRequestId);
  }

  /** An attempt of an earlier visit, or one that began in another screen, shows what it is about. */
  private takeIntent(): void {
    const { intent } = this.recharge;
    if (intent && !this.selection && this.tiers) this.select(intent);
  }

  private select({ skuNo, customAmount, channel }: RechargeIntent): void {
    const sku = this.tiers?.items.find(({ sku_no }) => sku_no === skuNo);
    if (sku) this.selection = { kind: 'sku', sku };
    else if (customAmount) this.selection = { kind: 'custom', amount: customAmount };
    this.channel = channel;
  }

  private readonly followRecharge = () => {
    const { order, terminalNotified, loading } = this.recharge;
    if (order && !isRechargeOrderPending(order) && !terminalNotified) {
      // First, since this calls here again.
      this.session.markTerminalNotified();
      if (order.status === 'paid') toast.success('支付成功，CV币已到账');
    }
    this.takeIntent();
    if (this.isPostponed && !loading) {
      this.isPostponed = false;
      // Once the session is done with telling.
      queueMicrotask(() => this.order());
    }
    this.notifyListener();
  };
}
