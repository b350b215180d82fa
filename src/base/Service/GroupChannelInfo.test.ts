/*
 * Drives the fence with a hook whose promises stay open until a test settles them by their index
 * in `replies`. Group requests reach the hook a microtask after the call, so those tests wait for
 * `started` before they touch a reply. The account comes from the shared `ZRApp.loginInfo`, which
 * is emptied again after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { IMProvider } from '../../im/api';
import { Channel, type ChannelInfo } from '../../im/Channel';
import { installGroupChannelInfoProviderFence } from './GroupChannelInfo';
import { ZRApp } from './ZRApp';

const group = new Channel('g1', 2);

/** A client whose requests are answered by hand, in any order. */
function fenced() {
  const replies: { resolve: (title: string) => void; reject: (failure: Error) => void }[] = [];
  const hook = vi.fn(
    (channel: Channel) =>
      new Promise<ChannelInfo>((resolve, reject) => {
        replies.push({ resolve: (title) => resolve({ channel, title } as ChannelInfo), reject });
      }),
  );
  const provider: IMProvider = { channelInfoCallback: hook };
  installGroupChannelInfoProviderFence({ provider });
  const fetch = async (channel: Channel) => (await provider.channelInfoCallback!(channel)).title;
  return { provider, hook, replies, fetch };
}

/**
 * The timer fires after the queued microtasks, so by then the hook has run and a settled reply has
 * passed through the fence.
 */
const started = () => new Promise((resolve) => setTimeout(resolve, 0));

afterEach(() => {
  ZRApp.loginInfo.uid = '';
});

test('callers at the same time end with the newest request, also when an older one fails', async () => {
  const { replies, fetch, hook } = fenced();
  const titles = Promise.all([fetch(group), fetch(group)]);
  await started();
  // The first caller finds that `latest` is no longer its own promise, so it waits for the second
  // instead of throwing.
  replies[0].reject(new Error('old'));
  await started();
  replies[1].resolve('new');
  expect(await titles).toEqual(['new', 'new']);

  // Nobody waits any more, so the group's entry is gone. This request is the newest itself, and
  // its failure reaches the caller.
  const later = fetch(group);
  await started();
  replies[2].reject(new Error('offline'));
  await expect(later).rejects.toThrow('offline');
  expect(hook).toHaveBeenCalledTimes(3);
});

test('a reply for another account is refused', async () => {
  const { replies, fetch } = fenced();
  const title = fetch(group);
  await started();
  // The fence noted the uid '' at the start and compares it once the reply is in.
  ZRApp.loginInfo.uid = 'another';
  replies[0].resolve('old');
  await expect(title).rejects.toThrow('账号已变更，已忽略旧群资料响应');
});

test('persons pass at once, each with the own reply; a second fence is not put around the first', async () => {
  const { provider, hook, replies, fetch } = fenced();
  const fence = provider.channelInfoCallback;
  installGroupChannelInfoProviderFence({ provider });
  expect(provider.channelInfoCallback).toBe(fence);

  const titles = Promise.all([fetch(new Channel('u1', 1)), fetch(new Channel('u1', 1))]);
  // No wait is needed here: persons go straight to the hook within the call.
  expect(hook).toHaveBeenCalledTimes(2);
  replies[1].resolve('second');
  replies[0].resolve('first');
  expect(await titles).toEqual(['first', 'second']);
});
