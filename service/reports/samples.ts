/*
 * Fills three halls with made-up reports by way of keepReport and takeBack, so that facts, bound
 * pictures and corrections come about as they do for real ones. One running count picks the type,
 * value, member, picture and minute, so nothing is left to chance. Since those functions read the
 * time from the service, each report gets a copy of the service whose clock is set to its own
 * moment.
 */
import { readFileSync } from 'node:fs';
import { Clock } from '../Clock.ts';
import { roundAt, roundsIn } from '../hall/lookups.ts';
import { DAY, HOUR, MINUTE } from '../hall/rounds.ts';
import { EVENING, NIGHT, SONGS } from '../hall/sampleHalls.ts';
import { statisticTypesOf } from '../hall/settings.ts';
import type { Service } from '../Service.ts';
import { uidOf } from '../seed/people.ts';
import { keepOldReport } from './oldReports.ts';
import { keepReport, takeBack } from './reports.ts';
import { type OldReport, reportRows } from './rows.ts';
import { numericValue } from './values.ts';

const DAYS = 42;
/** In the evening, one round in so many brings a report. */
const EVERY = 7;
/**
 * Keyed by the id of a statistic type; types without an entry are left out. A value must suit the
 * method of its type, since the result of numericValue is used unchecked: 666+2 gives 1332 where
 * amounts are multiplied, but nothing for numeric_sum.
 */
const values: Record<string, string[]> = {
  black_mic: ['1280', '520', '88.8', '1314', '366'],
  all_mic: ['666', '666+2', '520', '+2', '888+3'],
  remark: ['第一次单独带完八点档，开场歌零错误', '临时换了歌单，已和主持确认', '新人首麦，带练一小时'],
};
const pictures = ['scene-score', 'scene-stage', 'scene-microphone'];

/** What people of three halls reported in the last weeks, some of it with pictures, and some in the old form. */
export function addReports(service: Service): void {
  const { store, clock, files } = service;
  const now = clock.now();
  const { assets } = reportRows(store);
  // Runs on through all three halls. A picture's path and id are made from it, and a report has
  // one picture at most, so starting again at 0 for each hall would make them collide.
  let count = 0;
  const picture = (uid: string, group_no: string) => {
    const name = pictures[count % pictures.length]!;
    const path = `reports/sample-${count}.jpg`;
    files.write(path, readFileSync(new URL(`../seed/files/${name}.jpg`, import.meta.url)));
    const asset_id = `asset_sample_${count}`;
    // The asset has to be in the table before keepReport runs, which then writes the id of the
    // report into it.
    assets.put(asset_id, { asset_id, group_no, uid, path, report_id: '' });
    return asset_id;
  };

  for (const groupNo of [EVENING, SONGS, NIGHT]) {
    const types = statisticTypesOf(store, groupNo).filter(({ type_id }) => values[type_id]);
    // Adding eight hours and reading the UTC hour gives the hour at UTC+8 in whatever zone the
    // machine runs. A start at 12:00 UTC gives 20 and stays, one at 10:00 gives 18 and goes.
    const evenings = roundsIn(store, groupNo, now - DAYS * DAY, now - HOUR).filter(
      ({ start }) => new Date(start + 8 * HOUR).getUTCHours() >= 19,
    );
    // Counted back from the newest, so the latest evening round is among them: of 15 rounds these
    // are the indexes 0, 7 and 14.
    const chosen = evenings.filter((_, index) => (evenings.length - 1 - index) % EVERY === 0);
    for (const round of chosen) {
      const members = [...store.membersOf(groupNo)].map(({ uid }) => uid);
      const free = members.filter((uid) => !round.occurrence.host_uids.includes(uid));
      const type = types[count % types.length]!;
      const value = values[type.type_id]![count % values[type.type_id]!.length]!;
      const first = free[count % free.length]!;
      // At a count of 0, 5, 10 and so on, the report is for two members and a host writes it,
      // since only those who see all reports may write for others. The rest are written by the
      // members themselves.
      const member_uids = count % 5 ? [first] : [first, free[(count + 1) % free.length]!];
      // Between 20 and 49 minutes after the start of the round.
      const then = { ...service, clock: new Clock(round.start + (20 + (count % 30)) * MINUTE) };
      const report = keepReport(then, type, round, {
        creator_uid: count % 5 ? first : round.occurrence.host_uids[0]!,
        value,
        numeric_value: numericValue(type.method, value)!,
        member_uids,
        asset_ids: type.collect_screenshot && count % 5 === 0 ? [picture(first, groupNo)] : [],
      });
      // True at 11, 31, 51 and so on. None of these is a multiple of 5, so it is the reported
      // members who take back their own.
      if (count % 20 === 11) {
        takeBack(then, report, report.creator_uid, '填错了');
      }
      count += 1;
    }
  }

  // So that their own numbers aren't empty in the first hour of a month either.
  for (const [groupNo, uid] of [
    [SONGS, uidOf('知夏')],
    [NIGHT, uidOf('沈星野')],
  ] as const) {
    const round = roundAt(store, groupNo, now);
    const type = statisticTypesOf(store, groupNo).find(({ type_id }) => type_id === 'all_mic');
    // A folder from before may have changed halls.
    if (!round || !type) continue;
    // Four minutes ago, but not before the round: when it began two minutes ago, its start is
    // taken.
    const then = { ...service, clock: new Clock(Math.max(round.start, now - 4 * MINUTE)) };
    const given = { value: '666', numeric_value: '666', member_uids: [uid], asset_ids: [] };
    keepReport(then, type, round, { creator_uid: uid, ...given });
  }

  const old = (
    uid: string,
    report_type: string,
    report_count: number,
    days: number,
    status: OldReport['status'] = 'returned',
  ) => {
    // Eleven minutes are left of the one that goes on.
    const reported_at = now - (status === 'active' ? 4 * MINUTE : days * DAY);
    // For an active one, days plays no part. A returned one came back nine minutes after it was
    // reported, six before its deadline, and any other keeps 0 as its time of return.
    keepOldReport(service, {
      ...{ uid, report_type, report_count, group_no: EVENING, status, reported_at },
      deadline_at: reported_at + 15 * MINUTE,
      returned_at: status === 'returned' ? reported_at + 9 * MINUTE : 0,
    });
  };
  old(uidOf('糯米'), 'all_mic', 1, 0, 'active');
  old(uidOf('知夏'), 'all_mic', 1, 3);
  old(uidOf('小满'), 'lights_out', 2, 9);
  old(uidOf('白榆'), 'black_mic', 1, 24, 'cancelled');
  old(uidOf('糯米'), 'lights_out', 3, 38);
}
