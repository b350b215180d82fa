import type {
  AppearanceListener,
  DecorationAppearance,
  DecorationAppearanceProvider,
  MessageAppearanceProof,
  StopAppearance,
} from '../../base/Service/DecorationAppearance';
import { afterPaint } from '../../base/Utils/afterPaint';
import { compareDigitStrings } from '../../base/Utils/decimals';
import type { DecorationApiClient } from '../api/DecorationApiClient';
import type { DecorationAppearanceRef } from '../api/records';
import { acquireDecorationAsset, acquireReadyAsset, type DecorationAssetHandle } from '../files/assetCache';
import { withTimeLimit } from '../files/untilAborted';
import type { DecorationSlot } from '../release/selectLayer';
import type { DecorationRelease } from '../release/types';
import { answersOf, batchesOf, canWear, isNextPage, isProof, refused, validity } from './answers';
import {
  appearanceSlotKey,
  appearanceVersionKey,
  isDecimalCounter,
  isPermanentAppearanceFailure,
  isReleaseOf,
} from './keys';

const REQUEST_MS = 10_000;
/** Between two readings: while messages rush in, most are out of sight again before their bubble could show. */
const REST_MS = 250;
const RETRY_MS = 3000;
const MINUTE = 60_000;
/** What comes into sight again is shown as it was, for so long at most without a new answer. */
const UNCONFIRMED_MS = 10_000;
const MOST_KEPT = 600;
const WORKERS = 2;
const MOST_RELEASES = 64;
const REVISION_PAGES = 3;
const BACKGROUND = 'private-background';

/** What one message, or the account's own background, looks like. */
interface Slot {
  readonly key: string;
  /** Absent for the background. */
  readonly proof?: MessageAppearanceProof;
  readonly listeners: Set<AppearanceListener>;
  /** Those whose place is in sight. Only for them is anything asked. */
  readonly watching: Set<AppearanceListener>;
  value: DecorationAppearance | null;
  /** Null when nothing is worn, undefined while that isn't known. */
  ref?: DecorationAppearanceRef | null;
  /** Until when the answer holds; 0 without one. */
  deadline: number;
  /** When to ask again. */
  resolveAt: number;
  /** When to try for the files again; 0 when nothing is missing. */
  assetRetryAt: number;
  failures: number;
  /** Part of the running refresh. */
  pending: boolean;
  /** Raised by every pause: an answer that was asked for before it doesn't count. */
  activity: number;
  /** The sender is the user: some skins have a picture of their own for that side. */
  isOwn: boolean;
  /** Where the still picture of `value` comes from. */
  source?: [DecorationRelease, DecorationSlot];
  poster?: DecorationAssetHandle;
  atlas?: DecorationAssetHandle;
  /** Files of what is on show still, while those of another appearance are on their way. */
  former?: (DecorationAssetHandle | undefined)[];
  /** The work on its files, while there is some. */
  files?: Run;
}

interface Options {
  client: Pick<DecorationApiClient, 'resolveAppearances' | 'getRevisions' | 'getRelease' | 'getEquipped'>;
  getAccountUID: () => string;
  /** A bubble will be drawn: what that takes can come beside its files. */
  expectBubble?: () => void;
  /** Draws bubbles with a geometry of their own, once it can. */
  renderBubble?: (
    release: DecorationRelease,
    poster: string,
    playbackKey: string,
    signal: AbortSignal,
  ) => Promise<Pick<DecorationAppearance, 'render' | 'layout'>>;
  renderSprite?: (
    release: DecorationRelease,
    atlas: string,
    poster: string,
    playbackKey: string,
  ) => DecorationAppearance['render'];
  /** Somebody's public appearance has changed. */
  onPublicRevision?: () => void;
  acquire?: typeof acquireDecorationAsset;
  acquireReady?: typeof acquireReadyAsset;
  random?: () => number;
  /** Puts work off until what was just drawn is on the screen; gives the way to call it off. */
  soon?: (work: () => void) => () => void;
}

/** One stretch of work, whose answers count for nothing once it was ended or the account has changed. */
interface Run {
  readonly controller: AbortController;
  isCurrent(): boolean;
}

