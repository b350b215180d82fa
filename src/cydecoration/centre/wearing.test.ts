// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import type { WalletAccountStore } from '../../cywallet/state/WalletAccountStore';
import { DecorationApiClient } from '../api/DecorationApiClient';
import { DecorationCentreVM } from './DecorationCentreVM';
import type { RedemptionJournal } from './RedemptionJournal';

// Real timers come back after each test, even a failed one, so a faked clock can't leak.
afterEach(() => void vi.useRealTimers());

it('a line that swallows everything doesn’t lock in whoever puts on what they have bought', async () => {
  vi.useFakeTimers();
  // These promises never settle and take no notice of a signal, so only a time limit can end the
  // request.
  const silent = () => new Promise<never>(() => {});
  const entitlement = { category: 'chat_bubble', entitlement_id: 'e1' };
  const journal = { getSnapshot: () => ({ loading: false, result: { entitlement } }) };
  const client = new DecorationApiClient({ get: silent, post: silent, put: silent });
  const vm = new DecorationCentreVM(
    client,
    {} as WalletAccountStore,
    journal as unknown as RedemptionJournal,
  );
  // Not awaited: the call can't end before the faked clock moves on.
  void vm.wearRedeemed();
  expect(vm.isBusy).toBe(true);
  // The async form also runs promise callbacks, so the state has settled before it is looked at.
  await vi.advanceTimersByTimeAsync(15_000);
  expect([vm.isBusy, vm.message]).toEqual([false, '权益已发放，但佩戴未完成。可在背包中重试。']);
});
