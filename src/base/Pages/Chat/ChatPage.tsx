/*
 * Draws the left pane of the chat page from one view model: search, the button for new chats,
 * filter tabs and the conversation rows. The chosen tab is local React state, while the
 * conversations, the favourites and whether the menu or search is open live on the view model,
 * whose setters notify its listeners. For each filter, conversationList picks between a loading
 * sign, a failure with retry, an empty note and the rows. Clicks lead back into the view model or
 * out through the ZRApp endpoints.
 */
import { Button } from 'antd';
import { type ReactNode, useRef, useState } from 'react';
import { moveAlong } from '../../Components/ContextMenus/moveAlong';
import { ConversationList } from '../../Components/ConversationList/ConversationList';
import { GlobalSearch } from '../../Components/GlobalSearch/GlobalSearch';
import { Icon } from '../../Components/Look/Icon';
import { Empty, Failed, Loading, Skeleton } from '../../Components/Look/States';
import { HallQuickActions } from '../../Hall/HallQuickActions';
import { EndpointID } from '../../Service/Const';
import type { ChatMenus } from '../../Service/EndpointCommon';
import { ModuleManager } from '../../Service/Module';
import { Provider } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { ChatMenusPopover } from './ChatMenusPopover';
import { ChatVM } from './ChatVM';
import { ConnectionLine } from './ConnectionLine';
import { type ConversationFilter, filterConversations } from './filterConversations';
import { handleGlobalSearchClick } from './handleGlobalSearchClick';
import './chatPage.css';

/**
 * The order here is the order on screen. The first id equals the initial filter in ChatPane, so
 * the leftmost tab starts selected.
 */
const tabs: { id: ConversationFilter; title: string }[] = [
  { id: 'all', title: '全部' },
  { id: 'person', title: '单聊' },
  { id: 'guild', title: '公会群聊' },
  { id: 'hall-favorite', title: '排档收藏' },
];

/** The left pane: search, new chats, and the conversations. */
export function ChatPage() {
  return (
    <>
      <Provider create={() => new ChatVM()} render={(vm) => <ChatPane vm={vm} />} />
      {ZRApp.endpoints.chatPageLayers()}
    </>
  );
}

function ChatPane({ vm }: { vm: ChatVM }) {
  const [filter, setFilter] = useState<ConversationFilter>('all');
  const favorites = filter === 'hall-favorite';

  const newChatButton = useRef<HTMLButtonElement>(null);
  // Assigning goes through the setter in ChatVM, which also notifies the listeners; the same holds
  // for the toggle in the button below.
  const closePopover = () => {
    vm.showAddPopover = false;
  };
  const newChat = (
    <>
      <button
        ref={newChatButton}
        type="button"
        className="zr-pane-button"
        aria-label="新建会话"
        aria-haspopup="menu"
        aria-expanded={vm.showAddPopover}
        title="新建会话"
        onClick={() => {
          vm.showAddPopover = !vm.showAddPopover;
        }}
      >
        <Icon name="plus" />
      </button>
      {vm.showAddPopover && <ChatMenusPopover anchor={newChatButton} onClose={closePopover} />}
    </>
  );

  // Only the selected tab has tabIndex 0, so the Tab key stops once at the whole row; movement
  // between the tabs is left to moveAlong.
  const filterTabs = (
    <div className="zr-chat-tabs" role="tablist" aria-label="会话分类" onKeyDown={moveAlong}>
      {tabs.map(({ id, title }) => (
        <button
          key={id}
          type="button"
          role="tab"
          aria-selected={id === filter}
          tabIndex={id === filter ? 0 : -1}
          className={id === filter ? 'zr-chat-tab selected' : 'zr-chat-tab'}
          onClick={() => setFilter(id)}
        >
          {title}
        </button>
      ))}
    </div>
  );

  // The quick actions need both the favourites tab and a registered HallModule. They count as
  // available only with a settled, non-empty list: two known groups during a reload still give
  // false.
  const list = (
    <div className="zr-chat-list">
      <div className="zr-chat-list-rows">{conversationList(vm, filter)}</div>
      {favorites && ModuleManager.shared.get('HallModule') && (
        <HallQuickActions
          favorites={vm.hallFavoriteGroups}
          available={!vm.hallFavoritesLoading && !vm.hallFavoritesError && vm.hallFavoriteGroups.length > 0}
        />
      )}
    </div>
  );

  const showSearch = (show: boolean) => {
    vm.showGlobalSearch = show;
  };
  return (
    <div className="zr-chat">
      <h1 className="zr-visually-hidden">消息</h1>
      <GlobalSearch
        compact
        toolbarExtra={newChat}
        compactHeader={filterTabs}
        notice={<ConnectionLine />}
        compactFallback={list}
        open={vm.showGlobalSearch}
        onOpen={() => showSearch(true)}
        onClose={() => showSearch(false)}
        onClick={(item, type) => handleGlobalSearchClick(item, type, () => showSearch(false))}
      />
    </div>
  );
}

/** Where somebody new begins. */
function AddFriend() {
  // Without an endpoint that answers, open is undefined and nothing is drawn.
  const open = ZRApp.endpointManager.invoke<ChatMenus>(EndpointID.addFriend)?.onClick;
  return (
    open && (
      <Button color="primary" variant="filled" onClick={open}>
        添加好友
      </Button>
    )
  );
}

/**
 * The order of the checks matters. Loading and failure of the favourites come before their rows,
 * and the check for the complete conversation list is skipped for them, because a favourite has a
 * row even without a conversation.
 */
function conversationList(vm: ChatVM, filter: ConversationFilter): ReactNode {
  const favorites = filter === 'hall-favorite';
  if (favorites && vm.hallFavoritesLoading) return <Loading />;
  if (favorites && vm.hallFavoritesError) {
    const { hallFavoritesError: message } = vm;
    return <Failed message={message} retryText="重新加载" onRetry={() => vm.reloadHallFavoriteGroups()} />;
  }
  const source = favorites ? vm.hallFavoriteConversations() : vm.conversations;
  const shown = filterConversations(source, filter, vm.hallFavoriteGroupNos);
  if (favorites && shown.length === 0) {
    return (
      <Empty text="暂无排档收藏群聊">
        <p className="zr-chat-hint">在群聊上点击鼠标右键即可添加</p>
      </Empty>
    );
  }
  // Chats that somebody has just written in would look like all there are.
  if (!favorites && !vm.conversationBaselineComplete) {
    // This is reached only until the first complete list. A sync that fails later sets
    // conversationsFailed too, but the old rows stay on screen.
    return vm.conversationsFailed ? (
      <Failed message="会话列表加载失败" onRetry={() => vm.retryConversationList()} />
    ) : (
      <Skeleton rows={10} height={63} />
    );
  }
  // The button appears only when there are no conversations at all. If five exist and the filter
  // hides them, the text stands alone.
  if (shown.length === 0) return <Empty text="暂无会话">{!vm.conversations.length && <AddFriend />}</Empty>;
  return (
    <ConversationList
      conversations={shown}
      select={ZRApp.shared.openChannel}
      filter={filter}
      hallFavoriteGroupNos={vm.hallFavoriteGroupNos}
      hallFavoritesLoading={vm.hallFavoritesLoading}
      hallFavoritesError={vm.hallFavoritesError}
      onClick={({ channel }) => ZRApp.endpoints.showConversation(channel)}
      onToggleHallFavorite={(groupNo) => vm.toggleHallFavorite(groupNo)}
      onReloadHallFavorites={() => vm.reloadHallFavoriteGroups()}
      onClearMessages={(channel) => vm.clearMessages(channel)}
    />
  );
}
