/*
 * Fills the ledger with past entries for each of the sample people, from a history of their own or
 * else the common one. Days are counted back from the service's clock, so the bills look equally
 * recent whenever it starts.
 */
import type { Service } from '../Service.ts';
import { people, type SeedName, uidOf } from '../seed/people.ts';
import { addToLedger, type LedgerEntry } from './rows.ts';

/**
 * Coins are whole ones here, not hundredths, and negative when spent. Each list must run from the
 * oldest to the newest, because bills are paged in the order of adding and not sorted by time.
 */
type Sample = [daysAgo: number, type: LedgerEntry['type'], coins: number];

/** 知夏 has bought for months, 3286.5 coins are left; 阿鹿 can't afford much. */
const histories: Partial<Record<SeedName, Sample[]>> = {
  知夏: [
    [96, 'recharge', 300],
    [95, 'consume', -38],
    [90, 'recharge', 680],
    [88, 'consume', -98],
    [83, 'consume', -52],
    [79, 'consume', -131.25],
    [74, 'recharge', 1280],
    [70, 'consume', -288],
    [66, 'consume', -99],
    [61, 'refund', 99],
    [57, 'consume', -45],
    [52, 'recharge', 60],
    [48, 'consume', -199],
    [44, 'consume', -66],
    [39, 'recharge', 1280],
    [35, 'consume', -68],
    [33, 'consume', -28],
    [29, 'consume', -12.5],
    [27, 'consume', -45],
    [22, 'consume', -131.25],
    [17, 'recharge', 680],
    [12, 'adjust', 12.5],
    [8, 'consume', -36],
    [5, 'consume', -68],
    [1, 'recharge', 300],
  ],
  阿鹿: [
    [20, 'recharge', 60],
    [19, 'consume', -47.5],
  ],
};

/**
 * Leaves 680 - 68 = 612 coins.
 */
const others: Sample[] = [
  [40, 'recharge', 680],
  [30, 'consume', -68],
];

export function addCoins(service: Service): void {
  const now = service.clock.now();
  for (const { name } of people) {
    for (const [daysAgo, type, coins] of histories[name] ?? others) {
      const at = now - daysAgo * 86_400_000;
      // `at` replaces the present time that `addToLedger` would fill in. Rounding keeps the ledger
      // in whole hundredths: -131.25 becomes -13125.
      addToLedger(service, { uid: uidOf(name), type, amount: Math.round(coins * 100), at });
    }
  }
}
