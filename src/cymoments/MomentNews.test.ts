// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { UserRelation } from '../base/Service/Const';
import { type CommonDataSourceAPI, Contacts, ContactsStatus } from '../base/Service/DataSource/DataSource';
import { loadMomentsPreferences, saveMomentsPreferences } from '../base/Service/MomentsPreferences';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import { Channel, ChannelInfo } from '../im/Channel';
import type { Message } from '../im/Message';
import { ChannelTypePerson } from '../im/wire';
import { MomentNews } from './MomentNews';
import { momentsUIStore } from './state/uiStore';

/**
 * Collects each notice as one line of title and body, so a test can compare the exact text.
 */
const notice = vi.fn();
let press = () => {};
vi.stubGlobal(
  'Notification',
  class {
    static permission = 'granted';
    close = () => {};
    /**
     * Keeps the click handler, so that a test can press the latest notice by calling press().
     */
    set onclick(click: () => void) {
      press = click;
    }
    constructor(title: string, { body }: { body: string }) {
      notice(`${title}: ${body}`);
    }
  },
);
const visible = vi.spyOn(document, 'visibilityState', 'get');
const refreshed = vi.spyOn(momentsUIStore, 'requestRefresh');

// take() waits for the contacts before it does anything else, so a source with an empty list is
// put in place and read once before the tests.
beforeAll(() => {
  const commonDataSource = { contactsSync: async () => [] as Contacts[] };
  ZRApp.dataSource.commonDataSource = commonDataSource as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
  return ZRApp.dataSource.contactsSync();
});

let news: MomentNews;
// A new MomentNews each time matters: it remembers the commands it has seen, and the same like in
// a later test would be dropped as a repeat. The page counts as hidden unless a test says
// otherwise, since a visible one shows no notice.
beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
  visible.mockReturnValue('hidden');
  Object.assign(ZRApp.loginInfo, { uid: 'me', token: 't' });
  ZRApp.dataSource.contactsList = [];
  news = new MomentNews();
});

const tell = (param: object, cmd = 'momentMsg') =>
  news.take({ content: { cmd, param }, fromUID: 'sender' } as unknown as Message);
const like = { action: 'like', uid: 'u1', name: '南栖', moment_no: 'm1', action_at: 5 };

test('news are recorded once, make the screens read again, and are told to who looks elsewhere', async () => {
  // The second turn has the same key and is dropped before the screens are told.
  for (let turn = 0; turn < 2; turn += 1) await tell(like);
  // Again some time later: the screens must know, the user knows already.
  await tell({ ...like, action_at: 6 });
  // Without a uid the actor is the message's sender, and without a name the notice speaks of 好友.
  await tell({ action: 'comment', moment_no: 'm1', comment_id: 'c1', comment: '好', reply_name: '江晚' });
  await tell({ action: 'applause', uid: 'u1' });
  // Two likes with different times, the comment and the unknown applause each ask for a refresh;
  // the repeated like does not. Only the first like and the comment raise the unread count, so
  // there are two notices.
  expect(refreshed).toHaveBeenCalledTimes(4);
  expect(notice.mock.calls.flat()).toEqual([
    'Corvale朋友圈: 南栖赞了你的动态',
    'Corvale朋友圈: 好友：回复了江晚：好',
  ]);
  const { unreadInteractions, notifications } = loadMomentsPreferences();
  expect(unreadInteractions).toBe(2);
  // The newest comes first. The id of a like has no time in it, which is why the later like adds
  // no second entry.
  expect(notifications.map(({ id }) => id)).toEqual(['comment:m1:c1', 'like:m1:u1']);
});

test('what the user did elsewhere and other commands are no news, and who looks at the page needs no notice', async () => {
  await tell({ ...like, uid: 'me' });
  await tell(like, 'typing');
  expect(refreshed).not.toHaveBeenCalled();
  visible.mockReturnValue('visible');
  // A publish marks the feed as unread even while the page is visible; only the notice is held
  // back.
  await tell({ action: 'publish', uid: 'u1' });
  expect(loadMomentsPreferences().hasUnreadFeed).toBe(true);
  expect(notice).not.toHaveBeenCalled();
});

test('with notices off nothing is recorded, but what is taken back still goes', async () => {
  await tell(like);
  saveMomentsPreferences({ notificationsEnabled: false });
  await tell({ ...like, uid: 'u2' });
  expect(loadMomentsPreferences().notifications).toHaveLength(1);
  // The action is part of the key, so an unlike with the same time as its like is not taken for a
  // repeat.
  await tell({ ...like, action: 'unlike' });
  expect(loadMomentsPreferences().notifications).toHaveLength(0);
});

test('the preview is the first picture, else the cover of the film', async () => {
  // In turn: an empty path is skipped and the content's pictures come before the outer ones; a
  // picture anywhere beats a cover; the content's cover beats the outer one, in either spelling.
  // The expected list is reversed because the newest notice comes first.
  const media = [
    { content: { imgs: ['', 'a.jpg'], video_conver_path: 'c.jpg' }, imgs: ['b.jpg'] },
    { imgs: ['b.jpg'], content: { video_conver_path: 'c.jpg' } },
    { content: { video_cover_path: 'd.jpg' }, video_conver_path: 'e.jpg' },
  ];
  for (const [index, files] of media.entries()) await tell({ ...like, ...files, moment_no: `m${index}` });
  const previews = loadMomentsPreferences().notifications.map(({ previewPath }) => previewPath);
  expect(previews).toEqual(['d.jpg', 'b.jpg', 'a.jpg']);
});

const knownByContacts = () => {
  const contact = Object.assign(new Contacts(), { uid: 'u1', status: ContactsStatus.Blacklist });
  ZRApp.dataSource.contactsList = [contact];
};
const knownByInfo = () => {
  const channel = new Channel('u1', ChannelTypePerson);
  const orgData = { status: UserRelation.blacklist };
  im.channelManager.setChannleInfoForCache(Object.assign(new ChannelInfo(), { channel, orgData }));
};
test.each([
  ['the contacts', knownByContacts],
  ['another device', knownByInfo],
])('whoever is blocked, as %s tell, writes nothing, but takes back what they wrote', async (_, block) => {
  // Recorded before the block, so that there is something to take back afterwards.
  await tell(like);
  block();
  await tell({ ...like, action: 'comment', comment_id: 'c1', comment: '喂' });
  expect(notice).toHaveBeenCalledOnce();
  expect(loadMomentsPreferences().notifications.map(({ action }) => action)).toEqual(['like']);
  await tell({ ...like, action: 'unlike' });
  expect(loadMomentsPreferences().notifications).toEqual([]);
});

test('a press on a notice brings the window up, and with desktop notifications off there is none', async () => {
  const focus = vi.spyOn(window, 'focus').mockReturnValue();
  // u2 is used because u1 is still blacklisted in the channel cache, which beforeEach does not
  // reset.
  await tell({ ...like, uid: 'u2' });
  press();
  expect(focus).toHaveBeenCalledOnce();
  // Stays set after this test, so a test added below would get no notices until it is switched
  // back.
  ZRApp.shared.notificationIsClose = true;
  await tell({ ...like, uid: 'u2', moment_no: 'm2' });
  expect(notice).toHaveBeenCalledOnce();
  // Both likes count as unread: the desktop switch silences the notice, not the record.
  expect(loadMomentsPreferences().unreadInteractions).toBe(2);
});
