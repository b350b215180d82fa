/*
 * Takes a purchase from its first request to its final status, and keeps what is known in one
 * snapshot that listeners are told about. A start writes the attempt to storage, sends it and then
 * polls while the order is pending; after a reload, restore reads the attempt back and asks for
 * its order by request id. New work raises a shared sequence number, and answers that belong to an
 * older number, another account or a disposed session are dropped. Call restore before the first
 * start, or an unfinished attempt in storage goes unnoticed and is written over.
 */
import type { StorageService } from '../../base/Utils/StorageService';
import { Listeners } from '../../im/Listeners';
import type { WalletApiClient } from '../api/WalletApiClient';
import { WalletApiError } from '../api/WalletApiError';
import { isRechargeOrderPending } from '../model/order';
import type { RechargeChannel, RechargeOrder } from '../model/records';
import { createWalletRequestId } from '../model/requestId';

/** What is bought, and how it's paid. Two starts with the same key are the same attempt. */
export interface RechargeInput {
  key: string;
  channel: RechargeChannel;
  skuNo?: string;
  customAmount?: string;
  agreementVersion?: string;
}

/** One attempt, as it stands in the journal. */
export interface RechargeIntent extends RechargeInput {
  requestId: string;
  createdAt: string;
}

/**
 * Replaced as a whole on a change and not altered in place, so a listener can compare references.
 */
export interface WalletRechargeSnapshot {
  readonly intent?: RechargeIntent;
  readonly order?: RechargeOrder;
  /** An order is being made, closed or looked up. */
  readonly loading: boolean;
  readonly error?: WalletApiError;
  /** The user has been told how the order ended. */
  readonly terminalNotified: boolean;
}

export interface RechargeSessionOptions {
  repository: Pick<
    WalletApiClient,
    'createRechargeOrder' | 'cancelRechargeOrder' | 'getRechargeOrder' | 'getRechargeOrderByRequestId'
  >;
  getAccountUID: () => string;
  storage: Pick<StorageService, 'getItem' | 'setItem' | 'removeItem'>;
  /** The coins have arrived, whatever screen is open by then. */
  onPaid?: () => void;
}

/**
 * The wait before the next look at a pending order: 3 seconds with the page visible, 15 while it
 * is hidden, 8 after a look that failed.
 */
const POLL_MS = 3000;
const HIDDEN_POLL_MS = 15_000;
const RETRY_POLL_MS = 8000;

const idle: WalletRechargeSnapshot = { loading: false, terminalNotified: false };

/**
 * One record per account, so that a change of account neither shows nor overwrites another's
 * attempt.
 */
export const walletRechargeSessionKey = (uid: string): string => `wallet:recharge-session:${uid}`;

const unreadable = () =>
  new WalletApiError(
    0,
    'WALLET_RECOVERY_UNREADABLE',
    '无法读取原充值恢复信息，请恢复本地存储后刷新页面；未创建新订单。',
  );
const recoveryRequired = () =>
  new WalletApiError(
    409,
    'WALLET_RECOVERY_REQUIRED',
    '原充值结果尚未确认，请先恢复原订单，不能新建另一笔充值。',
  );
const closeUnconfirmed = () =>
  new WalletApiError(409, 'WALLET_CLOSE_UNCONFIRMED', '原订单关单尚未确认，请先核对原订单状态。');
const storageUnavailable = () =>
  new WalletApiError(
    0,
    'WALLET_STORAGE_UNAVAILABLE',
    '无法保存充值恢复信息，本次未发送充值请求，请允许本地存储后重试。',
  );

/**
 * Drives one purchase of coins at a time. Every attempt is written to a journal before its request leaves, so
 * that an answer that was lost is looked up by the attempt's id, and never paid for a second time.
 */
export class WalletRechargeSession {
  private readonly listeners = new Listeners<[]>();
  private snapshot = idle;
  private accountUID: string;
  /** Raised by all that begins anew; answers to what came before no longer count. */
  private sequence = 0;
  private timer?: ReturnType<typeof setTimeout>;
  /**
   * The sequence whose poll is on its way. A poll left over from an older sequence doesn't hold up
   * a new one.
   */
  private polling?: number;
  /** There is a record that nobody can read, so no order is made that may be a second one. */
  private isBlocked = false;
  private disposed = false;