/**
 * Finds out what the senders of messages wear, and what chat background the account has, for as long as that is
 * in sight. Values are withdrawn when they end, but only in sight: what was worn when a chat was closed, or the
 * window hidden, is shown again at once and asked for anew, so that nothing moves. Nothing of this may cost time
 * while the chat is being drawn: a thousand rows subscribe at once.
 */
export class DecorationAppearanceService implements DecorationAppearanceProvider {
  private readonly slots = new Map<string, Slot>();
  /** Those that nobody shows any more, the latest last. They hold no files. */
  private readonly kept = new Map<string, Slot>();
  private readonly releases = new Map<string, Promise<DecorationRelease>>();
  private uid: string;
  /** The latest state of what the account wears that was taken. */
  private stateVersion = '0';
  private cursor = '0';
  private revisionAt = 0;
  private refreshing?: Run;
  private askedAt = 0;
  private checking?: Run;
  private timer?: ReturnType<typeof setTimeout>;
  private planned?: () => void;
  private isPageActive = true;
  private disposed = false;

  private readonly acquire: typeof acquireDecorationAsset;
  private readonly acquireReady: typeof acquireReadyAsset;
  private readonly soon: NonNullable<Options['soon']>;

  constructor(private readonly options: Options) {
    this.uid = options.getAccountUID();
    this.acquire = options.acquire ?? acquireDecorationAsset;
    this.acquireReady = options.acquireReady ?? acquireReadyAsset;
    this.soon = options.soon ?? afterPaint;
  }

  subscribeMessageAppearance(
    proof: MessageAppearanceProof,
    listener: AppearanceListener,
    visible = true,
  ): StopAppearance {
    if (isProof(proof)) return this.subscribe(appearanceSlotKey(proof), { ...proof }, listener, visible);
    listener(null);
    return inert();
  }

  knownMessageAppearance(proof: MessageAppearanceProof): DecorationAppearance | null {
    this.followAccount();
    const key = appearanceSlotKey(proof);
    return (this.slots.get(key) ?? this.kept.get(key))?.value ?? null;
  }

  subscribeAccountBackground(listener: AppearanceListener): StopAppearance {
    return this.subscribe(BACKGROUND, undefined, listener, true);
  }

  /** A page that nobody sees asks for nothing. */
  setPageActive(active: boolean): void {
    if (active === this.isPageActive || this.disposed) return;
    this.isPageActive = active;
    if (active) this.invalidate();
    else this.plan();
  }

  /** All that is known may be out of date. It stays on show until there is another answer. */
  invalidate(): void {
    this.followAccount();
    this.checking?.controller.abort();
    this.revisionAt = 0;
    this.askAnew();
    this.plan();
  }

  dispose(): void {
    this.disposed = true;
    this.stopWork();
    this.forget();
    this.planned?.();
    clearTimeout(this.timer);
    this.slots.clear();
  }

  private subscribe(
    key: string,
    proof: MessageAppearanceProof | undefined,
    listener: AppearanceListener,
    visible: boolean,
  ): StopAppearance {
    this.followAccount();
    if (this.disposed) {
      listener(null);
      return inert();
    }
    const slot = this.slots.get(key) ?? this.takeKept(key) ?? newSlot(key, proof);
    this.slots.set(key, slot);
    slot.listeners.add(listener);
    if (visible) this.watch(slot, listener);
    listener(slot.value);
    this.plan();

    const setActive = (active: boolean) => {
      if (!slot.listeners.has(listener) || active === slot.watching.has(listener) || this.disposed) return;
      if (active) this.watch(slot, listener);
      else this.leave(slot, listener);
      this.plan();
    };
    const stop = () => {
      if (!slot.listeners.delete(listener)) return;
      this.leave(slot, listener);
      if (slot.listeners.size === 0 && this.slots.get(key) === slot) {
        this.slots.delete(key);
        this.keep(slot);
      }
      this.plan();
    };
    return Object.assign(stop, { setActive });
  }

  /** A skin gives its bubble another size, so a chat that opens again without it would move. */
  private keep(slot: Slot): void {
    if (!slot.value?.layout || slot.former) {
      this.clear(slot);
      return;
    }
    this.letGo(slot);
    this.kept.set(slot.key, slot);
    for (const oldest of this.kept.keys()) {
      if (this.kept.size <= MOST_KEPT) break;
      this.kept.delete(oldest);
    }
  }

