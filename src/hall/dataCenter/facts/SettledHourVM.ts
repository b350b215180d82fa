/*
 * Holds one settled hour, collects changes to its entries and sends them as one correction,
 * together with the revision that was read. The hour and its history are read separately, but
 * failures of both go through one handler, which drops the hour and the edits once access is lost.
 * Each edit of the changes puts a new array in place and then notifies, and sending needs an hour
 * that has loaded.
 */
import { LatestRead } from '../../../base/Service/LatestRead';
import { ProviderListener } from '../../../base/Service/Provider';
import { hallRequestErrorText } from '../../core/api/HallApiError';
import { PagedList } from '../../core/PagedList';
import type {
  SettledHour,
  SettledHourChange,
  SettledHourRevision,
  SettledMetric,
} from '../../core/records/dataCenter';
import { isValidUid, MOST_HOUR_CHANGES } from '../checks';
import { type FactRepository, isLost } from './FactRecordsVM';

type Entry = Pick<SettledHourChange, 'uid' | 'metric_key'>;
const isSame = (a: Entry, b: Entry) => a.uid === b.uid && a.metric_key === b.metric_key;

/** One hour of service, and what is about to be changed in who counts for it. */
export class SettledHourVM extends ProviderListener {
  hour?: SettledHour;
  changes: SettledHourChange[] = [];
  uid = '';
  metric: SettledMetric = 'normal_mic';
  reason = '';

  private readonly changed = () => this.notifyListener();
  private readonly failed = (failure: unknown) => {
    if (isLost(failure)) this.loseAccess();
    return hallRequestErrorText(failure);
  };
  /**
   * Class fields are set in order, so the two callbacks above must stay before the reads that take
   * them.
   */
  readonly read = new LatestRead(this.changed);
  readonly history = new PagedList<SettledHourRevision>(
    ({ revision }) => revision,
    this.changed,
    this.failed,
  );

  constructor(
    private readonly repository: FactRepository,
    readonly groupNo: string,
    readonly slotId: string,
    private readonly onAccessLost?: () => void,
  ) {
    super();
  }

  override didMount(): void {
    this.load();
  }

  override didUnMount(): void {
    this.read.drop();
    this.history.read.drop();
  }

  readonly load = (): void => {
    this.history.clear();
    this.hour = undefined;
    // Pending changes go with the entries they were made against; uid, metric and reason survive a
    // reload.
    this.changes = [];
    const take = (hour: SettledHour) => {
      this.hour = hour;
    };
    void this.read.run(() => this.repository.getSettledHour(this.groupNo, this.slotId), take, this.failed);
  };

  readonly showHistory = (): void => {
    this.history.clear();
    this.read.error = '';
    void this.history.open((cursor) =>
      this.repository.getSettledHourHistory(this.groupNo, this.slotId, cursor),
    );
  };

  /**
   * The pair of uid and metric counts, so a member with normal_mic can still be added under
   * another metric. A pending change for the same pair blocks it too, whatever its action.
   */
  get mayAdd(): boolean {
    const added = { uid: this.uid, metric_key: this.metric };
    const known = [...(this.hour?.entries ?? []), ...this.changes];
    return (
      isValidUid(this.uid) &&
      this.changes.length < MOST_HOUR_CHANGES &&
      !known.some((entry) => isSame(entry, added))
    );
  }

  /**
   * At most one change stands per uid and metric: a later one replaces the earlier and goes to the
   * end.
   */
  add(change: SettledHourChange): void {
    this.changes = [...this.changes.filter((one) => !isSame(one, change)), change];
    this.changed();
  }

  addMember(): void {
    const change: SettledHourChange = { uid: this.uid, metric_key: this.metric, action: 'include' };
    this.uid = '';
    this.add(change);
  }

  /**
   * Matches by identity, so it needs the very object from the list; an equal copy removes nothing.
   */
  remove(change: SettledHourChange): void {
    this.changes = this.changes.filter((one) => one !== change);
    this.changed();
  }

  type(change: Partial<Pick<SettledHourVM, 'uid' | 'metric' | 'reason'>>): void {
    Object.assign(this, change);
    this.changed();
  }

  /**
   * Covers what a correction sends, with the reason trimmed alike: a trailing space leaves the key
   * as it was, while another revision or order of changes alters it.
   */
  get key(): string {
    return JSON.stringify([this.groupNo, this.slotId, this.hour?.revision, this.reason.trim(), this.changes]);
  }

  async send(requestId: string): Promise<true> {
    const { groupNo, slotId, changes } = this;
    const reason = this.reason.trim();
    this.history.clear();
    try {
      const { revision } = this.hour!;
      await this.repository.correctSettledHour(groupNo, slotId, revision, reason, changes, requestId);
      return true;
    } catch (failure) {
      // Any other failure keeps the changes and the reason, so the same correction can be sent
      // again; the caller gets the error either way.
      if (isLost(failure)) {
        this.loseAccess();
        this.changed();
      }
      throw failure;
    }
  }

  private loseAccess(): void {
    this.hour = undefined;
    this.history.items = undefined;
    this.history.cursor = '';
    this.changes = [];
    this.reason = '';
    this.uid = '';
    this.onAccessLost?.();
  }
}
