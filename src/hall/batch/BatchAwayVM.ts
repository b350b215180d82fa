/*
 * Checks which halls can be left, then leaves them chunk by chunk, with one row for each target
 * and one result for each group number. Both `didMount` and `retry` go through `start`, which
 * notifies the view after each step. A chunk that fails becomes failed results and the next one
 * still goes out; `error` is for failures outside `send`. After unmounting, `gone` stops the run
 * at its next check.
 */
import { toast } from '../../base/Components/Look/toast';
import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import type { HallApiClient } from '../core/api/HallApiClient';
import { HallApiError } from '../core/api/HallApiError';
import type { BatchAwaySession, BatchResultItem } from '../core/records/reports';
import { createHallRequestId } from '../core/requestIds';
import { untilAnswered } from '../core/untilAnswered';
import {
  type BatchPreflight,
  type BatchTarget,
  batchStatusErrorText,
  CHUNK_SIZE,
  checkHalls,
  chunkItems,
  preflightAway,
  tellBatchDone,
} from './batch';

type Row = BatchPreflight<BatchAwaySession>;

const NO_RESULT = '未收到离场结果，请重试';

/** Leaves all halls at once, without a question; what failed can be tried again. */
export class BatchAwayVM extends ProviderListener {
  rows: Row[] = [];
  results = new Map<string, BatchResultItem>();
  running = false;
  error = '';
  /**
   * Keyed by the chunk's JSON, so that sending the same chunk again carries the same id.
   */
  private readonly requestIds = new Map<string, string>();
  private gone = false;

  constructor(
    private readonly targets: BatchTarget[],
    private readonly repository: HallApiClient,
  ) {
    super();
  }

  override didMount(): void {
    void this.start(this.targets);
  }

  override didUnMount(): void {
    this.gone = true;
  }

  get successes(): number {
    return [...this.results.values()].filter(({ success }) => success).length;
  }

  get failures(): number {
    // With 4 results, 3 of them successes, and 1 row whose check failed, this is 4 - 3 + 1 = 2.
    return this.results.size - this.successes + this.rows.filter(({ error }) => error).length;
  }

  get retryable(): BatchTarget[] {
    return this.rows
      .filter(({ target, error }) => {
        const result = this.results.get(target.groupNo);
        // A result that leaves `retryable` out can be retried; only an explicit false rules it
        // out.
        return error || (result && !result.success && result.retryable !== false);
      })
      .map(({ target }) => target);
  }

  retry(): void {
    void this.start(this.error ? this.targets : this.retryable);
  }

  private async start(targets: BatchTarget[]): Promise<void> {
    // `running` is set before the first await, so a second call during a run returns here.
    if (this.running) return;
    this.running = true;
    this.error = '';
    this.notifyListener();
    try {
      const uid = ZRApp.loginInfo.activeUID;
      const checked = await checkHalls(targets, (target) => preflightAway(this.repository, target, uid));
      if (this.gone) return;
      this.takeRows(checked);
      // Rows without input add nothing: 10 rows of which 3 have none give 7 sessions to send. The
      // chunks go one after another.
      for (const chunk of chunkItems(
        checked.flatMap(({ input }) => input ?? []),
        CHUNK_SIZE,
      )) {
        const results = await this.send(chunk);
        if (this.gone) return;
        this.results = new Map([...this.results, ...results.map((one) => [one.group_no, one] as const)]);
        this.notifyListener();
        tellBatchDone('batch-away', results);
      }
      this.tellCounts();
    } catch (failure) {
      if (this.gone) return;
      this.error = batchStatusErrorText(failure);
    }
    this.running = false;
    this.notifyListener();
  }

  private takeRows(checked: Row[]): void {
    // A retry may check only some halls. With rows A, B and C and a retry of B, A and C keep their
    // rows and B's is replaced in its place.
    const fresh = new Map(checked.map((row) => [row.target.groupNo, row]));
    this.rows = this.rows.length ? this.rows.map((row) => fresh.get(row.target.groupNo) ?? row) : checked;
    // A result stays if its hall was not checked again or still has input. Otherwise it is
    // dropped, so that an old failure does not stand beside a row with nothing left to do.
    this.results = new Map(
      [...this.results].filter(([groupNo]) => fresh.get(groupNo)?.input !== undefined || !fresh.has(groupNo)),
    );
    this.notifyListener();
  }

  /** One result for each item, whatever came back. */
  private async send(chunk: BatchAwaySession[]): Promise<BatchResultItem[]> {
    const key = JSON.stringify(chunk);
    const requestId = this.requestIds.get(key) ?? createHallRequestId();
    this.requestIds.set(key, requestId);
    const failed = ({ group_no }: BatchAwaySession, message: string): BatchResultItem => ({
      group_no,
      success: false,
      retryable: true,
      message,
    });
    try {
      const { items = [] } = await untilAnswered(
        (id) => this.repository.batchAwaySessions(chunk, id),
        requestId,
      );
      // A partial answer keeps the id for another try with the same chunk.
      if (items.length === chunk.length) this.requestIds.delete(key);
      // Goes by what was sent, not by what came back: a hall missing from the answer becomes a
      // retryable failure, and an unknown one is ignored.
      return chunk.map(
        (item) => items.find(({ group_no }) => group_no === item.group_no) ?? failed(item, NO_RESULT),
      );
    } catch (failure) {
      // Nothing is thrown on, so the loop in `start` goes on with the next chunk.
      return chunk.map((item) => failed(item, HallApiError.from(failure).msg || NO_RESULT));
    }
  }

  private tellCounts(): void {
    const { successes, failures } = this;
    // Failures decide first: 3 successes and 2 failures give a warning with both numbers. With
    // neither, no hall could be left.
    if (failures) toast.warning(`离场成功 ${successes} 个群聊，失败 ${failures} 个`);
    else if (successes) toast.success(`已在 ${successes} 个群聊离场`);
    else toast.warning('当前没有可离场的服务中麦序');
  }
}
