/*
 * Checks when avatar versions change and that each new tag exceeds the one before.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { AvatarCacheSession } from './AvatarCache';

afterEach(() => vi.useRealTimers());

test('only a reconnect changes all versions', () => {
  const session = new AvatarCacheSession();
  const changed = vi.fn();
  const stop = session.subscribe(changed);
  const before = session.version('a b');
  expect(before).toMatch(/-0-a%20b$/);
  // The first connection and a repeated "connected" are no reconnects; only the last call, after a
  // loss, is.
  expect([true, true, false, true].map((connected) => session.connectionChanged(connected))).toEqual([
    false,
    false,
    false,
    true,
  ]);
  expect(changed).toHaveBeenCalledTimes(1);
  expect(session.version('a b')).not.toBe(before);
  expect(session.version()).toMatch(/-1-0$/);
  stop();
  session.connectionChanged(false);
  session.connectionChanged(true);
  expect(changed).toHaveBeenCalledTimes(1);
});

test.each([
  ['2000', '2001'],
  ['1000', '1001'],
  ['10', '1000'],
  ['no number', '1000'],
  [null, '1000'],
])('the tag after %s', (previous, next) => {
  // The clock stands at 1000: "10" gives way to it, while "2000" is ahead and is counted up
  // instead.
  vi.useFakeTimers({ now: 1000 });
  expect(new AvatarCacheSession().nextAvatarNotificationTag(previous)).toBe(next);
});
