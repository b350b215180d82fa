/*
 * Bundles the routes and samples of reports, and sends due 'reports.asset' plans to dropAsset.
 */
import type { Family } from '../Family.ts';
import { dropAsset } from './assets.ts';
import { reportRoutes } from './routes.ts';
import { addReports } from './samples.ts';

export const reports: Family = {
  name: 'reports',
  routes: [reportRoutes],
  samples: addReports,
  due: { 'reports.asset': dropAsset },
};
