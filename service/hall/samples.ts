/*
 * Fills a service with sample halls that already look used. It stores the skin pictures, then two
 * group chats, then four halls with their rules, schedules and statistic types, and last the
 * tasks, cards and absence of a few people. For enabled halls it replays the two hours up to now
 * through `liveUpTo`. `addHabits` has to come last, since it looks up rounds, top types and
 * visitors of a hall that `addHall` has set up. The rows go through `hallRows` into the one store
 * of the service, and times are counted back from its clock.
 */
import { readFileSync } from 'node:fs';
import { ContentType } from '../../src/im/wire.ts';
import { Clock } from '../Clock.ts';
import type { Service } from '../Service.ts';
import { type SeedGroup, type SeedName, uidOf } from '../seed/people.ts';
import { addGroup } from '../seed/seed.ts';
import { groupKey } from '../store/channels.ts';
import { goAway } from './away.ts';
import { giveCard } from './cards.ts';
import { liveUpTo } from './clock.ts';
import { taskValuesOf } from './defaults.ts';
import { roundAt } from './lookups.ts';
import { DAY, HOUR, MINUTE } from './rounds.ts';
import { type Hall, hallRows } from './rows.ts';
import { EVENING, NIGHT, PRACTICE, SONGS } from './sampleHalls.ts';
import { hallOf, ownHall, topTypesOf } from './settings.ts';
import { SKIN_FOLDER, skinPictures } from './skins.ts';
import { addTask, passTasks, tasksChanged } from './tasks.ts';

/** Hosting from hour to hour, by turns, around the clock. */
type Hosts = [from: number, to: number, hosts: SeedName[]][];

interface SampleHall {
  no: string;
  /**
   * Whole hours of the day, where a `to` of 0 stands for midnight.
   */
  hosts: Hosts;
  /**
   * A hall that is off still gets its rules, schedules and statistic types, but no replayed hours.
   */
  enabled: boolean;
  /**
   * Gets the settings as they stand and returns only the groups of rules that differ. Each one is
   * spread first, so that fields it doesn't name keep their values.
   */
  change(hall: Hall): Partial<Hall>;
}

/**
 * The hours of the enabled halls cover the whole day, so any starting time finds a host.
 * `PRACTICE` leaves 6 to 9 o'clock free.
 */
const halls: SampleHall[] = [
  {
    no: EVENING,
    enabled: true,
    hosts: [
      [0, 6, ['顾北']],
      [6, 12, ['江晚']],
      [12, 18, ['顾北', '江晚']],
      [18, 0, ['江晚', '顾北']],
    ],
    change: ({ publish_insert, repair_queue, other }) => ({
      publish_insert: { ...publish_insert, publish_end_minute: 60, insert_deadline_minute: 110 },
      repair_queue: { ...repair_queue, queue_size: 6 },
      other: { ...other, buy8_enabled: true, buy9_enabled: true },
    }),
  },
  {
    no: NIGHT,
    enabled: true,
    hosts: [
      [0, 8, ['知夏', '沈星野']],
      [8, 16, ['知夏', '南栖']],
      [16, 0, ['知夏', '顾北']],
    ],
    change: ({ publish_insert }) => ({
      publish_insert: { ...publish_insert, publish_end_minute: 60, insert_deadline_minute: 110 },
    }),
  },
  {
    no: SONGS,
    enabled: true,
    hosts: [
      [0, 8, ['沈星野', '知夏']],
      [8, 16, ['南栖']],
      [16, 0, ['顾北']],
    ],
    // Half of each hour for signing up and fighting, the other half for jumping the queue.
    change: ({ publish_insert, repair_queue }) => ({
      publish_insert: { ...publish_insert, publish_end_minute: 30, insert_deadline_minute: 90 },
      repair_queue: { ...repair_queue, queue_size: 4 },
    }),
  },
  {
    no: PRACTICE,
    enabled: false,
    hosts: [
      [9, 21, ['知夏']],
      [21, 6, ['白榆']],
    ],
    change: () => ({}),
  },
];

interface NewGroup extends SeedGroup {
  /**
   * Oldest first: `addTalk` derives the time of each message from its place in the list.
   */
  said: [SeedName, string][];
}

const groups: NewGroup[] = [
  {
    no: SONGS,
    name: '星野点歌厅',
    notice: '点歌先排麦，一人一首，唱完记得报备。',
    drawing: 'groups/06.svg',
    owner: '沈星野',
    managers: ['知夏'],
    members: ['顾北', '南栖', '阿鹿', '小满', '江晚', '白榆', '临川', '糯米'],
    said: [
      ['小满', '今晚想听慢歌'],
      ['沈星野', '今晚点歌单已经排满啦'],
    ],
  },
  {
    no: PRACTICE,
    name: '潮汐练声房',
    notice: '',
    drawing: 'groups/08.svg',
    owner: '知夏',
    managers: [],
    members: ['小满', '白榆', '糯米', '半夏'],
    said: [['白榆', '气息练习的录音已上传']],
  },
];

export function addHalls(service: Service): void {
  const { store, clock, files } = service;
  const now = clock.now();
  for (const name of skinPictures) {
    // Resolved against this module, so the working directory doesn't matter.
    const picture = new URL(`../seed/files/skin-${name}.png`, import.meta.url);
    files.write(`${SKIN_FOLDER}/${name}.png`, readFileSync(picture));
  }
  for (const group of groups) addTalk(service, group);
  for (const hall of halls) {
    addHall(service, hall);
    if (!hall.enabled) continue;
    // From a little earlier on, so that an hour runs and the next one collects.
    hallRows(store).clocks.put(hall.no, { at: now - 2 * HOUR });
    // A copy, so that the flag holds for the replay only and the caller's service stays as it was.
    const living = { ...service, living: true };
    // Thirteen calls, as both ends count. Going in steps lets each moment build on the rows that
    // the one before has left.
    for (let at = now - 2 * HOUR; at <= now; at += 10 * MINUTE) liveUpTo(living, hall.no, at);
  }
  addHabits(service);
}

