import { formatHundredths } from '../../src/base/Utils/hundredths.ts';
import { enabledTaskOptions } from '../../src/hall/lineup/rules/places.ts';
import type { Service } from '../Service.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import { Lineup } from './lineup.ts';
import { placesOf } from './lookups.ts';
import type { Round } from './rounds.ts';
import { hallRows } from './rows.ts';
import { myTasks, passTasks } from './tasks.ts';

export const EVENING = 'g_880367';
export const NIGHT = 'g_902118';
export const SONGS = 'g_771960';
export const PRACTICE = 'g_880991';

/** Who signs up, in this order, with which tier of task. Later ones of a full round take places of weaker ones. */
const signUps: Record<string, { people: SeedName[]; most: number; tiers: number[] }> = {
  [EVENING]: { people: ['小满', '白榆', '糯米', '阿鹿', '顾北', '江晚'], most: 4, tiers: [2, -1, 1, 0] },
  [SONGS]: {
    people: ['小满', '糯米', '江晚', '白榆', '阿鹿', '临川', '南栖', '顾北'],
    most: 6,
    tiers: [2, 0, -1, 1, 2, 3],
  },
  [NIGHT]: { people: ['临川', '陆沉', '南栖', '顾北'], most: 3, tiers: [1, -1, 0] },
};

/** The sample people who aren't logged in take part by themselves, so that the halls live. */
export function signUpSamples(service: Service, round: Round): void {
  const { store, sockets } = service;
  const { group_no, host_uids } = round.occurrence;
  const { people, most, tiers } = signUps[group_no] ?? { people: [], most: 0, tiers: [] };
  const free = people
    .map(uidOf)
    .filter((uid) => !host_uids.includes(uid) && !sockets.isOnline(uid) && store.member(group_no, uid));
  for (const [index, uid] of free.slice(0, most).entries()) {
    const lineup = new Lineup(service, uid, group_no, round);
    const option = enabledTaskOptions(lineup.cycle)[tiers[index]!];
    try {
      lineup.join(option ? 'task' : 'normal', option?.value ?? '', '');
    } catch {
      // The rules of the hall may have been changed: then fewer come.
    }
  }
  if (group_no === EVENING) prepareThanks(service);
}

/** Before the hour is over, they do what they took on. */
export function passSamples(service: Service, round: Round): void {
  const { store, sockets } = service;
  const { group_no } = round.occurrence;
  const people = signUps[group_no]?.people.map(uidOf) ?? [];
  for (const { uid, task_id } of placesOf(store, round.cycle_id)) {
    const task = hallRows(store).tasks.get(task_id);
    if (task?.status !== 'pending' || !people.includes(uid) || sockets.isOnline(uid)) continue;
    const { tasks_version } = myTasks(service, group_no, uid);
    passTasks(service, group_no, uid, formatHundredths(task.value - task.done), tasks_version);
  }
}

const THANKS_MS = 3_600_000;

/** A card for 知夏 that is ready to send. */
function prepareThanks({ store, clock }: Service): void {
  const { thanks } = hallRows(store);
  thanks.put('thanks_sample', {
    id: 'thanks_sample',
    group_no: EVENING,
    by: uidOf('江晚'),
    target_uid: uidOf('知夏'),
    title: '今晚的收光',
    today_waves: '12',
    week_waves: '48.5',
    remarks: '谢谢你把大家的声音都接住了\n下一档见',
    created_at: clock.now(),
    expires_at: clock.now() + THANKS_MS,
    status: 'pending',
  });
}
