/*
 * Keeps an account's unsettled recalculations both in sessionStorage and in a cached record. A
 * submit function derives a key from what is to be recalculated, and `submit` looks it up to join,
 * repeat or create an operation. startRecalculation then saves to the storage, updates the memory
 * and posts, in this order, and takes the entry out again when the outcome is settled. Storage is
 * changed before memory throughout, so a failed write leaves the record in memory as it was. The
 * `pending` promise on an operation marks a request under way.
 */
import { ZRApp } from '../../../base/Service/ZRApp';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError } from '../../core/api/HallApiError';
import {
  type CalendarRecalculationInput,
  calendarOperationKey,
  calendarRecalculation,
  isBoundedText,
  isValidRecalculationOperation,
  normalizeRecalculationOperation,
  operationKeyOf,
  type RecalculationOperation,
  settlementRecoveryError,
  type WindowRecalculationInput,
  windowOperationKey,
  windowRecalculation,
} from './recalculationFormat';

/**
 * The journal of recalculations whose outcome isn't known: written before a request leaves, and emptied once the
 * service has said yes or no. Whoever asks again sends the same request, so that money is never worked out twice.
 */

type Client = Pick<HallApiClient, 'recalculateBenefitSettlements' | 'recalculateBenefitWindowSettlement'>;
/**
 * Keyed by what is recalculated, not by request id, so a period or a window has at most one open
 * operation.
 */
type Operations = Map<string, RecalculationOperation>;

/**
 * `key` is the storage key of the account the record was loaded for. The map is changed in place,
 * so all who hold the record see the same state.
 */
export interface RecalculationRecord {
  key: string;
  operations: Operations;
}

const MAX_OPERATIONS = 20;
/**
 * Counted in string length, not bytes. Both limits hold for reading and for writing, so nothing is
 * saved that a later load would refuse for its size.
 */
const MAX_LENGTH = 65_536;
const LOCKED = '请恢复原原因并原样重试，不能另起一次重算';

/**
 * Calls have to share the same operation objects: joining needs their `pending`, and removing
 * compares them by identity. After a page reload the storage is read again.
 */
const recalculationRecordCache = new Map<string, RecalculationRecord>();

/** Belongs to the account: another one that logs in in this tab neither sees nor repeats its requests. */
export function recalculationRecordKey(): string {
  const { activeUID: uid, appID = '' } = ZRApp.loginInfo;
  if (!isBoundedText(uid, 256) || typeof appID !== 'string' || appID.length > 256)
    throw new Error('请先登录，再重新打开财务中心');
  // JSON keeps the two parts apart. Joined by a bare colon, "a:b" with "c" and "a" with "b:c"
  // would give the same key.
  return `hall.benefit-recalculations:${JSON.stringify([appID, uid])}`;
}

export function loadRecalculationRecord(): RecalculationRecord {
  const key = recalculationRecordKey();
  const cached = recalculationRecordCache.get(key);
  if (cached) return cached;
  let stored: string | null;
  try {
    stored = window.sessionStorage.getItem(key);
  } catch {
    throw settlementRecoveryError('无法读取重算恢复记录');
  }
  const record = { key, operations: stored === null ? new Map() : readOperations(stored) };
  // Reached only when reading went well, so a damaged journal throws again at each load until it
  // is cleared.
  recalculationRecordCache.set(key, record);
  return record;
}

/** Nothing is dropped or repaired: a lost entry could let the same money be worked out twice. */
function readOperations(stored: string): Operations {
  const damaged = settlementRecoveryError('重算恢复记录损坏或超出安全范围，不能自动丢弃');
  let list: unknown;
  try {
    // Text that is too long isn't parsed at all; the undefined then fails the array check below.
    list = stored.length <= MAX_LENGTH ? JSON.parse(stored) : undefined;
  } catch {
    throw damaged;
  }
  if (!Array.isArray(list) || list.length > MAX_OPERATIONS || !list.every(isValidRecalculationOperation))
    throw damaged;
  // Keys aren't stored but worked out again from each entry.
  const operations: Operations = new Map(
    list.map((operation) => [operationKeyOf(operation), normalizeRecalculationOperation(operation)]),
  );
  const ids = new Set(list.map((operation) => operation.id));
  // Entries with the same key fall together in the map, so two for one period give a size of 1
  // against a length of 2. Repeated ids show in the same way.
  if (operations.size < list.length || ids.size < list.length) throw damaged;
  return operations;
}

/**
 * Leaves `record.operations` alone: callers pass a changed copy and adopt the change only once
 * this has returned. The limits are checked before the storage is touched.
 */
export function saveRecalculationRecord(record: RecalculationRecord, operations = record.operations): void {
  const text = JSON.stringify([...operations.values()].map(normalizeRecalculationOperation));
  if (operations.size > MAX_OPERATIONS || text.length > MAX_LENGTH)
    throw settlementRecoveryError('待确认重算过多，请先处理现有记录');
  // An empty journal is a missing entry, not "[]". getItem answers null for it, so one comparison
  // below serves both cases.
  const expected = operations.size > 0 ? text : null;
  let written: string | null | undefined;
  try {
    const storage = window.sessionStorage;
    if (expected === null) storage.removeItem(record.key);
    else storage.setItem(record.key, expected);
    // Read back, because a storage may ignore a write without throwing.
    written = storage.getItem(record.key);
  } catch {
    // Undefined equals neither a text nor null, so a storage that throws always ends in the error
    // below.
    written = undefined;
  }
  if (written !== expected) throw settlementRecoveryError('浏览器无法保存或清理重算恢复记录');
}

