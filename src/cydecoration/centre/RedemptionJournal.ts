import { responseOf } from '../../base/Utils/Failure';
import { isRecord, recordOf } from '../../base/Utils/jsonValues';
import type { StorageService } from '../../base/Utils/StorageService';
import { Listeners } from '../../im/Listeners';
import type { DecorationApiClient } from '../api/DecorationApiClient';
import type {
  DecorationQuote,
  DecorationQuoteRequest,
  DecorationRedemption,
  RedemptionPayload,
} from '../api/records';

/** One attempt at getting something for coins. */
export interface RedemptionIntent extends DecorationQuoteRequest {
  request_id: string;
  created_at: string;
}

export interface RedemptionSnapshot {
  readonly intent?: RedemptionIntent;
  /** How the attempt ended, once that is certain. */
  readonly result?: DecorationRedemption;
  /** A charge or a look-up is on its way. */
  readonly loading: boolean;
  readonly error?: unknown;
}

interface JournalOptions {
  repository: Pick<DecorationApiClient, 'redeem' | 'getRedemptionByRequestID'>;
  getAccountUID: () => string;
  storage: Pick<StorageService, 'getItem' | 'setItem' | 'removeItem'>;
}

const UNREADABLE = '无法读取原兑换恢复信息，请恢复本地存储后刷新页面；未发送扣款请求。';
export const UNSAVED = '无法保存兑换恢复信息，请允许本地存储后重试；本次未发送扣款请求。';
/** A price holds for half as long, so a charge that hasn't arrived by then can't be carried out any more. */
const TOO_LATE_MS = 10 * 60_000;

const idle: RedemptionSnapshot = { loading: false };

export const decorationRedemptionKey = (uid: string): string => `decoration:redemption:${uid}`;

/**
 * Makes sure that nobody pays twice. An attempt is written down before its charge leaves, sent again only as it
 * was, and never replaced while nobody knows how it ended; a later page asks the service for its outcome.
 */
export class RedemptionJournal {
  private readonly listeners = new Listeners<[]>();
  private snapshot = idle;
  /** What was sent, or is about to be. */
  private payload?: RedemptionPayload;
  private submitted = false;
  private accountUID: string;
  /** Raised by all that begins anew; answers to what came before no longer count. */
  private sequence = 0;
  /** There is a record that nobody can read, so nothing is charged that may be paid already. */
  private isBlocked = false;
  /** The record as this page last wrote or read it. */
  private written: string | null = null;

  constructor(private readonly options: JournalOptions) {
    this.accountUID = options.getAccountUID();
  }

  getSnapshot(): RedemptionSnapshot {
    this.followAccount();
    return this.snapshot;
  }

  readonly subscribe = (listener: () => void): (() => void) => this.listeners.add(listener);

  /** The attempt that was charged for while nobody knows how it ended. */
  get open(): RedemptionIntent | undefined {
    const { intent, result } = this.getSnapshot();
    return this.submitted && !result ? intent : undefined;
  }

  /** The attempt to get a price for: an earlier one, whatever was asked for, as long as its end is unknown. */
  begin(asked: DecorationQuoteRequest): RedemptionIntent {
    const { open } = this;
    if (this.isBlocked) throw new Error(UNREADABLE);
    if (open) return open;
    const { item_id, sku_id, operation } = asked;
    const random = Math.random().toString(36).slice(2, 12);
    const request_id = `web-decoration-${Date.now().toString(36)}-${random}`;
    const intent = { request_id, item_id, sku_id, operation, created_at: new Date().toISOString() };
    this.sequence += 1;
    this.payload = undefined;
    this.submitted = false;
    this.change({ intent, loading: false });
    return intent;
  }

  /** Finds out how an attempt of an earlier page ended. */
  async recover(): Promise<RedemptionSnapshot> {
    this.followAccount();
    if (!this.snapshot.intent && this.accountUID) await this.lookUpRecord();
    return this.snapshot;
  }

  /**
   * Asks how the last charge has ended if this window doesn't know, also when another one has made it: whoever hears
   * nothing there may try again here. Has nothing to say when there is none.
   */
  async settle(): Promise<RedemptionSnapshot> {
    const { open } = this;
    if (!open && !this.isOvertaken()) return idle;
    if (!this.snapshot.loading) await (open ? this.lookUp(open) : this.lookUpRecord());
    return this.snapshot;
  }

  /** Charges for the attempt. Nothing comes back unless its outcome is certain. */
  async confirm(quote: DecorationQuote): Promise<DecorationRedemption | undefined> {
    this.followAccount();
    const { intent, loading } = this.snapshot;
    if (!intent || loading || this.isBlocked) return undefined;
    const wasSubmitted = this.submitted;
    const payload = this.payload ?? (wasSubmitted ? undefined : payloadOf(intent, quote));
    if (!payload) return undefined;
    if (!wasSubmitted && this.isOvertaken()) {
      this.forget(new Error('Another window has charged since this price was asked for'));
      return undefined;
    }
    this.payload = payload;
    this.submitted = true;
    const isCurrent = this.start();
    this.snapshot = { intent, loading: true };
    if (!this.persist()) {
      this.submitted = wasSubmitted;
      this.change({ intent, loading: false, error: new Error(UNSAVED) }, false);
      return undefined;
    }
    this.listeners.tell();
    try {
      const result = outcomeOf(await this.options.repository.redeem(payload));
      if (!isCurrent()) return undefined;
      this.change({ intent, result, loading: false });
      return result;
    } catch (failure) {
      if (!isCurrent()) return undefined;
      if (isRefusedQuote(failure, intent)) this.forget(failure);
      else this.change({ intent, loading: false, error: failure });
      return undefined;
    }
  }

