// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ZRApp } from '../../../base/Service/ZRApp';
import { HallApiError } from '../../core/api/HallApiError';
import {
  clearRecalculationRecord,
  findCalendarRecalculation,
  submitCalendarRecalculation,
  submitWindowRecalculation,
} from './recalculationJournal';

/**
 * Spelled out rather than built with recalculationRecordKey, so that a changed key format fails
 * here: entries under the former key would no longer be found.
 */
const key = 'hall.benefit-recalculations:["","u1"]';
const input = { cycle: 'weekly_wednesday' as const, at: '2026-10-12T01:00:00+08:00', reason: '补录' };
const stored = () => JSON.parse(window.sessionStorage.getItem(key) ?? '[]');

/**
 * Answers are used up in turn and the last one repeats: with `fails, works` the first call fails
 * and later ones succeed. Both methods draw from the same queue.
 */
function clientThat(...answers: (() => Promise<unknown>)[]) {
  const answer = () => (answers.length > 1 ? answers.shift()! : answers[0])();
  return {
    recalculateBenefitSettlements: vi.fn(answer),
    recalculateBenefitWindowSettlement: vi.fn(answer),
  };
}
const fails =
  (status: number, code = 'X') =>
  () =>
    Promise.reject(new HallApiError(status, code, `失败 ${status}`));
const works = () => Promise.resolve({});

// The login comes first, because clearing the record builds its key from it. Emptying the storage
// alone isn't enough: the module's cache would carry the last test's operations over.
beforeEach(() => {
  Object.assign(ZRApp.loginInfo, { uid: 'u1', token: 't', appID: '' });
  window.sessionStorage.clear();
  clearRecalculationRecord();
});
afterEach(() => vi.restoreAllMocks());

test('a recalculation is written down before it leaves, and forgotten after its answer', async () => {
  let written: unknown[] = [];
  // Looks into the storage while the request is being made, the one moment at which the entry has
  // to be there already.
  const client = clientThat(async () => {
    written = stored();
  });
  await submitCalendarRecalculation(client, ' g1 ', input);
  // `at` is a Monday at UTC+8. That week began on Wednesday, 7 October, 00:00 there, which is 6
  // October, 16:00 UTC.
  expect(written).toMatchObject([{ groupNo: 'g1', periodStart: '2026-10-06T16:00:00.000Z', input }]);
  expect(window.sessionStorage.getItem(key)).toBeNull();
});

describe('after a failure', () => {
  test.each([
    [409, 'X', false],
    [422, 'X', false],
    [409, 'HALL_IDEMPOTENCY_CONFLICT', true],
    [408, 'X', true],
    [429, 'X', true],
    [503, 'X', true],
    [0, 'X', true],
  ])('%i %s: kept %s', async (status, code, kept) => {
    const client = clientThat(fails(status, code), works);
    await expect(submitCalendarRecalculation(client, 'g1', input)).rejects.toThrow(`失败 ${status}`);
    expect(stored()).toHaveLength(kept ? 1 : 0);
    // Another instant of the same period is the same recalculation.
    await submitCalendarRecalculation(client, 'g1', { ...input, at: '2026-10-13T09:00:00+08:00' });
    const [first, second] = client.recalculateBenefitSettlements.mock.calls as unknown as [
      string,
      { request_id: string; at: string },
    ][];
    // A kept entry goes out again as it was recorded, with its old id and its old `at`. A dropped
    // one is made anew from the new input.
    expect(second[1].request_id === first[1].request_id).toBe(kept);
    expect(second[1].at === first[1].at).toBe(kept);
  });

  test('another reason is refused until the outcome is known', async () => {
    const client = clientThat(fails(503));
    await expect(submitCalendarRecalculation(client, 'g1', input)).rejects.toThrow();
    const other = submitCalendarRecalculation(client, 'g1', { ...input, reason: '其他' });
    await expect(other).rejects.toThrow('不能另起一次重算');
    expect(findCalendarRecalculation('g1', input.cycle, input.at)?.input.reason).toBe('补录');
  });
});

test('two presses send one request', async () => {
  const client = clientThat(works);
  const window1 = { schema_version: 1 as const, base_revision: '2', reason: '补录' };
  const submit = () => submitWindowRecalculation(client, 'g1', 'w1', window1);
  // The first call records its operation and sets `pending` without waiting for anything, so the
  // second one already finds it and joins.
  await Promise.all([submit(), submit()]);
  expect(client.recalculateBenefitWindowSettlement).toHaveBeenCalledTimes(1);
});

test('nothing leaves that could not be written down', async () => {
  const client = clientThat(works);
  // This storage swallows writes without throwing, so only reading the value back can reveal the
  // loss.
  const silent = { getItem: () => null, setItem() {}, removeItem() {} } as unknown as Storage;
  vi.spyOn(window, 'sessionStorage', 'get').mockReturnValue(silent);
  await expect(submitCalendarRecalculation(client, 'g1', input)).rejects.toThrow(
    '浏览器无法保存或清理重算恢复记录',
  );
  // An invalid operation is refused before the storage is tried, hence another message than above.
  const daily = submitCalendarRecalculation(client, 'g1', { ...input, at: '' });
  await expect(daily).rejects.toThrow('重算参数无效，请重新选择周期并填写原因');
  expect(client.recalculateBenefitSettlements).not.toHaveBeenCalled();
});

// Broken JSON, something other than a list, an entry with nothing but an id, and 21 entries where
// 20 are allowed.
test.each(['{', '{}', '[{"id":"web_settlement_x_1"}]', `[${'{},'.repeat(20)}{}]`])(
  'a damaged journal stops everything until somebody clears it: %s',
  async (damaged) => {
    window.sessionStorage.setItem(key, damaged);
    const client = clientThat(works);
    await expect(submitCalendarRecalculation(client, 'g1', input)).rejects.toThrow('重算恢复记录损坏');
    expect(window.sessionStorage.getItem(key)).toBe(damaged);
    clearRecalculationRecord();
    await submitCalendarRecalculation(client, 'g1', input);
    // One call in all: the refused attempt never reached the client.
    expect(client.recalculateBenefitSettlements).toHaveBeenCalledTimes(1);
  },
);
