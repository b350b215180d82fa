import { FactSource } from '../../src/hall/core/records/dataCenter.ts';
import type { Family } from '../Family.ts';
import type { Service } from '../Service.ts';
import { addFact, micMetrics, settleHour } from './facts.ts';
import { roundsIn } from './lookups.ts';
import { DAY, HOUR } from './rounds.ts';
import { EVENING, NIGHT, SONGS } from './sampleHalls.ts';

const DAYS = 42;

/** How many people were on the mic, by the hour of the day in Beijing; elsewhere nobody was. */
const busy: [group: string, from: number, people: number][] = [
  [EVENING, 12, 5],
  [SONGS, 18, 4],
  [NIGHT, 21, 0],
];

/** What the sample halls did in the last weeks, so that statistics and payments have something to add up. */
function addHistory(service: Service): void {
  const { store, clock } = service;
  const now = clock.now();
  let draw = 7;
  const next = (most: number) => {
    draw = (draw * 48_271) % 2_147_483_647;
    return draw % most;
  };
  for (const [groupNo, from, people] of busy) {
    const members = [...store.membersOf(groupNo)].map(({ uid }) => uid);
    for (const round of roundsIn(store, groupNo, now - DAYS * DAY, now - 3 * HOUR)) {
      const hour = new Date(round.start + 8 * HOUR).getUTCHours();
      if (hour >= 2 && hour < from) continue;
      const free = members.filter((uid) => !round.occurrence.host_uids.includes(uid));
      const first = next(free.length);
      const count = Math.max(0, Math.min(people - next(2), free.length));
      const served = Array.from({ length: count }, (_, index) => free[(first + index) % free.length]!);
      settleHour(service, round, served);
      if (!served.length || next(3)) continue;
      const value = String(1 + next(20));
      const source = { source_type: FactSource.task, source_id: round.cycle_id };
      const fact = {
        uid: served[0]!,
        metric: micMetrics.task_completed,
        at: round.start + HOUR / 2,
        ...source,
      };
      addFact(service, groupNo, { ...fact, raw_value: value, numeric_value: value }, round);
    }
  }
}

export const hallHistory: Family = { name: 'hallHistory', routes: [], samples: addHistory };
