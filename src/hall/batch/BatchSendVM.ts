/*
 * Holds the state of one batch action over many halls and carries it from check to send. check()
 * empties everything and looks at all targets; send() looks at the chosen ones again and sends
 * them in chunks if nothing they would send has changed. Answers land in results, which decide
 * what stays selectable and selected. Both methods raise the run counter and compare it after each
 * wait, so a newer check or an unmount silences what is still under way. Rows, selection and
 * results are replaced, not changed in place, and listeners are notified afterwards.
 */
import { toast } from '../../base/Components/Look/toast';
import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import type { HallApiClient } from '../core/api/HallApiClient';
import { HallApiError } from '../core/api/HallApiError';
import type { ItemList } from '../core/records/common';
import type { BatchQueueEntry, BatchReport, BatchResultItem } from '../core/records/reports';
import { createHallRequestId } from '../core/requestIds';
import { untilAnswered } from '../core/untilAnswered';
import {
  type BatchPreflight,
  type BatchTarget,
  CHUNK_SIZE,
  checkHalls,
  chunkItems,
  isBatchDone,
  preflightQueue,
  preflightReport,
  tellBatchDone,
} from './batch';

type Row = BatchPreflight<BatchQueueEntry | BatchReport>;
/**
 * Compares what would be sent, not the wording: a queue version that went from 4 to 5 makes two
 * rows differ, and so does an input that is gone because the second look failed.
 */
const isSame = (one?: Row, other?: Row) => JSON.stringify(one?.input) === JSON.stringify(other?.input);

/** Signs up, or reports, in the chosen halls: first looks what each allows, and again right before sending. */
export class BatchSendVM extends ProviderListener {
  rows: Row[] = [];
  selected = new Set<string>();
  results = new Map<string, BatchResultItem>();
  loading = false;
  sending = false;
  reportType = 'lights_out';
  /** Ids of chunks that nobody answered yet. */
  private requestIds = new Map<string, string>();
  /** Whatever belongs to an older run counts for nothing. */
  private run = 0;

  constructor(
    readonly action: 'batch-queue' | 'batch-report',
    private readonly targets: BatchTarget[],
    private readonly repository: HallApiClient,
  ) {
    super();
  }

  override didMount(): void {
    void this.check();
  }

  override didUnMount(): void {
    this.run += 1;
  }

  get selectable(): Row[] {
    // A failed hall stays in here unless its result says retryable false, so it can be chosen and
    // sent again.
    return this.rows.filter(({ input, target }) => input && !isBatchDone(this.results.get(target.groupNo)));
  }

  get successes(): number {
    return [...this.results.values()].filter(({ success }) => success).length;
  }

  get failures(): number {
    return this.results.size - this.successes;
  }

  chooseReportType(type: string): void {
    this.reportType = type;
    void this.check();
  }

  toggle(groupNo: string): void {
    const selected = new Set(this.selected);
    if (!selected.delete(groupNo)) selected.add(groupNo);
    this.select(selected);
  }

  toggleAll(): void {
    const all = this.selectable.map(({ target }) => target.groupNo);
    this.select(all.every((groupNo) => this.selected.has(groupNo)) ? [] : all);
  }

  async check(): Promise<void> {
    this.run += 1;
    const { run } = this;
    // sending has to be reset here because a send that this check overtakes returns early and
    // leaves the flag set.
    Object.assign(this, {
      rows: [],
      results: new Map(),
      requestIds: new Map(),
      sending: false,
      loading: true,
    });
    this.select([]);
    const rows = await this.preflight(this.targets);
    if (run !== this.run) return;
    this.rows = rows;
    this.loading = false;
    this.selectUsable(rows);
  }

  async send(): Promise<void> {
    // The flag is set before the first await, so a second call in the same tick ends here and
    // nothing goes out twice.
    if (this.sending || !this.selected.size) return;
    this.run += 1;
    const { run } = this;
    this.sending = true;
    this.notifyListener();
    const before = this.rows.filter(({ target }) => this.selected.has(target.groupNo));
    const rows = await this.preflight(before.map(({ target }) => target));
    if (run !== this.run) return;
    // Rows come back in the order of their targets, so the same index means the same hall in both
    // lists.
    if (rows.some((row, index) => !isSame(row, before[index]))) {
      // Matching by object works because each row carries the very target it was asked for; halls
      // that weren't chosen keep their old row.
      this.rows = this.rows.map((row) => rows.find(({ target }) => target === row.target) ?? row);
      this.requestIds.clear();
      // Just the rechecked rows are passed, so halls that the user had left out stay left out.
      this.selectUsable(rows);
      toast.warning('部分群聊的排档状态已更新，请重新确认');
    } else {
      try {
        // 45 inputs go out as 20, 20 and 5, one request after the other. If one fails, the chunks
        // behind it aren't sent and their halls stay selected, while answers already taken are
        // kept.
        for (const chunk of chunkItems(
          rows.flatMap(({ input }) => input ?? []),
          CHUNK_SIZE,
        )) {
          const { items } = await this.sendChunk(chunk);
          if (run !== this.run) return;
          this.take(items ?? []);
        }
        const { successes, failures } = this;
        if (failures) toast.warning(`成功 ${successes} 个，失败 ${failures} 个`);
        else toast.success(`已完成 ${successes} 个群聊`);
      } catch (failure) {
        if (run !== this.run) return;
        const { msg, isOutcomeOpen } = HallApiError.from(failure);
        toast.error(msg || (isOutcomeOpen ? '未收到操作结果，请重试' : '批量操作失败'));
      }
    }
    this.sending = false;
    this.notifyListener();
  }

  private async sendChunk(chunk: (BatchQueueEntry | BatchReport)[]): Promise<ItemList<BatchResultItem>> {
    const { action, repository, requestIds } = this;
    const key = JSON.stringify([action, chunk]);
    const requestId = requestIds.get(key) ?? createHallRequestId();
    // The id is stored before the request and removed after an answer. When untilAnswered throws,
    // it therefore stays, and sending the same chunk again reuses it. A chunk with other contents
    // has another key and gets a new id.
    requestIds.set(key, requestId);
    const answer = await untilAnswered(
      (id) =>
        action === 'batch-queue'
          ? repository.batchQueueEntries(chunk as BatchQueueEntry[], id)
          : repository.batchReports(chunk as BatchReport[], id),
      requestId,
    );
    requestIds.delete(key);
    return answer;
  }

  private take(items: BatchResultItem[]): void {
    this.results = new Map([...this.results, ...items.map((item) => [item.group_no, item] as const)]);
    // Finished halls leave the selection, so the next send covers just what can be retried or got
    // no answer.
    this.select([...this.selected].filter((groupNo) => !isBatchDone(this.results.get(groupNo))));
    tellBatchDone(this.action, items);
  }

  private selectUsable(rows: Row[]): void {
    this.select(rows.filter(({ input }) => input).map(({ target }) => target.groupNo));
  }

  private select(groupNos: Iterable<string>): void {
    this.selected = new Set(groupNos);
    this.notifyListener();
  }

  private preflight(targets: BatchTarget[]): Promise<Row[]> {
    const uid = ZRApp.loginInfo.activeUID;
    return checkHalls(
      targets,
      (target): Promise<Row> =>
        this.action === 'batch-queue'
          ? preflightQueue(this.repository, target, uid)
          : preflightReport(target, this.reportType),
    );
  }
}
