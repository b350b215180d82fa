/*
 * Tests the cache of chat infos and group members against a provider made of two mocked callbacks.
 * The tests on infos cover the order of answers, failures and how often a missing info is asked
 * for. The tests on members cover merging by version, syncs that overlap and catching up after a
 * failure. Each test gets fresh hooks and a fresh cache, so call counts start at zero.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { Channel, ChannelInfo, Subscriber } from './Channel';
import { Channels } from './Channels';

const team = new Channel('team', 2);
let hooks: {
  channelInfoCallback: ReturnType<typeof vi.fn>;
  syncSubscribersCallback: ReturnType<typeof vi.fn>;
};
let channels: Channels;

const info = (title: string) => Object.assign(new ChannelInfo(), { channel: team, title });
const member = (uid: string, role: number, version: number, isDeleted = 0) =>
  Object.assign(new Subscriber(), { uid, role, version, isDeleted });

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  hooks = { channelInfoCallback: vi.fn(), syncSubscribersCallback: vi.fn() };
  channels = new Channels(hooks as never);
  // Vitest runs a function returned from beforeEach after the test, so fake timers don't leak into
  // the next one.
  return () => vi.useRealTimers();
});

describe('infos', () => {
  it('are put and told of in two steps, as the very same object', () => {
    const heard = vi.fn();
    const given = info('a');
    channels.addListener(heard);
    channels.setChannleInfoForCache(given);
    // A new but equal channel finds the info, because the lookup goes by the text key and not by
    // the object.
    expect(channels.getChannelInfo(new Channel('team', 2))).toBe(given);
    expect(heard).not.toHaveBeenCalled();
    channels.notifyListeners(given);
    expect(heard).toHaveBeenCalledWith(given);
  });

  it('are fetched anew each time, and an overtaken answer changes nothing', async () => {
    const answers: ((info: ChannelInfo) => void)[] = [];
    hooks.channelInfoCallback.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
    const both = [channels.fetchChannelInfo(team), channels.fetchChannelInfo(team)];
    // The second request is answered first. The first one then resolves with the cached "new"
    // instead of its own "old".
    answers[1]!(info('new'));
    await both[1];
    answers[0]!(info('old'));
    expect((await both[0])?.title).toBe('new');
    expect(channels.getChannelInfo(team)?.title).toBe('new');
  });

  it('reject when the fetch fails', async () => {
    hooks.channelInfoCallback.mockRejectedValue({ msg: '未知错误' });
    await expect(channels.fetchChannelInfo(team)).rejects.toEqual({ msg: '未知错误' });
  });

  it('that views lack are asked for now and then, not on every drawing', async () => {
    vi.useFakeTimers();
    hooks.channelInfoCallback.mockRejectedValue({ msg: '用户不存在' });
    // Requests go out at 0, 30 and 60 seconds, as each failure blocks the channel for 30 seconds.
    // The second call in each round adds none.
    for (let second = 0; second < 65; second += 1) {
      channels.needChannelInfo(team);
      channels.needChannelInfo(team);
      await vi.advanceTimersByTimeAsync(1_000);
    }
    expect(hooks.channelInfoCallback).toHaveBeenCalledTimes(3);
  });
});

describe('members', () => {
  const uids = () => channels.getSubscribes(team).map(({ uid }) => uid);

  it('merge by uid and version, ordered by role', async () => {
    hooks.syncSubscribersCallback
      .mockResolvedValueOnce([member('a', 0, 1), member('b', 2, 2), member('c', 0, 3), member('d', 1, 4)])
      .mockResolvedValueOnce([member('a', 0, 5, 1), member('c', 2, 6)])
      .mockResolvedValueOnce([]);
    const heard = vi.fn(() => expect(channels.getSubscribe(team, 'd')).toBeDefined());
    channels.addSubscriberChangeListener(heard);
    await channels.syncSubscribes(team);
    // Role 1 comes first, then role 2, then role 0.
    expect(uids()).toEqual(['d', 'b', 'a', 'c']);
    await channels.syncSubscribes(team);
    // The second answer marks "a" as having left and raises "c" to role 2.
    expect(uids()).toEqual(['d', 'b', 'c']);
    expect(channels.getSubscribe(team, 'a')).toBeUndefined();
    const list = channels.getSubscribes(team);
    await channels.syncSubscribes(team);
    // An empty answer keeps the very same array, so views that compare by identity needn't draw
    // again. It also tells nobody: three syncs, two calls of the listener.
    expect(channels.getSubscribes(team)).toBe(list);
    // Each sync asks from the highest version received so far: 0 at first, then 4, then 6.
    expect(hooks.syncSubscribersCallback.mock.calls.map(([, version]) => version)).toEqual([0, 4, 6]);
    expect(heard).toHaveBeenCalledTimes(2);
  });

  it('are synced once more for all calls that came during a sync', async () => {
    hooks.syncSubscribersCallback.mockResolvedValue([]);
    await Promise.all([1, 2, 3, 4].map(() => channels.syncSubscribes(team)));
    // The first call syncs at once; the other three share a single sync after it.
    expect(hooks.syncSubscribersCallback).toHaveBeenCalledTimes(2);
  });

  it('catch up after a reconnect when their last sync failed', async () => {
    hooks.syncSubscribersCallback.mockRejectedValueOnce({ msg: '未知错误' });
    await expect(channels.syncSubscribes(team)).rejects.toBeDefined();
    hooks.syncSubscribersCallback.mockResolvedValue([member('a', 0, 1)]);
    // The failed sync is made up for here. The second catch-up finds nothing to repair, so the
    // count stays at two.
    channels.members.catchUp(false);
    await vi.waitFor(() => expect(uids()).toEqual(['a']));
    channels.members.catchUp(false);
    expect(hooks.syncSubscribersCallback).toHaveBeenCalledTimes(2);
  });
});
