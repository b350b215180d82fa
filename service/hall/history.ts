import { FactSource } from '../../src/hall/core/records/dataCenter.ts';
import type { Family } from '../Family.ts';
import type { Service } from '../Service.ts';
import { uidOf } from '../seed/people.ts';
import { addFact, micMetrics, settleHour } from './facts.ts';
import { roundsIn } from './lookups.ts';
import { beijingDay, DAY, HOUR } from './rounds.ts';
import { EVENING, NIGHT, SONGS } from './sampleHalls.ts';

const DAYS = 42;

/** How many people were on the mic, by the hour of the day in Beijing; elsewhere nobody was. */
const busy: [group: string, from: number, people: number][] = [
  [EVENING, 12, 5],
  [SONGS, 18, 4],
  [NIGHT, 21, 3],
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
  // As whom people look around first: they always find something of their own.
  const regulars = [uidOf('知夏'), uidOf('沈星野')];
  for (const [groupNo, from, people] of busy) {
    const members = [...store.membersOf(groupNo)].map(({ uid }) => uid);
    let day = 0;
    let coming = members;
    for (const round of roundsIn(store, groupNo, now - DAYS * DAY, now - 3 * HOUR)) {
      const hour = new Date(round.start + 8 * HOUR).getUTCHours();
      if (hour >= 2 && hour < from) continue;
      if (day !== beijingDay(round.start)) {
        day = beijingDay(round.start);
        // Not everybody else comes every day.
        coming = members.filter((uid) => regulars.includes(uid) || next(4) > 0);
      }
      const free = coming.filter((uid) => !round.occurrence.host_uids.includes(uid));
      const first = next(free.length || 1);
      const count = Math.max(0, Math.min(people - next(2), free.length));
      const served = Array.from({ length: count }, (_, index) => free[(first + index) % free.length]!);
      if (hour === from) {
        served.push(...regulars.filter((uid) => free.includes(uid) && !served.includes(uid)));
      }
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
