/*
 * Defines the form in which a recalculation with an unknown outcome is kept, and checks, builds
 * and identifies such records. New ones come from calendarRecalculation or windowRecalculation,
 * are reduced to their stored fields by normalizeRecalculationOperation, and have to pass
 * isValidRecalculationOperation to count as usable. The operation key is the same for the same
 * hall and period, or the same hall and window, whatever the reason or ID. Having a windowID is
 * what tells the two kinds apart throughout.
 */
import type {
  SettlementRecalculation,
  WindowRecalculation as WindowRecalculationRequest,
} from '../../core/records/finance';
import { hasControlCharacter } from '../fieldChecks';
import { settlementPeriodStart } from '../periods';
import { isPlainObject } from '../ruleModel';

/** A recalculation whose outcome isn't known yet, in the form in which the tab keeps it. */
export interface CalendarRecalculation {
  id: string;
  groupNo: string;
  /**
   * Start of the period that input.at falls into; validation refuses a record where the two
   * disagree.
   */
  periodStart: string;
  input: CalendarRecalculationInput;
}

export type CalendarRecalculationInput = Omit<SettlementRecalculation, 'request_id'>;

export interface WindowRecalculation {
  id: string;
  groupNo: string;
  windowID: string;
  input: WindowRecalculationInput;
}

export type WindowRecalculationInput = Omit<WindowRecalculationRequest, 'request_id'>;

export type RecalculationOperation = (CalendarRecalculation | WindowRecalculation) & {
  /** The request while it runs. Never stored. */
  pending?: Promise<unknown>;
};

export const SETTLEMENT_CYCLES = new Set(['daily', 'weekly_monday', 'weekly_wednesday', 'monthly']);
const LARGEST_REVISION = '18446744073709551615';

/** The journal itself is in trouble: nothing new may go out until somebody has looked at the history. */
export class BenefitSettlementRecoveryError extends Error {
  override readonly name = 'BenefitSettlementRecoveryError';
}

export const settlementRecoveryError = (reason: string) =>
  new BenefitSettlementRecoveryError(
    `${reason}。已停止提交新重算，请先核对历史计算记录；确认后可手动清理本标签页当前账号的恢复记录。`,
  );

/** "" for an instant that is none: the operation is refused then. */
function periodStartIso(instant: string, cycle: string): string {
  const start = settlementPeriodStart(instant, cycle);
  return Number.isNaN(start) ? '' : new Date(start).toISOString();
}

/**
 * Two instants within one period give the same key, because the start of the period stands in it
 * instead of the instant. JSON keeps the parts apart, whatever characters a hall number holds.
 */
export const calendarOperationKey = (groupNo: string, cycle: string, instant: string) =>
  JSON.stringify(['calendar', groupNo.trim(), cycle, periodStartIso(instant, cycle)]);

export const windowOperationKey = (groupNo: string, windowID: string) =>
  JSON.stringify(['window', groupNo.trim(), windowID]);

export const operationKeyOf = (operation: RecalculationOperation) =>
  'windowID' in operation
    ? windowOperationKey(operation.groupNo, operation.windowID)
    : calendarOperationKey(operation.groupNo, operation.input.cycle, operation.input.at);

export const isBoundedText = (value: unknown, maximum: number): value is string =>
  typeof value === 'string' && value.length >= 1 && value.length <= maximum;

const isTrimmedText = (value: unknown, maximum: number): value is string =>
  isBoundedText(value, maximum) && value === value.trim();

/**
 * A time zone is required, seconds are not. The pattern alone would let month 13 through;
 * Date.parse turns that down.
 */
export const isIsoInstant = (value: unknown): value is string =>
  isBoundedText(value, 64) &&
  /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(:\d{2}(\.\d{1,9})?)?(Z|[+-]\d{2}:\d{2})$/.test(value) &&
  !Number.isNaN(Date.parse(value));

/**
 * Length counts UTF-16 units, spreading counts code points. 200 emoji of two units each just fit
 * both limits, while 201 Chinese characters pass the first and fail the second.
 */
export const isRecalculationReason = (value: unknown) =>
  isTrimmedText(value, 400) && [...value].length <= 200 && !hasControlCharacter(value);

/**
 * Compared as text, since a number would lose digits at this size. Without leading zeros, fewer
 * digits mean a smaller value, and with equal length the order of the text is that of the numbers.
 */
const isRevision = (value: unknown) =>
  typeof value === 'string' &&
  /^(0|[1-9]\d{0,19})$/.test(value) &&
  (value.length < LARGEST_REVISION.length || value <= LARGEST_REVISION);

export function isValidRecalculationOperation(value: unknown): value is RecalculationOperation {
  if (!isPlainObject(value) || !isPlainObject(value.input)) return false;
  const { id, groupNo, input } = value;
  // Has to match what newOperationId produces, or fresh records would be refused.
  if (typeof id !== 'string' || !/^web_settlement_\d+_[a-z0-9]{1,16}$/.test(id)) return false;
  if (!isTrimmedText(groupNo, 256) || !isRecalculationReason(input.reason)) return false;
  if ('windowID' in value)
    return (
      isTrimmedText(value.windowID, 256) && input.schema_version === 1 && isRevision(input.base_revision)
    );
  const { periodStart } = value;
  const { cycle, at } = input;
  if (!isIsoInstant(periodStart) || !isIsoInstant(at)) return false;
  if (typeof cycle !== 'string' || !SETTLEMENT_CYCLES.has(cycle)) return false;
  const start = settlementPeriodStart(periodStart, cycle);
  // The stored start must be a true start of its cycle, and the instant must lie in that same
  // period. NaN equals nothing, so a start that can't be worked out fails here too.
  return start === Date.parse(periodStart) && start === settlementPeriodStart(at, cycle);
}

/** Only what is stored, in the order in which it is stored. */
export function normalizeRecalculationOperation(operation: RecalculationOperation): RecalculationOperation {
  // Builds a new object field by field, so a pending promise or any extra field doesn't reach the
  // store.
  const { id, groupNo } = operation;
  if ('windowID' in operation) {
    const { base_revision, reason } = operation.input;
    return { id, groupNo, windowID: operation.windowID, input: { schema_version: 1, base_revision, reason } };
  }
  const { cycle, at, reason } = operation.input;
  return { id, groupNo, periodStart: operation.periodStart, input: { cycle, at, reason } };
}

/**
 * Cutting off "0." leaves up to eight characters. A random value of exactly 0 would leave none,
 * hence the "0" at the end, as the pattern for IDs asks for at least one.
 */
export const newOperationId = () =>
  `web_settlement_${Date.now()}_${Math.random().toString(36).slice(2, 10) || '0'}`;

/**
 * Trims hall and reason, as validation refuses blanks at the ends. An instant that is none gives
 * an empty periodStart, which is refused there as well.
 */
export const calendarRecalculation = (
  groupNo: string,
  { cycle, at, reason }: CalendarRecalculationInput,
): CalendarRecalculation => ({
  id: newOperationId(),
  groupNo: groupNo.trim(),
  periodStart: periodStartIso(at, cycle),
  input: { cycle, at, reason: reason.trim() },
});

/**
 * Without a base revision the record gets an empty one, which validation doesn't accept as a
 * revision; "0" would pass.
 */
export const windowRecalculation = (
  groupNo: string,
  windowID: string,
  { base_revision = '', reason }: Partial<WindowRecalculationInput> & { reason: string },
): WindowRecalculation => ({
  id: newOperationId(),
  groupNo: groupNo.trim(),
  windowID,
  input: { schema_version: 1, base_revision, reason: reason.trim() },
});