  private takeKept(key: string): Slot | undefined {
    const slot = this.kept.get(key);
    if (!slot) return undefined;
    this.kept.delete(key);
    const poster = slot.source && this.acquireReady(...slot.source);
    slot.poster = poster;
    if (poster?.url !== slot.value?.url) this.clear(slot);
    slot.resolveAt = 0;
    return slot;
  }

  private watch(slot: Slot, listener: AppearanceListener): void {
    if (slot.watching.size === 0) showOn(slot);
    slot.watching.add(listener);
  }

  /** The last one out of sight stops all work on the slot; what it shows stays until it ends. */
  private leave(slot: Slot, listener: AppearanceListener): void {
    if (!slot.watching.delete(listener) || slot.watching.size > 0) return;
    slot.activity += 1;
    if (!slot.files) return;
    slot.files.controller.abort();
    // Goes on as soon as it is in sight again.
    slot.assetRetryAt = Date.now();
  }

  private isActive(slot: Slot): boolean {
    return this.isPageActive && slot.watching.size > 0;
  }

  private get hasWork(): boolean {
    for (const slot of this.slots.values()) if (this.isActive(slot)) return true;
    return false;
  }

  /** Looks through all slots once, however many have changed in this turn. */
  private plan(): void {
    if (this.disposed) return;
    this.planned ??= this.soon(() => {
      this.planned = undefined;
      this.followAccount();
      this.expire();
      if (!this.hasWork) this.stopWork();
      if (this.slots.size === 0) this.releases.clear();
      this.arm();
    });
  }

  private arm(): void {
    clearTimeout(this.timer);
    if (!this.uid || this.slots.size === 0) return;
    let next = !this.checking && this.hasWork ? this.revisionAt : Number.POSITIVE_INFINITY;
    for (const slot of this.slots.values()) {
      if (!this.isActive(slot)) continue;
      if (slot.deadline) next = Math.min(next, slot.deadline);
      if (slot.ref && slot.assetRetryAt) next = Math.min(next, slot.assetRetryAt);
      if (this.refreshing || slot.pending) continue;
      next = Math.min(next, Math.max(slot.resolveAt, this.askedAt + REST_MS));
    }
    if (next === Number.POSITIVE_INFINITY) return;
    this.timer = setTimeout(() => this.refresh(), Math.max(0, next - Date.now()));
  }

  private followAccount(): void {
    const uid = this.options.getAccountUID();
    if (uid === this.uid) return;
    this.uid = uid;
    this.checking?.controller.abort();
    this.stateVersion = '0';
    this.cursor = '0';
    this.revisionAt = 0;
    this.refreshing?.controller.abort();
    this.forget();
  }

  private forget(): void {
    this.releases.clear();
    this.kept.clear();
    for (const slot of this.slots.values()) this.clear(slot);
  }

  private askAnew(): void {
    this.refreshing?.controller.abort();
    this.releases.clear();
    for (const slot of this.slots.values()) {
      slot.resolveAt = 0;
      showOn(slot);
    }
  }

  private stopWork(): void {
    this.refreshing?.controller.abort();
    this.checking?.controller.abort();
  }

  private expire(): void {
    const now = Date.now();
    for (const slot of this.slots.values()) {
      if (!slot.deadline || slot.deadline > now || !this.isActive(slot)) continue;
      const resolveAt = Math.max(now, slot.resolveAt);
      this.clear(slot);
      slot.resolveAt = resolveAt;
    }
  }

  private clear(slot: Slot): void {
    this.letGo(slot);
    slot.source = undefined;
    slot.ref = undefined;
    slot.deadline = 0;
    slot.resolveAt = 0;
    slot.assetRetryAt = 0;
    this.publish(slot, null);
  }

  private letGo(slot: Slot): void {
    slot.files?.controller.abort();
    dropFormer(slot);
    slot.poster?.release();
    slot.atlas?.release();
    slot.poster = undefined;
    slot.atlas = undefined;
  }

