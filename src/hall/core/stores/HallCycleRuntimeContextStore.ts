import { HallApiClient } from '../api/HallApiClient';
import { HallApiError } from '../api/HallApiError';
import type { HallCycleRuntimeContext } from '../records/runtime';
import { readRuntimeContext } from '../runtime/readContext';
import { HallStore, ReloadTimer, RUNTIME_PAUSE_MS, storeCache } from './HallStore';

/** Null for a group without one. */
type Answer = HallCycleRuntimeContext | null;

export interface HallCycleRuntimeContextState {
  groupNo: string;
  context: Answer;
  /**
   * Local clock of the last answer, also of one that there is no context. With the `server_time` of `context`, how
   * far the two clocks are apart.
   */
  contextReceivedAt?: number;
  loading: boolean;
  error: HallApiError | null;
  /** Local clock until which the public appearances of `context` count; 0 when its times make no sense. */
  publicAppearanceDeadline?: number;
}

const LONGEST_APPEARANCE_MS = 60_000;

/** The rounds of a group's lineup. Forgotten once nobody watches, since they grow old within seconds. */
export class HallCycleRuntimeContextStore extends HallStore<HallCycleRuntimeContextState> {
  /** Raised by every reset: whatever was asked for before counts no more. */
  private generation = 0;
  private inFlight?: Promise<Answer>;
  private draining?: Promise<Answer>;
  private forced = false;
  private readonly reload = new ReloadTimer(() => void this.load(true).catch(() => {}), RUNTIME_PAUSE_MS);

  constructor(
    private readonly groupNo: string,
    private readonly repository = new HallApiClient(),
  ) {
    super({ groupNo, context: null, loading: false, error: null });
  }

  /** Rejects with a `HallApiError`; the context held so far stays. Forced loads share one request. */
  load(force = false): Promise<Answer> {
    const { context } = this.getState();
    if (!force && context) return Promise.resolve(context);
    if (!this.inFlight) return this.request();
    if (!force) return this.inFlight;
    this.forced = true;
    if (!this.draining) {
      const draining: Promise<Answer> = this.drain().finally(() => {
        if (this.draining === draining) this.draining = undefined;
      });
      this.draining = draining;
    }
    return this.draining;
  }

  scheduleReload(delay = 0): void {
    this.reload.start(delay);
  }

  cancelScheduledReload(): void {
    this.reload.cancel();
  }

  reset(): void {
    this.reload.cancel();
    this.generation += 1;
    this.inFlight = undefined;
    this.draining = undefined;
    this.forced = false;
    this.show({ context: null, contextReceivedAt: undefined, loading: false, error: null });
  }

  private async drain(): Promise<Answer> {
    const { generation } = this;
    await this.inFlight?.catch(() => {});
    for (;;) {
      // Looked at before every request: nobody may be watching any more.
      if (generation !== this.generation) {
        throw new HallApiError(409, 'HALL_RUNTIME_CONTEXT_RESET', '群聊运行状态已重置');
      }
      if (!this.forced) return this.getState().context;
      this.forced = false;
      await (this.inFlight ?? this.request());
    }
  }

  private request(): Promise<Answer> {
    this.inFlight = this.read();
    return this.inFlight;
  }

  private async read(): Promise<Answer> {
    const { generation } = this;
    const startedAt = Date.now();
    const ended = (change: Partial<HallCycleRuntimeContextState>) => {
      if (generation !== this.generation) return;
      this.inFlight = undefined;
      this.show({ ...change, loading: false });
    };
    this.show({ loading: true });
    try {
      const context = (await readRuntimeContext(this.repository, this.groupNo)) ?? null;
      ended({
        context,
        contextReceivedAt: Date.now(),
        error: null,
        publicAppearanceDeadline: context ? appearanceDeadline(context, startedAt) : 0,
      });
      return context;
    } catch (failure) {
      const error = HallApiError.from(failure);
      ended({ error });
      throw error;
    }
  }

  private show(change: Partial<HallCycleRuntimeContextState>): void {
    const state = this.getState();
    const next = { ...state, ...change };
    const names = ['context', 'contextReceivedAt', 'loading', 'error'] as const;
    if (names.some((name) => next[name] !== state[name])) this.publish(change);
  }
}

function appearanceDeadline(context: HallCycleRuntimeContext, startedAt: number): number {
  const validUntil = Date.parse(context.public_appearance_cache_valid_until ?? '');
  const lasts = validUntil - Date.parse(context.server_time);
  return Number.isNaN(lasts) ? 0 : startedAt + Math.min(Math.max(lasts, 0), LONGEST_APPEARANCE_MS);
}

export const getHallCycleRuntimeContextStore = storeCache(
  (groupNo, repository?: HallApiClient) => new HallCycleRuntimeContextStore(groupNo, repository),
);
