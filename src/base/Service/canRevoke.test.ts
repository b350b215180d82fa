// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { im } from '../../im';
import { Channel, Subscriber } from '../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { GroupRole } from './Const';
import type { MenuMessage } from './ConversationContext';
import { canRevoke } from './canRevoke';
import { ZRApp } from './ZRApp';

/**
 * In seconds, like message timestamps; the fake clock takes milliseconds, hence the factor of 1000
 * in the test.
 */
const now = 1_700_000_000;
const group = new Channel('g1', ChannelTypeGroup);
const friend = new Channel('u2', ChannelTypePerson);
const own = { messageID: '1', send: true, channel: group };
const others = { messageID: '1', send: false, channel: group };

// Each row installs a fake clock, so the real one has to come back after it.
afterEach(() => vi.useRealTimers());

test.each<[boolean, string, object, number, { role?: GroupRole; limit?: number }?]>([
  [true, 'an own message at the last moment', own, 120],
  [false, 'an own message a second later', own, 121],
  [true, 'an old own message without a limit', own, 9999, { limit: 0 }],
  [false, 'an own message that the service has not confirmed', { ...own, messageID: '' }, 1],
  [false, "another member's message", others, 1],
  [true, "a member's old message, by a manager", others, 9999, { role: GroupRole.manager }],
  [true, "a member's old message, by the owner", others, 9999, { role: GroupRole.owner }],
  [false, "a friend's message", { ...others, channel: friend }, 1, { role: GroupRole.owner }],
])('%s: %s', (allowed, _name, message, age, { role = GroupRole.normal, limit = 120 } = {}) => {
  // The clock stands still at `now`: an age of 120 gives 120 <= 120 and passes, while 121 misses
  // the limit by one second.
  vi.useFakeTimers({ now: now * 1000 });
  ZRApp.loginInfo.uid = 'me';
  ZRApp.remoteConfig.revokeSecond = limit;
  // The role is cached for the group alone. In the friend's row it must have no effect, although
  // the user is an owner there.
  im.channelManager.setSubscribesForCache(group, [Object.assign(new Subscriber(), { uid: 'me', role })]);
  expect(canRevoke({ ...message, timestamp: now - age } as MenuMessage)).toBe(allowed);
});
