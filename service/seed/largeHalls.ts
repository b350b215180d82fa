import { saveRules } from '../finance/rules.ts';
import { payFor, sampleRules } from '../finance/samples.ts';
import { liveUpTo } from '../hall/clock.ts';
import { settleHour } from '../hall/facts.ts';
import { roundsIn } from '../hall/lookups.ts';
import { DAY, HOUR } from '../hall/rounds.ts';
import { hallRows } from '../hall/rows.ts';
import { ownHall } from '../hall/settings.ts';
import type { Service } from '../Service.ts';

const DAYS = 365;
const WEEK = 7 * DAY;
const PLACES = 8;

/** Makes halls of groups: one is full at every hour, and each has a year of hours and payments behind it. */
export function addLargeHalls(service: Service, groupNos: string[], host: string): void {
  const { store, clock } = service;
  const now = clock.now();
  for (const [index, group_no] of groupNos.entries()) {
    const members = [...store.membersOf(group_no)].map(({ uid }) => uid).filter((uid) => uid !== host);
    ownHall(store, group_no);
    const version = String(store.next());
    const { halls, schedules, clocks } = hallRows(store);
    halls.patch(group_no, { mode: { enabled: true, version }, updated_at: now });
    const schedule_id = `schedule_${group_no}`;
    schedules.put(schedule_id, {
      ...{ schedule_id, group_no, version, gear_type: 'normal', start_minute: 0, end_minute: 0 },
      ...{ host_uids: [host], fixed_member_uids: members.slice(0, PLACES), since: now - (DAYS + 1) * DAY },
    });
    // The first one is open nearly all day, the others an hour or two.
    const hours = index ? [20, 21] : [14, 16, 18, 19, 20, 21, 22];
    for (let from = now - DAYS * DAY; from < now - 3 * HOUR; from += WEEK) {
      for (const round of roundsIn(store, group_no, from, Math.min(from + WEEK, now - 3 * HOUR))) {
        const hour = new Date(round.start + 8 * HOUR).getUTCHours();
        const first = Math.floor(round.start / HOUR) % members.length;
        const served = [0, 1, 2, 3, 4].map((place) => members[(first + place) % members.length]!);
        if (hours.includes(hour)) settleHour(service, round, index ? served.slice(0, 1) : served);
      }
    }
    saveRules(service, group_no, sampleRules('8'), now - (DAYS + 1) * DAY);
    payFor(service, group_no, DAYS);
    // From now on: an hour that began earlier says nothing in the chat.
    clocks.put(group_no, { at: now });
    liveUpTo(service, group_no, now);
  }
}
