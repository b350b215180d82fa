import { canonicalDecorationManifest } from '../release/canonical';
import { type DecorationSlot, selectDecorationLayer } from '../release/selectLayer';
import type { DecorationRelease } from '../release/types';
import { validateDecorationRelease } from '../release/validate';
import { fetchDecorationAsset, withAssetTimeout } from './fetchAsset';
import { forgetPicture } from './pictures';
import { serviceOrigin } from './serviceOrigin';
import { untilAborted } from './untilAborted';

const MOST_RUNNING = 2;
const MOST_WAITING = 8;
const MOST_FAILURES = 128;
const FAILURE_MEMORY = 300_000;
const FULL_LINE_WAIT = 1000;
const MOST_IDLE = 32;
/** Waits after the first, the second and every later failure of a file. */
export const assetFailureBackoff = [5000, 15_000, 30_000] as const;

/** The answer to a consumer. Without an address and a time, asking again gives the same answer. */
export interface DecorationAssetHandle {
  url?: string;
  /** Not available now; asking before this time is of no use. */
  retryAt?: number;
  /** Gives the file back. Only the first call counts. */
  release: () => void;
}

interface Entry {
  url: string;
  refs: number;
  /** Stays when nobody holds it, among the latest of its kind. */
  readonly stays: boolean;
}

interface Job {
  readonly key: string;
  readonly stays: boolean;
  readonly controller: AbortController;
  readonly download: (signal: AbortSignal) => Promise<string | undefined>;
  readonly done: Promise<void>;
  readonly finish: () => void;
  /** Consumers that wait for it. */
  subscribers: number;
  settled: boolean;
  url?: string;
  retryAt?: number;
}

interface Failure {
  attempts: number;
  retryAt: number;
  lastAttemptAt: number;
}

interface Options {
  download?: typeof fetchDecorationAsset;
  origin?: () => string;
  now?: () => number;
}

const unavailable = (retryAt?: number): DecorationAssetHandle => ({ retryAt, release: () => {} });

/** A chat that is opened again shows its bubbles at once. Frames and backgrounds are too large to be kept for that. */
const staysIdle = ({ manifest }: DecorationRelease, slot: DecorationSlot) =>
  !!manifest.bubble && !['atlas', 'atlas_right', 'cover'].includes(slot);

/**
 * Verified files as addresses in this page. Each is downloaded once, and kept while somebody holds it; the still
 * pictures of bubbles a little longer.
 */
export class DecorationAssetCache {
  /** Of those that nobody holds, the one that was let go of first comes first. */
  private readonly ready = new Map<string, Entry>();
  private readonly jobs = new Map<string, Job>();
  private readonly waiting: Job[] = [];
  /** The longest untouched first. */
  private readonly failures = new Map<string, Failure>();
  private running = 0;

  private readonly download: typeof fetchDecorationAsset;
  private readonly origin: () => string;
  private readonly now: () => number;

  constructor({ download = fetchDecorationAsset, origin = serviceOrigin, now = Date.now }: Options = {}) {
    this.download = download;
    this.origin = origin;
    this.now = now;
  }

  async acquire(
    release: DecorationRelease,
    slot: DecorationSlot,
    signal: AbortSignal,
  ): Promise<DecorationAssetHandle> {
    const key = this.keyOf(release, slot);
    if (!key || signal.aborted) return unavailable();
    const held = this.hold(key);
    if (held) return held;
    const blockedUntil = this.failureOf(key)?.retryAt ?? 0;
    if (blockedUntil > this.now()) return unavailable(blockedUntil);

    const running = this.jobs.get(key);
    const job =
      running && !running.controller.signal.aborted
        ? running
        : this.start(key, staysIdle(release, slot), (inner) => this.download(release, slot, inner));
    if (!job) return unavailable(this.now() + FULL_LINE_WAIT);
    job.subscribers += 1;
    await untilAborted(job.done, signal);

    if (!job.settled) {
      this.leave(job);
      return unavailable();
    }
    const handle = job.url ? this.handle(key, job.url) : unavailable(job.retryAt);
    if (!signal.aborted) return handle;
    handle.release();
    return unavailable();
  }

  /** The same for a file that is here already; else nothing. */
  acquireReady(release: DecorationRelease, slot: DecorationSlot): DecorationAssetHandle | undefined {
    const key = this.keyOf(release, slot);
    return key === undefined ? undefined : this.hold(key);
  }

  /** Whether somebody holds the frames of this release under this very address. */
  holdsAtlas(release: DecorationRelease, url: string, right: boolean): boolean {
    const key = this.keyOf(release, right ? 'atlas_right' : 'atlas');
    return key !== undefined && this.ready.get(key)?.url === url;
  }