  constructor(private readonly options: RechargeSessionOptions) {
    this.accountUID = options.getAccountUID();
    document.addEventListener('visibilitychange', this.followPage);
  }

  /**
   * Can tell listeners as a side effect, when the account has changed since the last call.
   */
  getSnapshot(): WalletRechargeSnapshot {
    this.followAccount();
    return this.snapshot;
  }

  readonly subscribe = (listener: () => void): (() => void) => this.listeners.add(listener);

  /** Looks up what an earlier page has left unfinished. */
  async restore(): Promise<WalletRechargeSnapshot> {
    this.followAccount();
    // An attempt already in memory wins over the stored one. Without an account there is no record
    // to look for.
    if (this.disposed || this.snapshot.intent || !this.accountUID) return this.snapshot;
    try {
      const record = readRecord(this.options.storage.getItem(walletRechargeSessionKey(this.accountUID)));
      if (record) {
        // The record gives back the attempt but no order, so the order has to be fetched before
        // polling can go on.
        this.change({ ...idle, ...record });
        await this.recoverByRequestID();
      }
    } catch {
      // Stays set until the account changes, and start gives nothing while it is.
      this.isBlocked = true;
      this.change({ ...this.snapshot, error: unreadable() });
    }
    return this.snapshot;
  }

  /** Gives the order, or nothing when none was made; why stands in the snapshot. */
  async start(input: RechargeInput, forceNewRequestId = false): Promise<RechargeOrder | undefined> {
    this.followAccount();
    const { intent, order, loading, terminalNotified } = this.snapshot;
    if (this.disposed || this.isBlocked || loading) return undefined;
    const isSame = !forceNewRequestId && intent?.key === input.key;
    // The old request id is used again while its order is unknown or pending. Once the order has
    // ended, the same key gets a new id, as does a forced start.
    const isReused = isSame && (!order || isRechargeOrderPending(order));
    // The earlier request may have made an order whose answer was lost. A different purchase has
    // to wait until that is cleared up.
    if (intent && !order && !isReused) {
      this.change({ ...this.snapshot, error: recoveryRequired() });
      return undefined;
    }
    // A pending order is closed before another is made, so that the user can't pay both.
    if (!isReused && isRechargeOrderPending(order) && !(await this.close(order))) return undefined;

    const { key, channel, skuNo, customAmount, agreementVersion } = input;
    const attempt: RechargeIntent =
      isReused && intent
        ? intent
        : {
            key,
            requestId: createWalletRequestId(),
            channel,
            skuNo,
            customAmount,
            agreementVersion,
            createdAt: new Date().toISOString(),
          };
    // Comes after the close, which raised the sequence itself and would have made an earlier check
    // out of date.
    const isCurrent = this.begin();
    // Set without telling anyone yet, because persist writes what the snapshot holds.
    this.snapshot = isReused
      ? { intent: attempt, order, loading: true, terminalNotified }
      : { ...idle, intent: attempt, loading: true };
    // Without a stored record a lost answer could not be looked up after a reload, so nothing is
    // sent.
    if (!this.persist(true)) {
      this.settle({ error: storageUnavailable() });
      return undefined;
    }
    this.listeners.tell();
    try {
      const created = await this.options.repository.createRechargeOrder({
        request_id: attempt.requestId,
        channel: attempt.channel,
        sku_no: attempt.skuNo,
        custom_amount: attempt.customAmount,
        agreement_version: attempt.agreementVersion,
      });
      // The account or the attempt may have changed during the wait, and this order must not land
      // in the new snapshot.
      if (!isCurrent()) return undefined;
      this.settle({ order: created });
      return created;
    } catch (failure) {
      if (!isCurrent()) return undefined;
      const error = WalletApiError.from(failure);
      // A refusal means that no order was made, so the attempt can go. After other failures it is
      // kept, since the order may exist all the same.
      if (error.isRefusal && !this.snapshot.order) this.forget(error);
      else this.settle({ error });
      return undefined;
    }
  }

