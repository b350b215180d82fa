// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Channel } from '../im/Channel';
import type { Message } from '../im/Message';
import { hallCommandListener } from './commandListener';
import { HallConversationMetadataLoader } from './core/conversationMetadata';
import type { HallConversationMetadataItem } from './core/records/runtime';
import { subscribeHallRoomProfile } from './core/roomProfiles';
import { hallRuntimeListeners, subscribeHallGroupChanges, subscribeHallGuildSummary } from './core/signals';

/**
 * One log for all the listeners, so the tests check the order of the signals as well as their
 * content.
 */
const heard: string[] = [];
const stops = [
  subscribeHallGroupChanges((groupNo, sections) => heard.push(`${groupNo} changed ${sections}`)),
  subscribeHallGuildSummary((groupNo) => heard.push(`${groupNo} guild`)),
  subscribeHallRoomProfile((groupNo) => heard.push(`${groupNo} room`)),
];
// Added ahead of the listener below: the rows that expect "a runs" pass only if one listener's
// failure doesn't keep the next from hearing.
hallRuntimeListeners.add(() => {
  throw new Error('?');
});
hallRuntimeListeners.add((groupNo) => heard.push(`${groupNo} runs`));

beforeEach(() => {
  vi.useFakeTimers();
  // Emptied in place, as the listeners above hold on to this very array.
  heard.length = 0;
});
afterEach(() => vi.useRealTimers());

/**
 * Builds only the two parts of a message that these tests need. The channel type is 2 unless a
 * test asks for another.
 */
const command = (group: string, cmd: string, param: unknown, type = 2) =>
  hallCommandListener({ channel: new Channel(group, type), content: { cmd, param } } as unknown as Message);

// Each row gives a command, its parameters and the lines heard, in order. Without a `group_no` the
// runtime change counts for the channel's own group; one that differs from the channel is ignored.
// Of `['guild', 5, 'x']` only the strings get through, giving "guild,x", and a missing list
// arrives empty.
it.each<[string, unknown, string[]]>([
  ['hallRuntimeChanged', { schema_version: 1 }, ['a runs']],
  ['hallRuntimeChanged', { schema_version: 1, group_no: 'b' }, []],
  ['hallQueueUpdated', { schema_version: 1 }, []],
  [
    'hallGroupMetadataUpdated',
    { schema_version: 1, group_no: 'a', changed_sections: ['guild', 5, 'x'] },
    ['a guild', 'a room', 'a changed guild,x'],
  ],
  ['hallGroupMetadataUpdated', { schema_version: 1, group_no: 'a' }, ['a changed ']],
  ['hallGroupMetadataUpdated', { schema_version: 2, group_no: 'a' }, []],
  ['channelUpdate', { channel_id: 'a', channel_type: 2 }, ['a room']],
  ['channelUpdate', null, []],
])('%s with %o tells %o', (cmd, param, told) => {
  command('a', cmd, param);
  expect(heard).toEqual(told);
  // The same command in a channel of type 1 must add nothing to the log.
  command('a', cmd, param, 1);
  expect(heard).toEqual(told);
});

// Commands for `a` come at 0, 100 and 200 ms, for `b` only at 0. Each one restarts the wait of its
// own group, so `b` is told first, and `a` once, by 500 ms at the latest.
it('a burst of members counts once, for each group by itself', () => {
  for (let sent = 0; sent < 3; sent += 1) {
    command('a', 'memberUpdate', { group_no: 'a' });
    if (!sent) command('b', 'memberUpdate', { group_no: 'b' });
    vi.advanceTimersByTime(100);
  }
  vi.advanceTimersByTime(200);
  const changes = heard.filter((line) => line.includes('changed'));
  expect(changes).toEqual(['b changed benefit_rules,permissions', 'a changed benefit_rules,permissions']);
  for (const stop of stops) stop();
});

it('facts of 250 groups asked for in one turn take three requests, one after another', async () => {
  const asked: number[] = [];
  // Counts the requests under way. The `await` inside the mock leaves one open long enough for an
  // overlapping one to show.
  let running = 0;
  const loader = new HallConversationMetadataLoader({
    getConversationMetadataBatch: async (groupNos) => {
      running += 1;
      expect(running).toBe(1);
      asked.push(groupNos.length);
      await Promise.resolve();
      running -= 1;
      // Only the last batch holds `g249`, so its 50 groups fail while the 200 before them succeed.
      if (groupNos.includes('g249')) throw new Error('?');
      return { items: [{ group_no: groupNos[0] } as HallConversationMetadataItem, { group_no: 'other' }] };
    },
  });
  const groups = Array.from({ length: 250 }, (_, index) => `g${index}`);
  const loads = await Promise.allSettled(groups.map((groupNo) => loader.load(groupNo)));
  expect(asked).toEqual([100, 100, 50]);
  expect(loads.filter(({ status }) => status === 'rejected')).toHaveLength(50);
  // Three different answers: `g0` was found, `g1` was asked for but missing from the reply and so
  // is null, and `g249` failed and stays undefined.
  expect([loader.peek('g0')?.group_no, loader.peek('g1'), loader.peek('g249')]).toEqual([
    'g0',
    null,
    undefined,
  ]);
  // Null counts as an answer, so loading `g1` again sends no fourth request.
  await loader.load('g1');
  expect(asked).toHaveLength(3);
});

it('the next page shows what is known of a hall until it is asked for, but not what it was doing', async () => {
  const hall = { group_no: 'h1', platform_name: '星语', guild_verified: true, hall_state: 'QUEUEING' };
  // Handed out one per request: the first loader gets the hall, the second an empty list.
  const answers = [{ items: [hall] }, { items: [] }];
  const repository = { getConversationMetadataBatch: async () => answers.shift()! };
  await new HallConversationMetadataLoader(repository, 'mine').load('h1');
  // Shares the name "mine" with the first loader, and through it what that one had learned. The
  // hall's state is left out, as it may have changed since.
  const next = new HallConversationMetadataLoader(repository, 'mine');
  expect(next.peek('h1')).toMatchObject({ platform_name: '星语', guild_verified: true });
  expect(next.peek('h1')).not.toHaveProperty('hall_state');
  expect(await next.load('h1')).toBeNull();
  // The empty reply replaces what was remembered: null now says that there are no facts, where
  // undefined below says that nothing is known under that name.
  expect(next.peek('h1')).toBeNull();
  expect(new HallConversationMetadataLoader(repository, 'other').peek('h1')).toBeUndefined();
});