export function removeRecalculationOperation(
  record: RecalculationRecord,
  operationKey: string,
  operation: RecalculationOperation,
): void {
  // Compared by identity: if another operation has taken this place meanwhile, it has to stay.
  if (record.operations.get(operationKey) !== operation) return;
  const rest = new Map(record.operations);
  rest.delete(operationKey);
  // If this throws, the entry stays in memory too, and the next attempt repeats the same request
  // id.
  saveRecalculationRecord(record, rest);
  record.operations.delete(operationKey);
}

/**
 * The operation's id goes out as `request_id`, so a repeat carries the same one. Having a
 * `windowID` is what tells the two kinds apart.
 */
function post(client: Client, operation: RecalculationOperation): Promise<unknown> {
  const { groupNo, id: request_id } = operation;
  return 'windowID' in operation
    ? client.recalculateBenefitWindowSettlement(groupNo, operation.windowID, {
        ...operation.input,
        request_id,
      })
    : client.recalculateBenefitSettlements(groupNo, { ...operation.input, request_id });
}

/**
 * There is no await before `pending` is set, so a second call can't slip in between the recording
 * and the sending.
 */
export async function startRecalculation(
  client: Client,
  record: RecalculationRecord,
  operationKey: string,
  operation: RecalculationOperation,
): Promise<unknown> {
  if (!isValidRecalculationOperation(operation)) throw new Error('重算参数无效，请重新选择周期并填写原因');
  // Saved as a copy first: if that fails, memory is unchanged and nothing has been sent.
  saveRecalculationRecord(record, new Map(record.operations).set(operationKey, operation));
  record.operations.set(operationKey, operation);

  // Swaps the storage error for one that says how the request itself ended, which the user needs
  // to know before repeating it.
  const remove = (failed: string) => {
    try {
      removeRecalculationOperation(record, operationKey, operation);
    } catch {
      throw settlementRecoveryError(failed);
    }
  };
  const run = async () => {
    // The record may have been loaded before another account logged in. Nothing is sent then, and
    // the entry stays with the account it belongs to.
    if (recalculationRecordKey() !== record.key)
      throw new Error('登录账号已变化，请返回原账号处理待确认重算');
    let answer: unknown;
    try {
      answer = await post(client, operation);
    } catch (failure) {
      // A plain 422 is a refusal and removes the entry; after a 503 nobody knows, so it stays for
      // the repeat.
      if (!HallApiError.from(failure).isOutcomeOpen)
        remove('本次请求已被拒绝，但浏览器未能清理恢复记录；请原样重试或核对后清理');
      throw failure;
    }
    // Outside the try, so that a failed clean-up after a success isn't taken for a failed request.
    remove('本次重算已完成，但浏览器未能清理恢复记录；请原样重试以确认原结果');
    return answer;
  };
  // Callers get the promise that settles after `pending` is deleted. Whoever retries right after a
  // failure therefore sends again instead of joining the finished request.
  operation.pending = run().finally(() => {
    delete operation.pending;
  });
  return operation.pending;
}

/** A request that is on its way is joined, one whose outcome is open goes out again as it was. */
async function submit(
  client: Client,
  operationKey: string,
  reason: string,
  create: () => RecalculationOperation,
  locked: string,
): Promise<unknown> {
  const record = loadRecalculationRecord();
  const recorded = record.operations.get(operationKey);
  // Only the reason is compared, without outer blanks. Other differences, such as another `at` in
  // the same period, are passed over and the recorded input is sent.
  if (recorded && recorded.input.reason !== reason.trim()) throw new Error(locked);
  return recorded?.pending ?? startRecalculation(client, record, operationKey, recorded ?? create());
}

export async function submitCalendarRecalculation(
  client: Client,
  groupNo: string,
  input: CalendarRecalculationInput,
): Promise<unknown> {
  const key = calendarOperationKey(groupNo, input.cycle, input.at);
  const create = () => calendarRecalculation(groupNo, input);
  return submit(client, key, input.reason, create, `当前周期仍有待确认重算，${LOCKED}`);
}

export async function submitWindowRecalculation(
  client: Client,
  groupNo: string,
  windowID: string,
  input: Omit<WindowRecalculationInput, 'base_revision'> & { base_revision?: string },
): Promise<unknown> {
  // The revision isn't part of the key: an open recalculation goes out with the `base_revision` it
  // was recorded with, even if the caller now passes another.
  const key = windowOperationKey(groupNo, windowID);
  const create = () => windowRecalculation(groupNo, windowID, input);
  return submit(client, key, input.reason, create, `当前资格窗口仍有待确认重算，${LOCKED}`);
}

function findOperation(operationKey: string): RecalculationOperation | undefined {
  const operation = loadRecalculationRecord().operations.get(operationKey);
  return operation && normalizeRecalculationOperation(operation);
}

export const findCalendarRecalculation = (groupNo: string, cycle: string, at: string) =>
  findOperation(calendarOperationKey(groupNo, cycle, at));

export const findWindowRecalculation = (groupNo: string, windowID: string) =>
  findOperation(windowOperationKey(groupNo, windowID));

/** Clears a damaged journal, too, since nothing of it is read. */
export function clearRecalculationRecord(): void {
  const key = recalculationRecordKey();
  const cached = recalculationRecordCache.get(key);
  // A running request still needs its entry: were it gone, an open outcome would leave nothing to
  // repeat.
  if (cached && [...cached.operations.values()].some((operation) => operation.pending))
    throw new Error('仍有重算请求正在处理中，请等待结果后再核对和清理');
  // An empty map makes the save remove the storage entry. The cache is dropped only after that has
  // worked, and the next load starts from the storage.
  saveRecalculationRecord({ key, operations: new Map() });
  recalculationRecordCache.delete(key);
}
