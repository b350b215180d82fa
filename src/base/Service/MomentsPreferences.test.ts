// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { StorageService } from '../Utils/StorageService';
import {
  followOtherWindows,
  loadMomentsPreferences,
  markMomentsInteractionsRead,
  recordMomentsAction,
  saveMomentsPreferences,
  subscribeMomentsPreferences,
} from './MomentsPreferences';
import { ZRApp } from './ZRApp';

/**
 * Holds the uid that is set before each test. Writing here directly bypasses the service, as an
 * older or damaged record would.
 */
const key = 'cymoments:me:preferences';
const store = (value: unknown) => localStorage.setItem(key, JSON.stringify(value));
const like = (id: string) => ({ id, action: 'like', actorUID: 'u1' });
const ids = () => loadMomentsPreferences().notifications.map(({ id }) => id);

// Puts back the real storage method that one test replaces, and the uid and token that another
// changes.
beforeEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
  Object.assign(ZRApp.loginInfo, { uid: 'me', token: 'token' });
});

// Only a real boolean counts for the switches, so 0 and 'false' give the default. Numbers are
// repaired instead: '3.7' becomes 3 and -1 becomes 0. A record that isn't a plain object reads as
// the defaults.
test.each([
  [{ notificationsEnabled: 0 }, { notificationsEnabled: true }],
  [{ notificationsEnabled: 'false' }, { notificationsEnabled: true }],
  [{ notificationsEnabled: false }, { notificationsEnabled: false }],
  [{ hasUnreadFeed: 1 }, { hasUnreadFeed: false }],
  [{ unreadInteractions: '3.7' }, { unreadInteractions: 3 }],
  [{ unreadInteractions: -1 }, { unreadInteractions: 0 }],
  [{ latestPublisherUID: 42 }, { latestPublisherUID: '42' }],
  [[], { notificationsEnabled: true, notifications: [] }],
  [null, { notificationsEnabled: true, notifications: [] }],
  [{ notifications: 'x' }, { notifications: [] }],
])('the stored %j reads as %j', (stored, read) => {
  store(stored);
  expect(loadMomentsPreferences()).toMatchObject(read);
});

test('unreadable text gives the defaults; bad entries are dropped before the list is cut', () => {
  // The closing brace is missing, so the false in it doesn't count.
  localStorage.setItem(key, '{"notificationsEnabled":false');
  expect(loadMomentsPreferences().notificationsEnabled).toBe(true);

  // Four bad entries stand before 150 good ones. Cutting to 100 first would leave only 96, so the
  // expected n0 to n99 prove the order of the steps.
  const bad = [{ id: 'a', action: 'unlike' }, like('  '), null, 'text'];
  store({ notifications: [...bad, ...Array.from({ length: 150 }, (_, index) => like(`n${index}`))] });
  expect(ids()).toEqual(Array.from({ length: 100 }, (_, index) => `n${index}`));
});

test('the same deed again renews its entry, keeps what it no longer tells and counts once', () => {
  recordMomentsAction('like', 'u1', { momentNo: 'M1', actorName: '知夏', actionAt: 5 });
  recordMomentsAction('comment', 'u2', { momentNo: 'M1', commentID: 'c1', comment: '好看' });
  // Brings no actor name, so the one from the first like has to survive. The wave takes two UTF-16
  // units, and the limit of 240 counts whole characters, so none is split in half.
  recordMomentsAction('like', 'u1', { momentNo: 'M1', momentText: '🌊'.repeat(300), actionAt: 9 });
  const { notifications, unreadInteractions, latestInteractorUID } = loadMomentsPreferences();
  expect(notifications.map(({ id }) => id)).toEqual(['like:M1:u1', 'comment:M1:c1']);
  expect(notifications[0]).toMatchObject({
    actorName: '知夏',
    actionAt: 9,
    momentText: '🌊'.repeat(240),
  });
  // Three calls, but two entries: the repeated like doesn't raise the count.
  expect([unreadInteractions, latestInteractorUID]).toEqual([2, 'u1']);
});

// The fallbacks for an id: a comment without its own id uses the actor, a missing moment becomes
// "unknown", and a missing actor is replaced by the time or, without one, by "unknown" again.
test.each([
  ['comment', 'u1', { momentNo: 'M1' }, 'comment:M1:u1'],
  ['like', '', { actionAt: 1000 }, 'like:unknown:1000'],
  ['remind', '', {}, 'remind:unknown:unknown'],
])('%s by "%s" with %j is the entry %s', (action, actor, details, id) => {
  recordMomentsAction(action, actor, details);
  expect(ids()).toEqual([id]);
});