/** With what was said lately, which everybody has read. */
function addTalk(service: Service, group: NewGroup): void {
  const { store, chat, clock } = service;
  const { no, owner, managers, members, said } = group;
  // A group that exists already is left alone, otherwise its messages would be kept a second time.
  if (store.groups.get(no)) return;
  addGroup(service, group, clock.seconds());
  const channel = groupKey(no);
  for (const [index, [who, content]] of said.entries()) {
    // The messages lie 17 minutes apart and end 17 minutes ago: of two, the first is 34 minutes
    // old and the second 17.
    const minutes = (said.length - index) * 17;
    chat.keep({
      channel,
      from: uidOf(who),
      payload: { type: ContentType.text, content },
      at: clock.seconds() - minutes * 60,
    });
  }
  // Has to follow the messages, because `lastSeq` must already count them for nothing to be left
  // unread.
  for (const name of [owner, ...managers, ...members]) {
    store.changeSide(uidOf(name), channel, { read_seq: store.lastSeq(channel) });
  }
  const uid = uidOf('知夏');
  store.hallFavorites.put(`${uid}|${no}`, { uid, group_no: no, at: clock.now() - DAY });
}

function addHall({ store, clock }: Service, { no, hosts, enabled, change }: SampleHall): void {
  const { halls, taskValues, schedules, statisticTypes } = hallRows(store);
  ownHall(store, no);
  taskValues.put(no, taskValuesOf([1, 2, 5, 10, 20]));
  // One version is shared by the mode, the schedules and the statistic types of this hall.
  const version = String(store.next());
  // `mode` stands after the spread, so `change` can't override whether the hall is enabled.
  halls.patch(no, { ...change(hallOf(store, no)), mode: { enabled, version }, updated_at: clock.now() });
  for (const [index, [from, to, names]] of hosts.entries()) {
    const schedule_id = `schedule_${no}_${index + 1}`;
    // Hours become minutes: [21, 6] gives 1260 to 360 and is overnight, while [18, 0] gives 1080
    // to 0 and stays normal, since it ends at midnight. `since` lies well before the replayed
    // hours and yesterday's round.
    schedules.put(schedule_id, {
      schedule_id,
      group_no: no,
      version,
      gear_type: from > 0 && to > 0 && to < from ? 'overnight' : 'normal',
      start_minute: from * 60,
      end_minute: to * 60,
      host_uids: names.map(uidOf),
      fixed_member_uids: [],
      since: clock.now() - 60 * DAY,
    });
  }
  const types = [
    ['black_mic', '黑麦', 'numeric_sum', 'count'],
    ['all_mic', '全麦', 'group_sum', 'point'],
    ['remark', '备注', 'text', 'record'],
  ] as const;
  for (const [index, [type_id, name, method, business_unit]] of types.entries()) {
    const fields = { name, method, business_unit, collect_screenshot: type_id !== 'remark', enabled: true };
    const type = { ...fields, type_id, group_no: no, version, sort_order: index + 1 };
    // The hall is part of the key, because every hall gets the same three type ids.
    statisticTypes.put(`${no}|${type_id}`, type);
  }
}

/** What 知夏 has and owes, and who is away. */
function addHabits(service: Service): void {
  const { store, clock } = service;
  const now = clock.now();
  const me = uidOf('知夏');
  const { tasks, visitors, aways } = hallRows(store);

  // The same store with a clock set a day back, so that the task is added as of then.
  const yesterday = { ...service, clock: new Clock(now - DAY) };
  const round = roundAt(store, EVENING, now - DAY);
  if (round) addTask(yesterday, me, round, '20');
  tasksChanged(service, EVENING, me);
  for (const [time, value] of [
    [now - DAY, '3'],
    [now - 50 * MINUTE, '2.5'],
  ] as const) {
    // Runs from the older value to the newer one, each under a clock of its own time. The version
    // is read within the loop, so the second call passes the one that the first has left. The
    // visitor's row must exist by now.
    const then = { ...service, clock: new Clock(time) };
    passTasks(then, EVENING, me, value, visitors.get(`${EVENING}|${me}`)!.tasks_version);
  }
  // Stops the seeding when no hall has a single task, instead of leaving sample data without any.
  if (!tasks.size) throw new Error('The sample hall has no rounds.');

  const types = topTypesOf(store, EVENING);
  const give = (kind: string, expires_at: number) =>
    giveCard(service, me, types.find((type) => type.kind === kind)!, expires_at);
  give('charm', now + 20 * DAY);
  give('newcomer', now + 5 * DAY);
  give('weekly_rank', now + 3 * DAY);
  // Already expired two days ago, unlike the three before it.
  give('active', now - 2 * DAY);
  give('all_mic', 0);
  const { cards, by } = hallRows(store);
  // Looks for the name that is shown, not for the kind, and only finds the card once it has been
  // given.
  const used = by.cards.of(EVENING).find(({ top_type_name }) => top_type_name === '周榜置顶')!;
  cards.patch(used.card_id, { status: 'used', used_at: now - DAY });

  // Four minutes are left, so that being late can be seen.
  const away = goAway(service, uidOf('小满'), SONGS);
  // Replaces the times that `goAway` has set: 11 minutes gone and 4 left make an absence of 15.
  aways.patch(away.away_id, { started_at: now - 11 * MINUTE, deadline_at: now + 4 * MINUTE });
}
