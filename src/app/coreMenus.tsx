/*
 * Registers the chat and contacts menus, a placeholder for each planned feature, and the routes
 * behind them. Menus are given as factories that read the unread counts while they build a menu.
 * The listeners for conversations and friend requests therefore just ask for a refresh and carry
 * no numbers themselves.
 */
import { Icon, type IconName } from '../base/Components/Look/Icon';
import { FeatureComingSoon } from '../base/Components/Planned/FeatureComingSoon';
import { PendingFeatureList } from '../base/Components/Planned/PendingFeatureList';
import { PLANNED_FEATURES, type PlannedFeature } from '../base/Components/Planned/plannedFeatures';
import { ChatContentPage } from '../base/Pages/Chat/ChatContentPage';
import { ChatPage } from '../base/Pages/Chat/ChatPage';
import { EndpointCategory } from '../base/Service/Const';
import { Menus } from '../base/Service/Menus';
import { shellIPC } from '../base/Service/shellBridge';
import { ZRApp } from '../base/Service/ZRApp';
import { ContactsList } from '../contacts/Contacts/ContactsList';
import { im } from '../im';

/**
 * Gives the plain icon and the selected one, in the order in which Menus takes them. The tuple
 * type lets the pair be spread into its arguments.
 */
function icons(name: IconName, label: string) {
  const draw = (selected: boolean) => (
    <span role="img" aria-label={label}>
      <Icon name={name} selected={selected} />
    </span>
  );
  return [draw(false), draw(true)] as const;
}

function registerPlanned({ id, routePath, title, sort }: PlannedFeature): void {
  // Opening a planned menu replaces the root of the right side with the coming-soon page; its
  // route supplies the matching list.
  const open = () => ZRApp.routeRight.replaceToRoot(<FeatureComingSoon title={title} />);
  ZRApp.menus.register(id, () => new Menus(id, routePath, title, null, null, open), sort);
  ZRApp.route.register(routePath, () => <PendingFeatureList title={title} />);
}

/** The menus that belong to no feature, and what keeps the sidebar's badges current. */
export function registerCoreMenus(planned = PLANNED_FEATURES): void {
  planned.forEach(registerPlanned);
  im.conversationManager.addConversationListener(() => ZRApp.menus.refresh());
  ZRApp.endpointManager.setMethod('menus.friendapply.change', () => ZRApp.menus.refresh(), {
    category: EndpointCategory.friendApplyDataChange,
  });

  ZRApp.menus.register(
    'chat',
    () => {
      const menu = new Menus('chat', '/', '消息', ...icons('message', '会话'));
      menu.badge = im.conversationManager.getAllUnreadCount();
      // Sent from the factory, so the shell hears the count whenever the menu is built. The
      // channel name must stay spelled as it is: loggedOut.tsx sends its zero on the same one.
      shellIPC()?.send('conversation-anager-unread-count', menu.badge);
      return menu;
    },
    1000,
  );
  // Outside the shell there is no ipc, and the optional call does nothing. Inside it, the request
  // becomes a menu change on the app's own event bus.
  shellIPC()?.on('show-conversations', () => ZRApp.mittBus.emit('main:navigate-menu', 'chat'));
  ZRApp.route.register('/', () => <ChatPage />);
  ZRApp.endpoints.conversationPage = ChatContentPage;
  ZRApp.shared.setFriendApplysUnreadCount();
  ZRApp.menus.register(
    'contacts',
    () => {
      const menu = new Menus('contacts', '/contacts', '通讯录', ...icons('contacts', '通讯录'));
      menu.badge = ZRApp.shared.getFriendApplysUnreadCount();
      return menu;
    },
    2000,
  );
  ZRApp.route.register('/contacts', () => <ContactsList />);
}
