import { HallApiClient } from '../api/HallApiClient';
import { HallApiError } from '../api/HallApiError';
import type { HallCycleRuntimeContext } from '../records/runtime';
import { HallStore, ReloadTimer, RUNTIME_PAUSE_MS, storeCache } from './HallStore';

export interface HallCycleRuntimeContextState {
  groupNo: string;
  context: HallCycleRuntimeContext | null;
  /** Local clock at which `context` arrived: with its `server_time`, how far the two clocks are apart. */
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
  private inFlight?: Promise<HallCycleRuntimeContext>;
  private draining?: Promise<HallCycleRuntimeContext>;
  private forced = false;
  private readonly reload = new ReloadTimer(() => void this.load(true).catch(() => {}), RUNTIME_PAUSE_MS);

  constructor(
    private readonly groupNo: string,
    private readonly repository = new HallApiClient(),
  ) {
    super({ groupNo, context: null, loading: false, error: null });
  }

  /** Rejects with a `HallApiError`; the context held so far stays. Forced loads share one request. */
  load(force = false): Promise<HallCycleRuntimeContext> {
    const { context } = this.getState();
    if (!force && context) return Promise.resolve(context);
    if (!this.inFlight) return this.request();
    if (!force) return this.inFlight;
    this.forced = true;
    if (!this.draining) {
      const draining: Promise<HallCycleRuntimeContext> = this.drain().finally(() => {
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
    this.show({ context: null, loading: false, error: null });
  }

  private async drain(): Promise<HallCycleRuntimeContext> {
    const { generation } = this;
    await this.inFlight?.catch(() => {});
    for (;;) {
      // Looked at before every request: nobody may be watching any more.
      if (generation !== this.generation) {
        throw new HallApiError(409, 'HALL_RUNTIME_CONTEXT_RESET', '群聊运行状态已重置');
      }
      const { context } = this.getState();
      if (!this.forced && context) return context;
      this.forced = false;
      await (this.inFlight ?? this.request());
    }
  }

  private request(): Promise<HallCycleRuntimeContext> {
    this.inFlight = this.read();
    return this.inFlight;
  }

  private async read(): Promise<HallCycleRuntimeContext> {
    const { generation } = this;
    const startedAt = Date.now();
    const ended = (change: Partial<HallCycleRuntimeContextState>) => {
      if (generation !== this.generation) return;
      this.inFlight = undefined;
      this.show({ ...change, loading: false });
    };
    this.show({ loading: true });
    try {
      const context = await this.repository.getCycleRuntimeContext(this.groupNo);
      ended({
        context,
        contextReceivedAt: Date.now(),
        error: null,
        publicAppearanceDeadline: appearanceDeadline(context, startedAt),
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
    const same =
      next.context === state.context && next.loading === state.loading && next.error === state.error;
    if (!same) this.publish(change);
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