  /** The same attempt once more. */
  async retry(): Promise<RechargeOrder | undefined> {
    const { intent } = this.getSnapshot();
    // The intent carries its own key, so start takes it for the same attempt and sends the same
    // request id while the order is unknown or pending.
    return intent && this.start(intent);
  }

  markTerminalNotified(): void {
    this.followAccount();
    const { order, terminalNotified } = this.snapshot;
    // Does nothing for an order that is missing, pending or already marked, so it can be called
    // repeatedly.
    if (this.disposed || !order || isRechargeOrderPending(order) || terminalNotified) return;
    this.snapshot = { ...this.snapshot, terminalNotified: true };
    this.persist();
    this.listeners.tell();
  }

  async recoverByRequestID(): Promise<void> {
    const { intent } = this.snapshot;
    if (this.disposed || !intent) return;
    const isCurrent = this.begin();
    this.change({ ...this.snapshot, loading: true, error: undefined });
    try {
      const order = await this.options.repository.getRechargeOrderByRequestId(intent.requestId);
      // The stored mark survives a reload, which keeps the user from being told twice, but it is
      // dropped if the order turns out to be pending.
      const terminalNotified = this.snapshot.terminalNotified && !isRechargeOrderPending(order);
      if (isCurrent()) this.settle({ order, terminalNotified });
    } catch (failure) {
      if (isCurrent()) this.settle({ error: WalletApiError.from(failure) });
    }
  }

  /** Asks how the pending order stands. */
  async pollNow(): Promise<void> {
    const { order } = this.snapshot;
    // One look at a time for a sequence: the timer and a return to the page may both ask.
    if (this.disposed || !isRechargeOrderPending(order) || this.polling === this.sequence) return;
    const { sequence } = this;
    const isCurrent = this.currentAt(sequence);
    this.polling = sequence;
    clearTimeout(this.timer);
    const outcome = await this.options.repository.getRechargeOrder(order.order_no).then(
      (latest) => ({ order: latest }),
      (failure) => ({ error: WalletApiError.from(failure) }),
    );
    // A newer poll may have put its own number here by now, and that one must stay.
    if (this.polling === sequence) this.polling = undefined;
    if (isCurrent()) this.settle(outcome, 'error' in outcome ? RETRY_POLL_MS : undefined);
  }

  dispose(): void {
    // Answers still on their way fail the check in currentAt from here on.
    this.disposed = true;
    clearTimeout(this.timer);
    document.removeEventListener('visibilitychange', this.followPage);
  }

  /** Only a pending order that is certainly closed may be followed by another. */
  private async close(pending: RechargeOrder): Promise<boolean> {
    const { repository } = this.options;
    const isCurrent = this.begin();
    this.change({ ...this.snapshot, loading: true, error: undefined });
    // A failed cancel doesn't tell whether the order is closed, so its status is read instead. If
    // that fails as well, the outcome is undefined.
    const outcome = await repository
      .cancelRechargeOrder(pending.order_no)
      .catch(() => repository.getRechargeOrder(pending.order_no))
      .catch(() => undefined);
    if (!isCurrent()) return false;
    if (outcome?.status === 'canceled') {
      // Neither stored nor told, because start goes straight on to replace it with the new
      // attempt.
      this.snapshot = { ...this.snapshot, loading: false, order: outcome };
      return true;
    }
    // Paid just before the close is good news and no error. Any other status leaves the old order
    // in place with the message.
    const error = outcome?.status === 'paid' ? undefined : closeUnconfirmed();
    this.settle({ order: outcome ?? pending, error });
    return false;
  }

