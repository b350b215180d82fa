import { failureMessage } from '../../../base/Utils/Failure';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError } from '../../core/api/HallApiError';
import { HallErrorCode } from '../../core/records/common';
import type { BenefitSettlement, SettlementCycle } from '../../core/records/finance';
import { hasControlCharacter } from '../fieldChecks';
import { isAccessLoss } from './access';
import { BenefitSettlementRecoveryError } from './recalculationFormat';
import {
  clearRecalculationRecord,
  findCalendarRecalculation,
  findWindowRecalculation,
  submitCalendarRecalculation,
  submitWindowRecalculation,
} from './recalculationJournal';

/** The settlement page that the dialog stands on. */
export interface RecalculatedPage {
  readonly repository: Pick<
    HallApiClient,
    'recalculateBenefitSettlements' | 'recalculateBenefitWindowSettlement'
  >;
  readonly settlement?: BenefitSettlement;
  readonly context: { groupNo: string; windowID: string; cycle: SettlementCycle };
  /** Another number: something else is looked at by now. */
  readonly contextGeneration: number;
  readonly canRecalculate: boolean;
  readonly isAskable: boolean;
  loseAccess(): void;
  readAgain(): void;
  readBehind(): Promise<boolean>;
  notifyListener(): void;
}

/** The dialog that has a period calculated again. It speaks of what is open until the service has answered. */
export class Recalculation {
  isOpen = false;
  reason = '';
  error = '';
  /** A request whose outcome is open was found: it goes out again as it was. */
  restored = false;
  canClear = false;
  submitting = false;
  /** The request whose outcome the service couldn't tell when it was last asked. */
  private unconfirmed = '';

  constructor(private readonly page: RecalculatedPage) {}

  get reasonError(): string {
    const reason = this.reason.trim();
    if (hasControlCharacter(reason)) return '重算原因不能包含换行或控制字符';
    return [...reason].length > 200 ? '重算原因最多 200 字' : '';
  }

  get isReady(): boolean {
    return !this.submitting && this.reason.trim() !== '' && !this.reasonError;
  }

  open(): void {
    this.close();
    this.isOpen = true;
    this.restore();
    this.page.notifyListener();
  }

  close(): void {
    Object.assign(this, {
      isOpen: false,
      reason: '',
      error: '',
      restored: false,
      canClear: false,
      submitting: false,
    });
  }

  readonly cancel = () => {
    this.close();
    this.page.notifyListener();
  };

  write(reason: string): void {
    this.reason = reason;
    this.page.notifyListener();
  }

  readonly submit = async () => {
    const { page, reason } = this;
    const { settlement, context, contextGeneration } = page;
    if (!page.canRecalculate || !this.isReady || !page.isAskable || !settlement?.start_at) return;
    const { groupNo, windowID, cycle } = context;
    // Read before anything is drawn again, so that a second press comes too late.
    this.submitting = true;
    this.error = '';
    page.notifyListener();
    const isCurrent = () => contextGeneration === page.contextGeneration;
    try {
      await (windowID
        ? submitWindowRecalculation(page.repository, groupNo, windowID, {
            schema_version: 1,
            base_revision: settlement.revision,
            reason,
          })
        : submitCalendarRecalculation(page.repository, groupNo, { cycle, at: settlement.start_at, reason }));
      if (!isCurrent()) return;
      this.close();
      page.readAgain();
    } catch (failure) {
      if (!isCurrent()) return;
      const { status, code } = HallApiError.from(failure);
      if (isAccessLoss(status)) {
        page.loseAccess();
        return;
      }
      // Somebody else was faster: the next press is about the calculation that has come since. Only windows name one.
      const isOvertaken =
        windowID !== '' && code === HallErrorCode.settingsConflict && (await page.readBehind());
      if (!isCurrent()) return;
      this.submitting = false;
      const restored = this.restore();
      const unconfirmed = code === HallErrorCode.idempotencyConflict ? restored : '';
      // It may never be able to tell, and nothing else could be sent for this period.
      if (unconfirmed && unconfirmed === this.unconfirmed) this.canClear = true;
      this.unconfirmed = unconfirmed;
      if (isOvertaken) this.error = '其他管理员刚刚重新计算过，已更新为最新结果，再次确认将重新计算';
      else this.fail(failure, '重算失败');
      page.notifyListener();
    }
  };

  /** Only after the user has looked at the history: what is cleared can't be asked for again. */
  readonly clear = () => {
    try {
      clearRecalculationRecord();
      this.restored = false;
      this.canClear = false;
      this.error = '';
    } catch (failure) {
      this.error = failureMessage(failure, '操作失败');
    }
    this.page.notifyListener();
  };

  /** The id of the request whose outcome is open, or "". */
  private restore(): string {
    const { context, settlement } = this.page;
    const { groupNo, windowID, cycle } = context;
    try {
      const recorded = windowID
        ? findWindowRecalculation(groupNo, windowID)
        : findCalendarRecalculation(groupNo, cycle, settlement?.start_at ?? '');
      // A refusal for good has ended what was restored before: its reason may be changed again.
      this.restored = recorded !== undefined;
      if (recorded) this.reason = recorded.input.reason;
      return recorded?.id ?? '';
    } catch (failure) {
      this.fail(failure, '操作失败');
      this.canClear = true;
      return '';
    }
  }

  private fail(failure: unknown, fallback: string): void {
    this.error = failureMessage(failure, fallback);
    if (failure instanceof BenefitSettlementRecoveryError) this.canClear = true;
  }
}