  private publish(slot: Slot, value: DecorationAppearance | null): void {
    if (value === slot.value) return;
    slot.value = value;
    for (const listener of [...slot.listeners]) listener(value);
  }

  private begin(): Run {
    const controller = new AbortController();
    const { uid } = this;
    const isCurrent = () => !controller.signal.aborted && uid === this.options.getAccountUID();
    return { controller, isCurrent };
  }

  private async ask<Reply>(run: Run, request: (signal: AbortSignal) => Promise<Reply>): Promise<Reply> {
    const reply = await withTimeLimit(REQUEST_MS, run.controller.signal, request);
    if (reply === undefined || !run.isCurrent()) throw new Error('appearance request canceled or timed out');
    return reply;
  }

  private async refresh(): Promise<void> {
    this.followAccount();
    this.expire();
    if (!this.uid || !this.hasWork) return this.arm();
    this.checkRevisions();
    const now = Date.now();
    const active = [...this.slots.values()].filter((slot) => this.isActive(slot));
    for (const slot of active) if (slot.assetRetryAt && slot.assetRetryAt <= now) this.loadFiles(slot);
    const due = active.filter(({ resolveAt, pending }) => resolveAt <= now && !pending);
    if (this.refreshing || due.length === 0) return this.arm();

    const run = this.begin();
    this.refreshing = run;
    this.askedAt = now;
    for (const slot of due) slot.pending = true;
    const tasks = [
      ...due.filter(({ proof }) => !proof).map((slot) => () => this.resolveBackground(run, slot)),
      ...batchesOf(due).map((batch) => () => this.resolveMessages(run, batch)),
    ];
    const work = async () => {
      for (let task = tasks.shift(); task && run.isCurrent(); task = tasks.shift()) await task();
    };
    await Promise.all(Array.from({ length: WORKERS }, work));
    for (const slot of due) slot.pending = false;
    this.refreshing = undefined;
    this.plan();
  }

  private async resolveMessages(run: Run, batch: Slot[]): Promise<void> {
    const asked = batch.filter((slot) => this.isActive(slot)).map((slot) => ({ slot, was: slot.activity }));
    if (asked.length === 0) return;
    const stillAsked = () =>
      asked.filter(({ slot, was }) => this.isActive(slot) && slot.activity === was).map(({ slot }) => slot);
    const startedAt = Date.now();
    const proofs = asked.map(({ slot }) => slot.proof!);
    try {
      const reply = await this.ask(run, (signal) => this.options.client.resolveAppearances(proofs, signal));
      const answers = answersOf(reply);
      const deadline = startedAt + validity(reply.server_time, reply.cache_valid_until);
      const answered = stillAsked();
      for (const slot of answered) {
        const answer = answers.get(slot.proof!.messageID);
        if (!answer) {
          this.fail(slot, refused('no answer for the message'));
          continue;
        }
        slot.isOwn = answer.owner_uid === this.uid;
        this.accept(slot, answer.appearance, deadline, startedAt);
        if (answer.state === 'unavailable') slot.resolveAt = Math.max(Date.now() + MINUTE, deadline);
      }
      for (const slot of answered) this.loadFiles(slot);
    } catch (failure) {
      if (run.isCurrent()) for (const slot of stillAsked()) this.fail(slot, failure);
    }
  }

  private async resolveBackground(run: Run, slot: Slot): Promise<void> {
    const startedAt = Date.now();
    try {
      const state = await this.ask(run, (signal) => this.options.client.getEquipped(signal));
      if (slot.listeners.size === 0) return;
      const { state_version, server_time, cache_valid_until, items } = state;
      if (!isDecimalCounter(state_version) || compareDigitStrings(state_version, this.stateVersion) < 0) {
        throw new Error('stale private appearance state');
      }
      this.stateVersion = state_version;
      const entry = items.find(({ category }) => category === 'chat_background');
      const until = [cache_valid_until, ...(entry?.expires_at ? [entry.expires_at] : [])];
      const deadline = startedAt + Math.min(...until.map((end) => validity(server_time, end)));
      const { item } = entry ?? {};
      const ref = item?.release_status === 'published' && {
        item_id: item.item_id,
        release_id: item.current_release_id,
        appearance_version: item.appearance_version,
        release_version: item.release_version,
        manifest_hash: item.manifest_hash,
        renderer: 'static_image' as const,
      };
      this.accept(slot, ref || null, deadline, startedAt);
      this.loadFiles(slot);
    } catch (failure) {
      if (run.isCurrent()) this.fail(slot, failure);
    }
  }

