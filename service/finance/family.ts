import type { Family } from '../Family.ts';
import { financeRoutes, ruleRoutes } from './routes.ts';
import { addFinance } from './samples.ts';
import { forgetPeriodsToCome, settleEnded } from './settlements.ts';

export const finance: Family = {
  name: 'finance',
  routes: [ruleRoutes, financeRoutes],
  samples: addFinance,
  starts: forgetPeriodsToCome,
  due: { 'finance.settle': settleEnded },
};