test('what is taken back leaves the list and the count', () => {
  recordMomentsAction('comment', 'u2', { momentNo: 'M1', commentID: 'c1' });
  markMomentsInteractionsRead();
  // Found by the comment's id alone, without the moment. The entry was already read, so the count
  // stays at 0 instead of falling below it.
  recordMomentsAction('delete_comment', 'u2', { commentID: 'c1' });
  expect(loadMomentsPreferences()).toMatchObject({ unreadInteractions: 0, notifications: [] });

  recordMomentsAction('like', 'u1', { momentNo: 'M1' });
  recordMomentsAction('like', 'u1', { momentNo: 'M2' });
  // Takes back an unread like, so the count goes from 2 to 1, and the like of the other moment
  // stays.
  recordMomentsAction('unlike', 'u1', { momentNo: 'M1' });
  expect(ids()).toEqual(['like:M2:u1']);
  expect(loadMomentsPreferences().unreadInteractions).toBe(1);
});

test('publishing and reminding mark the feed; what concerns no notice is not saved', () => {
  const heard = vi.fn();
  const stop = subscribeMomentsPreferences(heard);
  // A deletion without a comment id and an unknown action both end without a save, which the
  // silent listener shows.
  recordMomentsAction('delete_comment', 'u1');
  recordMomentsAction('view', 'u1', { momentNo: 'M1' });
  expect(heard).not.toHaveBeenCalled();
  recordMomentsAction('publish', 'u3');
  expect(loadMomentsPreferences()).toMatchObject({ hasUnreadFeed: true, latestPublisherUID: 'u3' });
  recordMomentsAction('remind', 'u4', { momentNo: 'M1' });
  expect(loadMomentsPreferences()).toMatchObject({ latestPublisherUID: 'u4', unreadInteractions: 1 });
  expect(heard).toHaveBeenCalledTimes(2);
  stop();
  saveMomentsPreferences({ hasUnreadFeed: false });
  expect(heard).toHaveBeenCalledTimes(2);
});

test('a nearly full storage gets a smaller record, a full one none, and nothing is lost in this page', () => {
  // Different comment ids keep these as 30 entries; their comments alone come to 4500 characters.
  for (let index = 0; index < 30; index++) {
    recordMomentsAction('comment', 'u1', { commentID: `c${index}`, comment: '字'.repeat(150) });
  }
  // Bound before the spy is set, so that the mock writes through the real method and doesn't call
  // itself.
  const setItem = StorageService.shared.setItem.bind(StorageService.shared);
  // Read at each write, so the assignments further down change the limit for the same mock.
  let room = 8000;
  vi.spyOn(StorageService.shared, 'setItem').mockImplementation((name, text) => {
    if (text.length > room) throw new DOMException('full', 'QuotaExceededError');
    setItem(name, text);
  });

  // The caller gets the full list back, while what loads afterwards is the reduced record: 20
  // entries with comments cut to 100 characters. The unread count stays 30, so it may exceed the
  // length of the list.
  expect(saveMomentsPreferences({}).notifications).toHaveLength(30);
  const smaller = loadMomentsPreferences();
  expect([smaller.notifications.length, smaller.unreadInteractions]).toEqual([20, 30]);
  expect(smaller.notifications[0].comment).toHaveLength(100);

  // Now no write succeeds. The page itself goes on with the new value, while the storage keeps the
  // last record that fitted.
  room = 0;
  saveMomentsPreferences({ notificationsEnabled: false });
  expect(loadMomentsPreferences().notificationsEnabled).toBe(false);
  expect(JSON.parse(localStorage.getItem(key)!).notificationsEnabled).toBe(true);

  room = 100_000;
  // Saves another field, yet the switch that couldn't be written before must reach the storage
  // with it.
  saveMomentsPreferences({ hasUnreadFeed: true });
  expect(JSON.parse(localStorage.getItem(key)!)).toMatchObject({
    notificationsEnabled: false,
    hasUnreadFeed: true,
  });
});

test('every account has a record of its own, and so has nobody', () => {
  saveMomentsPreferences({ notificationsEnabled: false });
  ZRApp.loginInfo.uid = 'other';
  expect(loadMomentsPreferences().notificationsEnabled).toBe(true);
  // Without a token the uid no longer counts: the record goes to the anonymous key although the
  // uid is still set.
  ZRApp.loginInfo.token = '';
  saveMomentsPreferences({ hasUnreadFeed: true });
  expect(localStorage.getItem('cymoments:anonymous:preferences')).toContain('"hasUnreadFeed":true');
});

test('what another window has read shows here, too', () => {
  followOtherWindows();
  const heard = vi.fn();
  subscribeMomentsPreferences(heard);
  store({ unreadInteractions: 0 });
  for (const changed of ['cymoments:other:preferences', key]) {
    // Browsers send this event only to other windows, so the test has to dispatch it by hand. The
    // key of another account must not wake the listener, hence exactly one call for two events.
    window.dispatchEvent(new StorageEvent('storage', { key: changed }));
  }
  expect(heard).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ unreadInteractions: 0 }));
});
