import type { Family } from '../Family.ts';
import { dataCenterRoutes } from './dataCenter/routes.ts';

export const guild: Family = {
  name: 'guild',
  routes: [dataCenterRoutes],
};
