// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ZRApp } from '../base/Service/ZRApp';
import { Channel, Conversation, im } from '../im';
import { ConversationAction } from '../im/Conversation';
import { registerCoreMenus } from './coreMenus';

test('the badges follow conversations and friend requests, the tray follows the sidebar', () => {
  const send = vi.fn();
  window.poweredByShell = true;
  window.ipc = { send } as unknown as typeof window.ipc;
  const unread = vi.spyOn(im.conversationManager, 'getAllUnreadCount').mockReturnValue(0);
  const friends = vi.spyOn(ZRApp.shared, 'getFriendApplysUnreadCount').mockReturnValue(0);
  registerCoreMenus([{ id: 'planned', routePath: '/planned', title: '日历', sort: 1500 }]);
  let badges: unknown;
  ZRApp.menus.setRefresh = () => {
    badges = ZRApp.menus.menusList().map((menu) => [menu.id, menu.badge]);
  };

  unread.mockReturnValue(7);
  const conversation = new Conversation(new Channel('g1', 2));
  im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  expect(badges).toEqual([
    ['chat', 7],
    ['planned', undefined],
    ['contacts', 0],
  ]);
  expect(send).toHaveBeenLastCalledWith('conversation-anager-unread-count', 7);

  friends.mockReturnValue(2);
  ZRApp.endpointManager.invokes('friendApplyDataChange');
  expect(badges).toContainEqual(['contacts', 2]);
});
