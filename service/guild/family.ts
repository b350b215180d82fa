/*
 * Joins the guild parts into one family: both sets of routes, the samples, and one list of errands
 * from pending certifications and pending platform wishes.
 */
import type { Family } from '../Family.ts';
import { pendingCertifications } from './certifications.ts';
import { dataCenterRoutes } from './dataCenter/routes.ts';
import { pendingWishes } from './platforms.ts';
import { guildRoutes } from './routes.ts';
import { addGuilds } from './samples.ts';

export const guild: Family = {
  name: 'guild',
  routes: [guildRoutes, dataCenterRoutes],
  samples: addGuilds,
  errands: {
    title: '审核公会与平台',
    open: (service) => [...pendingCertifications(service), ...pendingWishes(service)],
  },
};