  /** The same reference as before keeps what is on show, another one until its files are there. */
  private accept(slot: Slot, ref: DecorationAppearanceRef | null, deadline: number, startedAt: number): void {
    const now = Date.now();
    const isSame = ref && slot.ref && appearanceVersionKey(ref) === appearanceVersionKey(slot.ref);
    if (!ref || deadline <= now) this.clear(slot);
    else if (!isSame) this.startChange(slot);
    if (deadline <= now) {
      slot.resolveAt = now + RETRY_MS;
    } else if (ref && !canWear(ref, !!slot.proof)) {
      this.fail(slot, refused('not an appearance for this place'));
    } else {
      slot.failures = 0;
      slot.ref = ref;
      slot.deadline = deadline;
      // A little before the end, so that nothing flickers.
      const ahead = Math.min(10_000, (deadline - startedAt) / 5);
      slot.resolveAt = Math.max(now + 1000, deadline - ahead);
    }
  }

  private startChange(slot: Slot): void {
    slot.files?.controller.abort();
    // Of two changes in a row, what is on show came before the first.
    const { former, poster, atlas } = slot;
    if (slot.value && !former) slot.former = [poster, atlas];
    else for (const file of [poster, atlas]) file?.release();
    slot.poster = undefined;
    slot.atlas = undefined;
    slot.assetRetryAt = 0;
  }

  /** What is on show outlives a failure that may pass, as long as its answer holds. */
  private fail(slot: Slot, failure: unknown): void {
    const isPermanent = isPermanentAppearanceFailure(failure);
    if (isPermanent || slot.deadline <= Date.now()) this.clear(slot);
    slot.failures = Math.min(slot.failures + 1, 6);
    const wait = isPermanent ? MINUTE : RETRY_MS * 2 ** (slot.failures - 1);
    const scatter = 1 + 0.2 * (this.options.random ?? Math.random)();
    slot.resolveAt = Date.now() + Math.min(MINUTE, wait * scatter);
  }

  /**
   * Brings the pictures of an accepted reference, and publishes what they make possible. Those of several people
   * come side by side, and nobody's next question waits for them.
   */
  private async loadFiles(slot: Slot): Promise<void> {
    const { ref, proof } = slot;
    const { renderBubble, renderSprite } = this.options;
    const isSprite = proof && ref?.renderer === 'sprite_animation' && renderSprite;
    const isComplete = slot.value && !slot.former && (!isSprite || slot.atlas || slot.value.layout);
    if (isComplete) slot.assetRetryAt = 0;
    const isEarly = slot.assetRetryAt > Date.now();
    const isRunning = slot.files?.isCurrent();
    if (!ref || isComplete || isEarly || isRunning || !this.isActive(slot)) return;

    if (proof) this.options.expectBubble?.();
    const run = this.begin();
    const { signal } = run.controller;
    slot.files = run;
    slot.assetRetryAt = 0;
    /** The address of a file that the slot then holds. */
    const hold = async (part: 'poster' | 'atlas', source: [DecorationRelease, DecorationSlot]) => {
      const handle = await this.acquire(...source, signal);
      if (run.isCurrent() && handle.url) {
        slot[part] = handle;
        return handle.url;
      }
      handle.release();
      if (run.isCurrent()) this.retryFiles(slot, handle.retryAt);
      return undefined;
    };

    try {
      const release = await this.readRelease(ref);
      const { manifest } = release;
      if (isSprite && !manifest.sprite?.nine_slice) throw refused('a bubble must be able to stretch');
      const version = appearanceVersionKey(ref);
      const hasOwnSide = slot.isOwn && manifest.bubble?.direction === 'separate';
      slot.source = [release, hasOwnSide ? 'fallback_right' : 'primary'];
      const url = slot.poster?.url ?? (await hold('poster', slot.source));
      if (!url) return;
      const playbackKey = JSON.stringify([this.uid, slot.key, release.manifest_hash]);
      const isSkin = proof && manifest.schema_version === 2 && renderBubble;
      // The text takes the colours of the skin, so it can't be read before that is drawn.
      const skin = isSkin && (await renderBubble(release, url, playbackKey, signal));
      if (!run.isCurrent()) return;
      if (!slot.value || slot.former) this.publish(slot, { url, version, ...skin });
      dropFormer(slot);
      if (isSprite && !skin && !slot.atlas) {
        const atlas = await hold('atlas', [release, 'atlas']);
        if (atlas) this.publish(slot, { url, version, render: isSprite(release, atlas, url, playbackKey) });
      }
    } catch (failure) {
      if (!run.isCurrent()) return;
      if (isPermanentAppearanceFailure(failure)) this.fail(slot, failure);
      else this.retryFiles(slot);
    } finally {
      if (slot.files === run) slot.files = undefined;
      this.plan();
    }
  }

