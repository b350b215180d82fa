/*
 * Holds the runtime overview of one group, reads it on demand and sends the reader's help for a
 * task. Reads pass through `load`, `request` and `read`; a forced load that meets a running
 * request goes through `drain`, which asks again once that one has ended. `read` turns failures
 * into state, so neither the reload timer nor `helpTask` has to catch what `load` gives.
 * `helpTask` itself does reject, and keeps its task marked until the reload is over.
 */
import { HallApiClient } from '../api/HallApiClient';
import { HallApiError } from '../api/HallApiError';
import { HallErrorCode } from '../records/common';
import type { HallRuntimeOverview } from '../records/runtime';
import { untilAnswered } from '../untilAnswered';
import { HallStore, ReloadTimer, RUNTIME_PAUSE_MS, storeCache } from './HallStore';

export interface HallRuntimeOverviewState {
  groupNo: string;
  overview: HallRuntimeOverview | null;
  /** Local clock at which `overview` arrived: with its `server_time`, how far the two clocks are apart. */
  overviewReceivedAt: number | null;
  loading: boolean;
  /** Tasks that are being helped with right now. */
  helpingTaskIds: string[];
  error: HallApiError | null;
}

/**
 * Either code makes `read` drop the held overview, whatever HTTP status came with it.
 */
const goneCodes: string[] = [HallErrorCode.notMember, HallErrorCode.groupNotFound];

/** What a group's hall is doing, and what the reader may do there. */
export class HallRuntimeOverviewStore extends HallStore<HallRuntimeOverviewState> {
  private readonly helping = new Set<string>();
  private inFlight?: Promise<HallRuntimeOverview | null>;
  private draining?: Promise<HallRuntimeOverview | null>;
  private forced = false;
  private readonly reload = new ReloadTimer(() => void this.load(true), RUNTIME_PAUSE_MS);

  constructor(
    private readonly groupNo: string,
    private readonly repository = new HallApiClient(),
  ) {
    super({
      groupNo,
      overview: null,
      overviewReceivedAt: null,
      loading: false,
      helpingTaskIds: [],
      error: null,
    });
  }

  /** Never rejects: a failure gives null and stands in `error`. Forced loads at one time share one request. */
  load(force = false): Promise<HallRuntimeOverview | null> {
    const { overview } = this.getState();
    if (!force && overview) return Promise.resolve(overview);
    if (!this.inFlight) return this.request();
    if (!force) return this.inFlight;
    // The running request may have left before the change that the caller wants to see, so its
    // answer isn't enough. Three forced loads during one request still cost a single further one.
    this.forced = true;
    this.draining ??= this.drain();
    return this.draining;
  }

  scheduleReload(delay = 0): void {
    this.reload.start(delay);
  }

  cancelScheduledReload(): void {
    this.reload.cancel();
  }

  async helpTask(taskId: string, taskVersion: string, taskValue: string): Promise<unknown> {
    // Thrown before the `try`, so a second call doesn't reach the `finally` that would release the
    // first call's mark.
    if (this.helping.has(taskId)) throw new HallApiError(409, 'HALL_TASK_IN_PROGRESS', '任务正在处理中');
    this.helping.add(taskId);
    this.publishHelping();
    try {
      const answer = await untilAnswered((requestId) =>
        this.repository.helpTask(this.groupNo, taskId, taskVersion, taskValue, requestId),
      );
      await this.load(true);
      return answer;
    } catch (failure) {
      const error = HallApiError.from(failure);
      this.publish({ error });
      if (error.status === 409 || error.status === 403) await this.load(true);
      throw error;
    } finally {
      this.helping.delete(taskId);
      this.publishHelping();
    }
  }

  private publishHelping(): void {
    this.publish({ helpingTaskIds: [...this.helping] });
  }

  private async drain(): Promise<HallRuntimeOverview | null> {
    await this.inFlight;
    let overview = this.getState().overview;
    while (this.forced) {
      // Taken back before the request leaves: a forced load that comes during it sets the flag
      // again and gets another round.
      this.forced = false;
      overview = await (this.inFlight ?? this.request());
    }
    // No await lies between the last look at `forced` and this line, so no forced load can slip in
    // and stay unanswered.
    this.draining = undefined;
    return overview;
  }

  private request(): Promise<HallRuntimeOverview | null> {
    this.inFlight = this.read();
    return this.inFlight;
  }

  private async read(): Promise<HallRuntimeOverview | null> {
    this.publish({ loading: true, error: null });
    try {
      const overview = await this.repository.getRuntimeOverview(this.groupNo);
      // Cleared before the publish, so a forced load from here on starts a request instead of
      // waiting for this finished one.
      this.inFlight = undefined;
      this.publish({ overview, overviewReceivedAt: Date.now(), loading: false, error: null });
      return overview;
    } catch (failure) {
      const error = HallApiError.from(failure);
      // After any other failure the last overview stays, beside the error.
      const gone = error.status === 403 || error.status === 404 || goneCodes.includes(error.code);
      this.inFlight = undefined;
      this.publish({
        ...(gone && { overview: null, overviewReceivedAt: null }),
        loading: false,
        error,
      });
      return null;
    }
  }
}

export const getHallRuntimeOverviewStore = storeCache(
  (groupNo, repository?: HallApiClient) => new HallRuntimeOverviewStore(groupNo, repository),
);
