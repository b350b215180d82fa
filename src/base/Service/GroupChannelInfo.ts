import { im } from '../../im';
import type { IMClientAPI, IMProvider } from '../../im/api';
import type { ChannelInfo } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';
import { ZRApp } from './ZRApp';

type ChannelInfoHook = NonNullable<IMProvider['channelInfoCallback']>;

/** The requests for one group's info at one time. */
interface Waiting {
  /** How many callers wait. */
  pending: number;
  latest?: Promise<ChannelInfo>;
}

const fences = new WeakSet<ChannelInfoHook>();

/**
 * Wraps the client's channel-info hook for groups: callers at the same time all end with the newest reply,
 * and a reply that arrives after a change of account is refused. Installing it again changes nothing.
 */
export function installGroupChannelInfoProviderFence(client: Pick<IMClientAPI, 'provider'> = im): void {
  const hook = client.provider.channelInfoCallback;
  if (!hook || fences.has(hook)) return;
  const fence = fenceOf(hook);
  fences.add(fence);
  client.provider.channelInfoCallback = fence;
}

function fenceOf(hook: ChannelInfoHook): ChannelInfoHook {
  const waiting = new Map<string, Waiting>();

  const fetchGroup: ChannelInfoHook = async (channel) => {
    const uid = ZRApp.loginInfo.uid;
    const key = `${uid}:${channel.getChannelKey()}`;
    const entry = waiting.get(key) ?? { pending: 0 };
    waiting.set(key, entry);
    entry.pending += 1;
    let awaited = Promise.resolve().then(() => hook(channel));
    entry.latest = awaited;
    try {
      let info = await settled(awaited);
      while (entry.latest !== awaited) {
        awaited = entry.latest;
        info = await settled(awaited);
      }
      const newest = info();
      if (ZRApp.loginInfo.uid !== uid) throw new Error('账号已变更，已忽略旧群资料响应');
      return newest;
    } finally {
      entry.pending -= 1;
      if (entry.pending === 0 && waiting.get(key) === entry) waiting.delete(key);
    }
  };

  return (channel) => (channel.channelType === ChannelTypeGroup ? fetchGroup(channel) : hook(channel));
}

/** Waits without failing, since only the outcome of the newest request counts. */
function settled<T>(promise: Promise<T>): Promise<() => T> {
  return promise.then(
    (value) => () => value,
    (failure) => () => {
      throw failure;
    },
  );
}