  /** The user has seen that it worked. */
  dismissSucceeded(): void {
    this.followAccount();
    if (this.snapshot.result?.status === 'succeeded') this.forget();
  }

  private async lookUpRecord(): Promise<void> {
    try {
      this.written = this.options.storage.getItem(decorationRedemptionKey(this.accountUID));
      const record = readRecord(this.written);
      if (!record) return;
      this.payload = record.payload;
      this.submitted = record.submitted;
      await this.lookUp(record.intent);
    } catch {
      this.isBlocked = true;
      this.change({ loading: false, error: new Error(UNREADABLE) }, false);
    }
  }

  private async lookUp(intent: RedemptionIntent): Promise<void> {
    const isCurrent = this.start();
    this.change({ intent, loading: true }, false);
    try {
      const result = outcomeOf(await this.options.repository.getRedemptionByRequestID(intent.request_id));
      if (isCurrent()) this.change({ intent, result, loading: false });
    } catch (failure) {
      if (!isCurrent()) return;
      const isTooLate = Date.now() - Date.parse(intent.created_at) > TOO_LATE_MS;
      // Either only a price was ever asked for, or the charge never arrived, and no longer can.
      if (!this.submitted || (recordOf(failure).status === 404 && isTooLate)) this.forget();
      else this.change({ intent, loading: false, error: failure });
    }
  }

  private start(): () => boolean {
    this.sequence += 1;
    const { sequence } = this;
    return () => sequence === this.sequence && this.options.getAccountUID() === this.accountUID;
  }

  /** Nothing is owed and nothing is open. */
  private forget(error?: unknown): void {
    this.sequence += 1;
    this.payload = undefined;
    this.submitted = false;
    const { storage } = this.options;
    const key = decorationRedemptionKey(this.accountUID);
    // Another window may have charged since, and needs its record to learn how that ended.
    if (storage.getItem(key) === this.written) storage.removeItem(key);
    this.change({ loading: false, error }, false);
  }

  private change(snapshot: RedemptionSnapshot, write = true): void {
    this.snapshot = snapshot;
    if (write) this.persist();
    this.listeners.tell();
  }

  private followAccount(): void {
    const uid = this.options.getAccountUID();
    if (uid === this.accountUID) return;
    this.accountUID = uid;
    this.sequence += 1;
    this.payload = undefined;
    this.submitted = false;
    this.isBlocked = false;
    this.change(idle, false);
  }

  /** Whether another window has written down a charge since this one last looked. */
  private isOvertaken(): boolean {
    try {
      const stored = this.options.storage.getItem(decorationRedemptionKey(this.accountUID));
      return stored !== this.written && readRecord(stored)?.submitted === true;
    } catch {
      return true;
    }
  }

  /** Whether the journal now holds the attempt. */
  private persist(): boolean {
    const { intent } = this.snapshot;
    if (!this.accountUID || !intent || this.options.getAccountUID() !== this.accountUID) return false;
    const { submitted, payload } = this;
    const { storage } = this.options;
    const key = decorationRedemptionKey(this.accountUID);
    const record = JSON.stringify({ intent, submitted, payload });
    try {
      // Merely asking for a price takes no other window the record of its charge.
      if (!submitted && this.isOvertaken()) return false;
      storage.setItem(key, record);
      if (storage.getItem(key) !== record) return false;
      this.written = record;
      return true;
    } catch {
      return false;
    }
  }
}

const operations = ['redeem', 'renew', 'claim'];

function payloadOf(intent: RedemptionIntent, quote: DecorationQuote): RedemptionPayload | undefined {
  const { request_id, item_id, sku_id, operation } = intent;
  const isSame = quote.item_id === item_id && quote.sku_id === sku_id && quote.operation === operation;
  return isSame ? { request_id, item_id, sku_id, operation, quote_token: quote.quote_token } : undefined;
}

/** Any other status says that the service doesn't know yet, which is no answer. */
function outcomeOf(redemption: DecorationRedemption): DecorationRedemption {
  if (redemption.status === 'succeeded' || redemption.status === 'declined') return redemption;
  throw new Error('兑换仍在处理中');
}

/** The one kind of failure that is sure to have taken no coins. */
function isRefusedQuote(failure: unknown, { request_id }: RedemptionIntent): boolean {
  const { status } = recordOf(failure);
  const body = recordOf(responseOf(failure).data);
  const isAboutQuote = /^DECORATION_QUOTE_(INVALID|EXPIRED|STALE)$/.test(String(body.code));
  return status === 409 && body.request_id === request_id && isAboutQuote;
}

interface StoredAttempt {
  intent: RedemptionIntent;
  submitted: boolean;
  payload?: RedemptionPayload;
}

/** Nothing when there is none. Throws when there is something else. */
function readRecord(text: string | null): StoredAttempt | undefined {
  if (!text) return undefined;
  const record = recordOf(JSON.parse(text));
  const { request_id, item_id, sku_id, operation, created_at } = recordOf(record.intent);
  const intent = { request_id, item_id, sku_id, operation, created_at } as RedemptionIntent;
  const isSound =
    Object.values(intent).every((value) => typeof value === 'string') &&
    operations.includes(intent.operation);
  if (!isSound) throw new Error(UNREADABLE);
  return {
    intent,
    submitted: record.submitted === true || record.payload !== undefined,
    payload: isPayload(record.payload, intent) ? record.payload : undefined,
  };
}

/** Only what was formed for this very attempt may be sent for it. */
function isPayload(value: unknown, intent: RedemptionIntent): value is RedemptionPayload {
  return (
    isRecord(value) &&
    Object.keys(value).length === 5 &&
    typeof value.quote_token === 'string' &&
    (['request_id', 'item_id', 'sku_id', 'operation'] as const).every((name) => value[name] === intent[name])
  );
}
