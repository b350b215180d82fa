import type { Family } from '../Family.ts';
import { drawSpeed, endOverdue, liveUpTo, showOnMic } from './clock.ts';
import { runtimeRoutes } from './routes/runtime.ts';
import { settingsRoutes } from './routes/settings.ts';
import { addHalls } from './samples.ts';

export const hall: Family = {
  name: 'hall',
  routes: [settingsRoutes, runtimeRoutes],
  samples: addHalls,
  due: {
    'hall.clock': liveUpTo,
    'hall.speed': drawSpeed,
    'hall.onMic': showOnMic,
    'hall.overdue': endOverdue,
  },
};
