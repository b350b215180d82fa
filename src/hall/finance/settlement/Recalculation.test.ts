// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ZRApp } from '../../../base/Service/ZRApp';
import { HallApiError } from '../../core/api/HallApiError';
import type { BenefitSettlement } from '../../core/records/finance';
import { type RecalculatedPage, Recalculation } from './Recalculation';
import { clearRecalculationRecord } from './recalculationJournal';

// Each case starts with a signed-in user and an empty journal; otherwise a request left open by
// one case would be restored in the next.
beforeEach(() => {
  Object.assign(ZRApp.loginInfo, { uid: 'u1', token: 't', appID: '' });
  clearRecalculationRecord();
});

/** The dialog after each of these refusals: what it says, and whether the journal may be cleared. */
async function afterRefusals(windowID: string, refusals: [status: number, body: object][]) {
  const answers = refusals.map(([status, data]) =>
    HallApiError.from({ status, error: { response: { status, data } } }),
  );
  // Each request takes the next refusal off the list, and that is what ends the loop below. A
  // submit that returned early without asking would leave the list as it is.
  const refuse = () => Promise.reject(answers.shift());
  const page: RecalculatedPage = {
    repository: { recalculateBenefitSettlements: refuse, recalculateBenefitWindowSettlement: refuse },
    settlement: { start_at: '2026-10-12T00:00:00+08:00', revision: '1' } as BenefitSettlement,
    context: { groupNo: 'g1', windowID, cycle: 'daily' },
    ...{ contextGeneration: 0, canRecalculate: true, isAskable: true },
    ...{ loseAccess: vi.fn(), readAgain: vi.fn(), notifyListener: vi.fn() },
    // The newer result counts as read, so the window case gets the text about another
    // administrator instead of the service's own message.
    readBehind: () => Promise.resolve(true),
  };
  const recalculation = new Recalculation(page);
  const seen: [string, boolean][] = [];
  while (answers.length) {
    // Opening wipes the reason, so it has to be written again before each submit.
    recalculation.open();
    recalculation.write('补录');
    await recalculation.submit();
    seen.push([recalculation.error, recalculation.canClear]);
  }
  return seen;
}

const unknown: [number, object] = [409, { code: 'HALL_IDEMPOTENCY_CONFLICT', msg: '结果尚未确认' }];
const busy: [number, object] = [503, { msg: '服务繁忙' }];

// In the last case the busy answer breaks the row of unknown outcomes. The third refusal therefore
// counts as the first again, and only the fourth, straight after it, allows clearing.
test.each<[string, string, [number, object][], [string, boolean][]]>([
  [
    'a window that somebody else has calculated meanwhile',
    'w1',
    [[409, { msg: '已更新' }]],
    [['其他管理员刚刚重新计算过，已更新为最新结果，再次确认将重新计算', false]],
  ],
  ['a period of the calendar, refused', '', [[409, { msg: '该周期正在结算' }]], [['该周期正在结算', false]]],
  [
    'an outcome that stays unknown',
    '',
    [unknown, busy, unknown, unknown],
    [
      ['结果尚未确认', false],
      ['服务繁忙', false],
      ['结果尚未确认', false],
      ['结果尚未确认', true],
    ],
  ],
])('%s', async (_, windowID, refusals, seen) => {
  expect(await afterRefusals(windowID, refusals)).toEqual(seen);
});
