/*
 * Holds the state for finding facts and changing one of them: the paged list, the selected fact
 * with its draft of value and reason, its history, and the hour being corrected. Opening a fact
 * fills the draft, send writes it, and back returns to the list with a new read. Both lists share
 * the same callbacks, so a read refused with 401, 403 or 404 empties the two lists and the
 * selection.
 */
import { ProviderListener } from '../../../base/Service/Provider';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText } from '../../core/api/HallApiError';
import { PagedList } from '../../core/PagedList';
import type { DataCenterQuery, DataCenterRecord, RecordCorrection } from '../../core/records/dataCenter';
import { currentValueOf } from '../metrics';

export type FactRepository = Pick<
  HallApiClient,
  | 'getDataCenterRecords'
  | 'getDataCenterRecordHistory'
  | 'updateDataCenterRecord'
  | 'revokeDataCenterRecord'
  | 'getSettledHour'
  | 'getSettledHourHistory'
  | 'correctSettledHour'
>;

export type FactMode = 'edit' | 'revoke' | 'history';

/** The reader may not see this any more, or it is gone. */
export const isLost = (failure: unknown) => [401, 403, 404].includes(HallApiError.from(failure).status);

/** The facts that a query finds, and the one of them that is being looked at. */
export class FactRecordsVM extends ProviderListener {
  includeRevoked = false;
  /** The hour that is being corrected in place of the list. */
  settledSlot = '';
  selected?: { fact: DataCenterRecord; mode: FactMode };
  value = '';
  reason = '';

  private readonly changed = () => this.notifyListener();
  private readonly failed = (failure: unknown) => {
    if (isLost(failure)) this.forget();
    return hallRequestErrorText(failure);
  };
  /**
   * Initializers run from top to bottom, so changed and failed have to be declared above the two
   * lists that take them.
   */
  readonly facts = new PagedList<DataCenterRecord>(({ record_id }) => record_id, this.changed, this.failed);
  readonly history = new PagedList<RecordCorrection>(
    ({ correction_id }) => correction_id,
    this.changed,
    this.failed,
  );

  constructor(
    readonly repository: FactRepository,
    readonly groupNo: string,
    private readonly query: DataCenterQuery,
  ) {
    super();
  }

  override didMount(): void {
    void this.load();
  }

  override didUnMount(): void {
    this.facts.read.drop();
    this.history.read.drop();
  }

  get error(): string {
    return this.facts.read.error || this.history.read.error;
  }

  /** The name of what is shown; the list has none. */
  get view(): string {
    const { selected, settledSlot } = this;
    return selected ? `${selected.mode} ${selected.fact.record_id}` : settledSlot;
  }

  readonly load = (): Promise<boolean> => {
    // A history that was refused has left its reason above the list.
    this.history.clear();
    // Copied once for each load, so later pages ask with the same filter as the first, even if
    // includeRevoked has changed since.
    const query = { ...this.query, includeRevoked: this.includeRevoked, limit: 50 };
    return this.facts.open((cursor) =>
      this.repository.getDataCenterRecords(this.groupNo, { ...query, cursor }),
    );
  };

  setIncludeRevoked(include: boolean): void {
    this.includeRevoked = include;
    // Unlike back, this clears the old rows before reading, since they answer to the other setting
    // of the filter.
    this.facts.clear();
    void this.load();
  }

  open(fact: DataCenterRecord, mode: FactMode): void {
    this.selected = { fact, mode };
    this.value = currentValueOf(fact);
    this.reason = '';
    this.history.clear();
    // The error getter prefers the text of the list, so an old one would hide a failure of the
    // history.
    this.facts.read.error = '';
    this.changed();
    if (mode !== 'history') return;
    void this.history.open((cursor) =>
      this.repository.getDataCenterRecordHistory(this.groupNo, fact.record_id, cursor),
    );
  }

  type(change: Partial<Pick<FactRecordsVM, 'value' | 'reason'>>): void {
    Object.assign(this, change);
    this.changed();
  }

  /** The list as it was stays until the new one is there. */
  readonly back = (): Promise<boolean> => {
    this.selected = undefined;
    this.settledSlot = '';
    return this.load();
  };

  correctHour(slotId: string): void {
    this.settledSlot = slotId;
    this.changed();
  }

  /** One attempt at what has been typed. */
  async send(requestId: string): Promise<true> {
    const { fact, mode } = this.selected!;
    // The revision is the one that was read with the fact, so the write names the state the reader
    // had in view.
    const { record_id: id, revision } = fact;
    const reason = this.reason.trim();
    try {
      await (mode === 'revoke'
        ? this.repository.revokeDataCenterRecord(this.groupNo, id, revision, reason, requestId)
        : this.repository.updateDataCenterRecord(this.groupNo, id, revision, this.value, reason, requestId));
      return true;
    } catch (failure) {
      // The state is emptied and listeners are told first. The failure is then thrown on, so that
      // the caller's request learns of it too.
      if (isLost(failure)) this.loseAccess();
      throw failure;
    }
  }

  /**
   * An arrow function, because SettledHourCorrection receives it as a bare callback. settledSlot
   * is not touched, so an hour in view stays there until back is called.
   */
  readonly loseAccess = () => {
    this.forget();
    this.facts.read.drop();
    this.history.read.drop();
    this.changed();
  };

  /**
   * The read errors are left alone, so the reason for a refusal still shows above the emptied
   * list.
   */
  private forget(): void {
    this.selected = undefined;
    this.value = '';
    this.reason = '';
    for (const list of [this.facts, this.history]) {
      list.items = undefined;
      list.cursor = '';
    }
  }
}