  private keyOf(release: DecorationRelease, slot: DecorationSlot): string | undefined {
    if (!validateDecorationRelease(release, this.origin())) return undefined;
    const layer = selectDecorationLayer(release, slot);
    const asset = layer && release.assets.find(({ asset_id }) => asset_id === layer.asset_id);
    const { release_id, manifest_hash } = release;
    return asset && JSON.stringify([release_id, manifest_hash, canonicalDecorationManifest(release), asset]);
  }

  private hold(key: string): DecorationAssetHandle | undefined {
    const entry = this.ready.get(key);
    if (!entry) return undefined;
    entry.refs += 1;
    return this.handle(key, entry.url);
  }

  /** One reference, which somebody has counted already. */
  private handle(key: string, url: string): DecorationAssetHandle {
    let held = true;
    const release = () => {
      const entry = this.ready.get(key);
      if (!held || !entry) return;
      held = false;
      entry.refs -= 1;
      if (entry.refs > 0) return;
      this.ready.delete(key);
      if (entry.stays) this.keepIdle(key, entry);
      else drop(url);
    };
    return { url, release };
  }

  private keepIdle(key: string, entry: Entry): void {
    this.ready.set(key, entry);
    const idle = [...this.ready].filter(([, { refs }]) => refs === 0);
    for (const [oldest, { url }] of idle.slice(0, -MOST_IDLE)) {
      this.ready.delete(oldest);
      drop(url);
    }
  }

  private start(key: string, stays: boolean, download: Job['download']): Job | undefined {
    if (this.running >= MOST_RUNNING && this.waiting.length >= MOST_WAITING) return undefined;
    const { promise: done, resolve: finish } = withResolver();
    const controller = new AbortController();
    const job: Job = { key, stays, controller, download, done, finish, subscribers: 0, settled: false };
    this.jobs.set(key, job);
    if (this.running < MOST_RUNNING) this.run(job);
    else this.waiting.push(job);
    return job;
  }

  private async run(job: Job): Promise<void> {
    const { key, stays, controller } = job;
    this.running += 1;
    const url = await withAssetTimeout(controller.signal, job.download).catch(() => undefined);
    if (controller.signal.aborted) {
      if (url) URL.revokeObjectURL(url);
    } else if (url) {
      this.failures.delete(key);
      // Each of those who wait has its reference from the start, so none can come too late for the file.
      this.ready.set(key, { url, refs: job.subscribers, stays });
      job.url = url;
    } else {
      job.retryAt = this.recordFailure(key);
    }
    this.running -= 1;
    this.end(job);
    const next = this.running < MOST_RUNNING ? this.waiting.shift() : undefined;
    if (next) this.run(next);
  }

  private end(job: Job): void {
    job.settled = true;
    if (this.jobs.get(job.key) === job) this.jobs.delete(job.key);
    job.finish();
  }

  /** A download that nobody waits for any more is given up. */
  private leave(job: Job): void {
    job.subscribers -= 1;
    if (job.subscribers > 0) return;
    job.controller.abort();
    const place = this.waiting.indexOf(job);
    if (place < 0) return;
    this.waiting.splice(place, 1);
    this.end(job);
  }

  private failureOf(key: string): Failure | undefined {
    const failure = this.failures.get(key);
    if (!failure || this.now() - failure.lastAttemptAt < FAILURE_MEMORY) return failure;
    this.failures.delete(key);
    return undefined;
  }

  private recordFailure(key: string): number {
    const attempts = Math.min((this.failureOf(key)?.attempts ?? 0) + 1, assetFailureBackoff.length);
    const lastAttemptAt = this.now();
    const retryAt = lastAttemptAt + assetFailureBackoff[attempts - 1]!;
    this.failures.delete(key);
    this.failures.set(key, { attempts, retryAt, lastAttemptAt });
    for (const oldest of this.failures.keys()) {
      if (this.failures.size <= MOST_FAILURES) break;
      this.failures.delete(oldest);
    }
    return retryAt;
  }
}

function drop(url: string): void {
  forgetPicture(url);
  URL.revokeObjectURL(url);
}

function withResolver(): { promise: Promise<void>; resolve: () => void } {
  let resolve = () => {};
  const promise = new Promise<void>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

/** The one of the page. */
const shared = new DecorationAssetCache();

export const acquireDecorationAsset = (
  release: DecorationRelease,
  slot: DecorationSlot,
  signal: AbortSignal,
): Promise<DecorationAssetHandle> => shared.acquire(release, slot, signal);

export const acquireReadyAsset = (
  release: DecorationRelease,
  slot: DecorationSlot,
): DecorationAssetHandle | undefined => shared.acquireReady(release, slot);

export const acquireDecorationAtlas = (
  release: DecorationRelease,
  signal: AbortSignal,
): Promise<DecorationAssetHandle> => shared.acquire(release, 'atlas', signal);

export const isCurrentDecorationAtlas = (release: DecorationRelease, url: string, right = false): boolean =>
  shared.holdsAtlas(release, url, right);
