/*
 * Bundles the routes, sample data, start hook and `finance.settle` handler of finance into one
 * object for the service to take up.
 */
import type { Family } from '../Family.ts';
import { financeRoutes, ruleRoutes } from './routes.ts';
import { addFinance } from './samples.ts';
import { settleEnded, wakeSettling } from './settlements.ts';

export const finance: Family = {
  name: 'finance',
  routes: [ruleRoutes, financeRoutes],
  samples: addFinance,
  starts: wakeSettling,
  due: { 'finance.settle': settleEnded },
};
