// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { loadMomentsPreferences, saveMomentsPreferences } from '../base/Service/MomentsPreferences';
import { ZRApp } from '../base/Service/ZRApp';
import type { Message } from '../im/Message';
import { MomentNews } from './MomentNews';
import { momentsUIStore } from './state/uiStore';

const notice = vi.fn();
vi.stubGlobal(
  'Notification',
  class {
    static permission = 'granted';
    close = () => {};
    constructor(title: string, { body }: { body: string }) {
      notice(`${title}: ${body}`);
    }
  },
);
const visible = vi.spyOn(document, 'visibilityState', 'get');
const refreshed = vi.spyOn(momentsUIStore, 'requestRefresh');

let news: MomentNews;
beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
  visible.mockReturnValue('hidden');
  Object.assign(ZRApp.loginInfo, { uid: 'me', token: 't' });
  news = new MomentNews();
});

const tell = (param: object, cmd = 'momentMsg') =>
  news.take({ content: { cmd, param }, fromUID: 'sender' } as unknown as Message);
const like = { action: 'like', uid: 'u1', name: '南栖', moment_no: 'm1', action_at: 5 };

test('news are recorded once, make the screens read again, and are told to who looks elsewhere', () => {
  for (let turn = 0; turn < 2; turn += 1) tell(like);
  // Again some time later: the screens must know, the user knows already.
  tell({ ...like, action_at: 6 });
  tell({ action: 'comment', moment_no: 'm1', comment_id: 'c1', comment: '好', reply_name: '江晚' });
  tell({ action: 'applause', uid: 'u1' });
  expect(refreshed).toHaveBeenCalledTimes(4);
  expect(notice.mock.calls.flat()).toEqual([
    'Corvale朋友圈: 南栖赞了你的动态',
    'Corvale朋友圈: 好友：回复了江晚：好',
  ]);
  const { unreadInteractions, notifications } = loadMomentsPreferences();
  expect(unreadInteractions).toBe(2);
  expect(notifications.map(({ id }) => id)).toEqual(['comment:m1:c1', 'like:m1:u1']);
});

test('what the user did elsewhere and other commands are no news, and who looks at the page needs no notice', () => {
  tell({ ...like, uid: 'me' });
  tell(like, 'typing');
  expect(refreshed).not.toHaveBeenCalled();
  visible.mockReturnValue('visible');
  tell({ action: 'publish', uid: 'u1' });
  expect(loadMomentsPreferences().hasUnreadFeed).toBe(true);
  expect(notice).not.toHaveBeenCalled();
});

test('with notices off nothing is recorded, but what is taken back still goes', () => {
  tell(like);
  saveMomentsPreferences({ notificationsEnabled: false });
  tell({ ...like, uid: 'u2' });
  expect(loadMomentsPreferences().notifications).toHaveLength(1);
  tell({ ...like, action: 'unlike' });
  expect(loadMomentsPreferences().notifications).toHaveLength(0);
});

test('the preview is the first picture, else the cover of the film', () => {
  const previews = [
    { content: { imgs: ['', 'a.jpg'], video_conver_path: 'c.jpg' }, imgs: ['b.jpg'] },
    { imgs: ['b.jpg'], content: { video_conver_path: 'c.jpg' } },
    { content: { video_cover_path: 'd.jpg' }, video_conver_path: 'e.jpg' },
  ].map((media, index) => {
    tell({ ...like, ...media, moment_no: `m${index}` });
    return loadMomentsPreferences().notifications[0]!.previewPath;
  });
  expect(previews).toEqual(['a.jpg', 'b.jpg', 'd.jpg']);
});