  private retryFiles(slot: Slot, retryAt?: number): void {
    // Nobody wears that any more.
    if (slot.former) this.publish(slot, null);
    dropFormer(slot);
    const now = Date.now();
    slot.assetRetryAt = retryAt === undefined ? now + RETRY_MS : Math.max(now + 1000, retryAt);
  }

  private async readRelease(ref: DecorationAppearanceRef): Promise<DecorationRelease> {
    const { item_id, release_id, release_version, manifest_hash, renderer } = ref;
    const key = JSON.stringify([item_id, release_id, release_version, manifest_hash, renderer]);
    const known = this.releases.get(key);
    if (known) return known;
    // Several messages may wait for it, so it doesn't end with the one that asked first.
    const run = this.begin();
    const reading = this.ask(run, (signal) => this.options.client.getRelease(release_id, signal)).then(
      (release) => {
        if (isReleaseOf(release, ref)) return release;
        throw refused('another release than the one that is worn');
      },
    );
    this.releases.set(key, reading);
    for (const oldest of this.releases.keys()) {
      if (this.releases.size <= MOST_RELEASES) break;
      this.releases.delete(oldest);
    }
    try {
      return await reading;
    } catch (failure) {
      if (this.releases.get(key) === reading) this.releases.delete(key);
      throw failure;
    }
  }

  /** Whether anybody has changed what they wear in public since the last time. */
  private async checkRevisions(): Promise<void> {
    if (this.checking || this.revisionAt > Date.now()) return;
    const run = this.begin();
    this.checking = run;
    this.revisionAt = Date.now() + MINUTE;
    let hasChanged = false;
    let hasMore = true;
    try {
      for (let page = 0; page < REVISION_PAGES && hasMore; page++) {
        const next = await this.ask(run, (signal) => this.options.client.getRevisions(this.cursor, signal));
        if (!isNextPage(next, this.cursor)) throw new Error('invalid appearance revision cursor');
        this.cursor = next.next_cursor;
        hasChanged ||= next.items.length > 0;
        hasMore = next.has_more;
      }
    } catch {
      hasMore = false;
    }
    this.checking = undefined;
    if (run.isCurrent()) {
      this.revisionAt = Date.now() + (hasMore ? 1000 : MINUTE);
      if (hasChanged) {
        this.askAnew();
        this.options.onPublicRevision?.();
      }
    }
    this.plan();
  }
}

/** For what is seen again, or may have changed: it goes on until the service has had time to tell. */
function showOn(slot: Slot): void {
  if (slot.deadline) slot.deadline = Math.max(slot.deadline, Date.now() + UNCONFIRMED_MS);
}

function dropFormer(slot: Slot): void {
  for (const file of slot.former ?? []) file?.release();
  slot.former = undefined;
}

const inert = (): StopAppearance => Object.assign(() => {}, { setActive: () => {} });

function newSlot(key: string, proof: MessageAppearanceProof | undefined): Slot {
  return {
    key,
    proof,
    listeners: new Set(),
    watching: new Set(),
    value: null,
    deadline: 0,
    resolveAt: 0,
    assetRetryAt: 0,
    failures: 0,
    pending: false,
    activity: 0,
    isOwn: false,
  };
}