  private settle(outcome: Partial<WalletRechargeSnapshot>, nextPoll?: number): void {
    // Compared before the snapshot is replaced, so that onPaid runs on the step to paid and not on
    // later answers. After a reload the snapshot has no order, so a paid one found by recovery
    // counts as that step.
    const isPaid = outcome.order?.status === 'paid' && this.snapshot.order?.status !== 'paid';
    // The outcome comes last, so an old error disappears unless the outcome brings a new one.
    this.snapshot = { ...this.snapshot, loading: false, error: undefined, ...outcome };
    this.persist();
    this.listeners.tell();
    this.schedulePoll(nextPoll);
    if (isPaid) this.options.onPaid?.();
  }

  /** Nothing was ordered, so nothing stands in the way of another attempt. */
  private forget(error: WalletApiError): void {
    // A record that another window has written since belongs to that window's attempt and is left
    // alone.
    if (!this.isOvertaken) this.options.storage.removeItem(walletRechargeSessionKey(this.accountUID));
    this.change({ ...idle, error });
  }

  private change(snapshot: WalletRechargeSnapshot): void {
    this.snapshot = snapshot;
    if (!this.disposed) this.listeners.tell();
  }

  private begin(): () => boolean {
    this.sequence += 1;
    clearTimeout(this.timer);
    return this.currentAt(this.sequence);
  }

  private currentAt(sequence: number): () => boolean {
    // Asks for the account directly, since it may have changed without followAccount having run
    // yet.
    return () =>
      !this.disposed && sequence === this.sequence && this.options.getAccountUID() === this.accountUID;
  }

  /**
   * Replaces the timer that was set before, so at most one is waiting. With no pending order the
   * polling ends here.
   */
  private schedulePoll(wait = document.hidden ? HIDDEN_POLL_MS : POLL_MS): void {
    clearTimeout(this.timer);
    if (this.disposed || !isRechargeOrderPending(this.snapshot.order)) return;
    this.timer = setTimeout(() => this.pollNow(), wait);
  }

  /**
   * A return to the page asks at once instead of waiting out the longer interval, for instance
   * after paying on a phone.
   */
  private readonly followPage = () => {
    if (document.hidden) this.schedulePoll();
    else this.pollNow();
  };

  private followAccount(): void {
    const uid = this.options.getAccountUID();
    if (uid === this.accountUID) return;
    this.accountUID = uid;
    this.isBlocked = false;
    // Raises the sequence, so that answers for the previous account are dropped, and stops its
    // timer.
    this.begin();
    this.change(idle);
  }

  /** Another window has begun an attempt since, and finds it in the journal after a reload. */
  private get isOvertaken(): boolean {
    try {
      const record = readRecord(this.options.storage.getItem(walletRechargeSessionKey(this.accountUID)));
      return !!record && record.intent?.requestId !== this.snapshot.intent?.requestId;
    } catch {
      return false;
    }
  }

  /** Whether the journal now holds the attempt. */
  private persist(isStart = false): boolean {
    const { intent, order, terminalNotified } = this.snapshot;
    if (this.disposed || !this.accountUID || !intent) return false;
    // A start writes over whatever is stored. Later updates give way to an attempt that another
    // window has begun.
    if (this.options.getAccountUID() !== this.accountUID || (!isStart && this.isOvertaken)) return false;
    const key = walletRechargeSessionKey(this.accountUID);
    const record = JSON.stringify({ version: 2, intent, orderNo: order?.order_no, terminalNotified });
    try {
      this.options.storage.setItem(key, record);
      // Read back and compared, so that a write which fails without throwing is noticed too.
      return this.options.storage.getItem(key) === record;
    } catch {
      return false;
    }
  }
}

/** Nothing when there is none. Throws when there is something else. */
function readRecord(
  text: string | null,
): Pick<WalletRechargeSnapshot, 'intent' | 'terminalNotified'> | undefined {
  if (!text) return undefined;
  const { version, intent, terminalNotified } = JSON.parse(text);
  // If intent is missing, this line throws by itself, and both callers catch that like the error
  // below.
  const needed = [intent.key, intent.requestId, intent.channel, intent.createdAt];
  const isSound = (version === 1 || version === 2) && needed.every((value) => typeof value === 'string');
  if (!isSound) throw unreadable();
  return { intent, terminalNotified: terminalNotified === true };
}
