/*
 * Binds the hall to the service: its routes, sample data, jobs that fall due and reactions to
 * people who join or leave are handed over in one object. Nothing is decided here, since each
 * entry passes its arguments on to a function of a neighbouring module.
 */
import type { Family } from '../Family.ts';
import { enterHall } from './cards.ts';
import { drawSpeed, endOverdue, liveOn, showOnMic, wakeHalls } from './clock.ts';
import { greet, sayGoodbye } from './notices.ts';
import { dropStrangers, stopHall } from './PlaceList.ts';
import { batchRoutes } from './routes/batch.ts';
import { favoriteRoutes } from './routes/favorites.ts';
import { lineupRoutes } from './routes/lineup.ts';
import { memberRoutes } from './routes/members.ts';
import { runtimeRoutes } from './routes/runtime.ts';
import { scheduleRoutes } from './routes/schedules.ts';
import { settingsRoutes } from './routes/settings.ts';
import { addHalls } from './samples.ts';
import { replaceHosts } from './schedules.ts';

export const hall: Family = {
  name: 'hall',
  routes: [
    settingsRoutes,
    runtimeRoutes,
    scheduleRoutes,
    lineupRoutes,
    memberRoutes,
    batchRoutes,
    favoriteRoutes,
  ],
  samples: addHalls,
  starts: wakeHalls,
  joined(service, groupNo, uid, before) {
    enterHall(service, groupNo, uid, before);
    greet(service, groupNo, uid);
  },
  left: sayGoodbye,
  ending: stopHall,
  // The order counts: replaceHosts works on what dropStrangers has left.
  membersChanged(service, groupNo) {
    dropStrangers(service, groupNo);
    replaceHosts(service, groupNo);
  },
  due: {
    'hall.clock': liveOn,
    'hall.speed': drawSpeed,
    'hall.onMic': showOnMic,
    'hall.overdue': endOverdue,
  },
};
