// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Channel, ChannelInfo } from '../../../im/Channel';
import { HALL_BATCH_ACTION_EVENT, HALL_QUICK_ACTION_EVENT } from '../../Hall/HallEvents';
import { HallQuickActions } from '../../Hall/HallQuickActions';
import { ModuleManager } from '../../Service/Module';
import { ZRApp } from '../../Service/ZRApp';
import { ChatHeader } from './ChatHeader';

/**
 * The second argument is the channel type. The header treats type 2 as a group and offers hall
 * actions there, but not for type 1.
 */
const group = new Channel('g1', 2);
const friend = new Channel('u2', 1);
let root: Root;
let frame: HTMLElement;
/**
 * Receives the hall events from the window as well as clicks on the settings button.
 */
const heard = vi.fn();

beforeEach(() => {
  // Tells React that updates run inside act; without it React warns about the environment.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  ZRApp.dataSource.commonDataSource = {
    getImageURL: (path: string) => path,
  } as typeof ZRApp.dataSource.commonDataSource;
  frame = document.body.appendChild(document.createElement('div'));
  root = createRoot(frame);
  // The one mock serves all tests, so its calls must be forgotten for a count such as the single
  // click below to hold.
  heard.mockClear();
});
afterEach(() => {
  act(() => root.unmount());
  // The module registry is shared; a hall module left in it would give the next test's groups hall
  // buttons.
  ModuleManager.shared.moduleMap.clear();
});

// Added once for the whole run, outside the hooks, so that each event is recorded a single time.
for (const event of [HALL_QUICK_ACTION_EVENT, HALL_BATCH_ACTION_EVENT]) {
  window.addEventListener(event, (sent) => heard(event, (sent as CustomEvent).detail));
}

const withHalls = () => ModuleManager.shared.register({ id: () => 'HallModule', init() {} });
/**
 * Looked up afresh on each call, as a render may replace the buttons.
 */
const buttons = () => [
  ...frame.querySelectorAll<HTMLButtonElement>('.zr-chat-conversation-header-right button'),
];
const labels = () => buttons().map((button) => button.getAttribute('aria-label'));

/**
 * Renders into the same root each time, so a second call within a test updates the header in
 * place. Without a capability the leave button counts as available.
 */
function show(channel: Channel, leave?: { known: boolean; canLeave: boolean; reason: string }) {
  const info = Object.assign(new ChannelInfo(), { channel, orgData: { displayName: '运营群' } });
  act(() =>
    root.render(
      <ChatHeader
        channel={channel}
        info={info}
        leaveCapability={leave && { groupNo: 'g1', ...leave }}
        settingsOpen={false}
        onSettings={() => heard('settings')}
      />,
    ),
  );
}

test('calls that no feature offers are disabled and say so', () => {
  // No hall module is registered here, so even a group has only the calls and the settings.
  show(group);
  expect(labels()).toEqual(['语音通话', '视频通话', '设置']);
  expect(buttons().map(({ disabled }) => disabled)).toEqual([true, true, false]);
  expect(buttons()[1].title).toBe('视频通话（暂不可用）');
});

test('with the hall tools, groups have their actions', () => {
  withHalls();
  show(friend);
  expect(labels()).toEqual(['语音通话', '视频通话', '设置']);
  show(group);
  const actions = ['感谢', '报备', '过任务', '离场', '提醒上麦'];
  expect(labels()).toEqual(['语音通话', '视频通话', ...actions, '设置']);
  // Two calls come first, so index 3 is the second hall action, the report.
  act(() => buttons()[3].click());
  const detail = { groupNo: 'g1', action: 'report', source: 'header' };
  expect(heard).toHaveBeenLastCalledWith(HALL_QUICK_ACTION_EVENT, detail);
});

// The last reason is a name that plain objects inherit; looking it up carelessly in a table of
// texts would find a function instead of the general text.
test.each([
  [{ known: true, canLeave: true, reason: '' }, '离场'],
  [{ known: false, canLeave: true, reason: 'loading' }, '离场（排档信息正在加载）'],
  [{ known: true, canLeave: false, reason: 'hall_not_running' }, '离场（当前群聊尚未开始排档）'],
  [{ known: true, canLeave: false, reason: 'constructor' }, '离场（当前暂不可用）'],
])('with the capability %j the button reads %s and still acts', (leave, label) => {
  withHalls();
  show(group, leave);
  // Index 5 is the leave button: two calls, then thanks, report and tasks before it.
  const button = buttons()[5];
  expect([button.title, button.getAttribute('aria-label')]).toEqual([label, label]);
  // Marked by aria-disabled and not by disabled, since a disabled button would swallow the click
  // that the next lines expect to arrive. When leaving is possible the attribute is missing
  // altogether.
  expect(button.getAttribute('aria-disabled')).toBe(label === '离场' ? null : 'true');
  act(() => button.click());
  expect(heard).toHaveBeenCalledTimes(1);
});

test('actions on all favourite halls name them all, and rest without any', () => {
  // With an empty name the target falls back to the group number, as the expected detail shows.
  const favorites = [{ groupNo: 'g1', name: '', avatar: 'a', favoritedAt: '' }];
  act(() => root.render(<HallQuickActions favorites={favorites} available />));
  act(() => frame.querySelectorAll('button')[1].click());
  const detail = { action: 'batch-away', targets: [{ groupNo: 'g1', name: 'g1', avatar: 'a' }] };
  expect(heard).toHaveBeenLastCalledWith(HALL_BATCH_ACTION_EVENT, detail);
  act(() => root.render(<HallQuickActions favorites={[]} available={false} />));
  const [queue] = frame.querySelectorAll('button');
  expect([queue.disabled, queue.getAttribute('aria-label')]).toEqual([
    true,
    '一键排档：暂无可操作的排档收藏群聊',
  ]);
});
