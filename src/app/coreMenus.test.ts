// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ZRApp } from '../base/Service/ZRApp';
import { Channel, Conversation, im } from '../im';
import { ConversationAction } from '../im/Conversation';
import { registerCoreMenus } from './coreMenus';

test('badges follow conversations and friend requests; the shell hears the count and can show the chats', () => {
  const send = vi.fn();
  // The shell must be in place before registerCoreMenus runs, which subscribes to its channel
  // right away.
  window.poweredByShell = true;
  const on = vi.fn();
  window.ipc = { send, on } as unknown as typeof window.ipc;
  const unread = vi.spyOn(im.conversationManager, 'getAllUnreadCount').mockReturnValue(0);
  const friends = vi.spyOn(ZRApp.shared, 'getFriendApplysUnreadCount').mockReturnValue(0);
  registerCoreMenus([{ id: 'planned', routePath: '/planned', title: '日历', sort: 1500 }]);
  let badges: unknown;
  // Stands in for the sidebar: each refresh lists the menus again, which shows whether the badges
  // were counted anew.
  ZRApp.menus.setRefresh = () => {
    badges = ZRApp.menus.menusList().map((menu) => [menu.id, menu.badge]);
  };

  unread.mockReturnValue(7);
  const conversation = new Conversation(new Channel('g1', 2));
  im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  // The order follows the sort numbers: chat 1000, planned 1500, contacts 2000. A planned menu
  // sets no badge, hence undefined.
  expect(badges).toEqual([
    ['chat', 7],
    ['planned', undefined],
    ['contacts', 0],
  ]);
  expect(send).toHaveBeenLastCalledWith('conversation-anager-unread-count', 7);

  const navigate = vi.fn();
  ZRApp.mittBus.on('main:navigate-menu', navigate);
  // Takes the arguments of the first subscription, so that the test can call the listener as the
  // shell would.
  const [[channel, show]] = on.mock.calls;
  show({});
  expect([channel, navigate.mock.lastCall]).toEqual(['show-conversations', ['chat']]);

  // No conversation changes here; the new count has to arrive through the friend request endpoint
  // alone.
  friends.mockReturnValue(2);
  ZRApp.endpointManager.invokes('friendApplyDataChange');
  expect(badges).toContainEqual(['contacts', 2]);
});
