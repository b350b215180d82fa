/*
 * Offers what the user can do with another person from that person's card: end a friendship, or
 * put them on or take them off the blacklist. The endpoint handler reads the card from the route
 * each time it is called and turns its relation fields into menu entries. Deleting a friend and
 * blacklisting ask first, through a global modal and a confirm dialog, while leaving the blacklist
 * starts at once. Blacklist changes are followed by a contact sync; a deletion goes on to the chat
 * itself only if the user chose that.
 */
import { im } from '../../im';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { dialog } from '../Components/Look/dialog';
import { toast } from '../Components/Look/toast';
import { DeleteFriendConfirm } from '../Components/UserInfo/DeleteFriendConfirm';
import { EndpointID, UserRelation } from '../Service/Const';
import { clearChat } from '../Service/clearChat';
import type { MessageContextMenus } from '../Service/contributions';
import type { RouteContext } from '../Service/Route';
import type { UserInfoRouteData } from '../Service/RouteData';
import { syncContacts } from '../Service/syncContacts';
import { ZRApp } from '../Service/ZRApp';
import { failureMessage, logFailure } from '../Utils/Failure';

/** The action menu on the cards of other people. */
export function registerUserActions(): void {
  ZRApp.endpointManager.setMethod(EndpointID.userInfoActionMenus, (context: RouteContext) =>
    actionsOf(context.routeData<UserInfoRouteData | undefined>()),
  );
}

function actionsOf(card: UserInfoRouteData | undefined): MessageContextMenus[] {
  if (!card || card.isSelf) return [];
  // Without channel info both are undefined, so the menu then holds only the entry that adds to
  // the blacklist. The two are tested apart: a blacklisted friend gets both the deletion and the
  // way off the list.
  const { follow, status } = card.channelInfo?.orgData ?? {};
  const actions: MessageContextMenus[] = [];
  if (follow === UserRelation.friend) {
    actions.push({ title: '解除好友关系', onClick: () => askToDelete(card) });
  }
  if (status === UserRelation.blacklist) {
    actions.push({ title: '拉出黑名单', onClick: () => takeOffBlacklist(card.uid) });
  } else {
    actions.push({ title: '拉入黑名单', onClick: () => askToBlacklist(card.uid) });
  }
  return actions;
}

function askToDelete({ uid, channelInfo }: UserInfoRouteData): void {
  const host = ZRApp.shared.baseContext;
  const hide = () => host?.hideGlobalModal();
  const confirm = (clearMessages: boolean) => {
    // Closed before the request is sent, so a failure is told by a toast and not in the modal.
    hide();
    deleteFriend(uid, clearMessages).catch((failure) =>
      toast.error(failureMessage(failure, '解除好友关系失败，请重试')),
    );
  };
  host?.showGlobalModal({
    label: '解除好友关系',
    className: 'zr-deletefriend-confirm-modal',
    width: '336px',
    closable: false,
    onCancel: hide,
    body: (
      <DeleteFriendConfirm
        name={channelInfo?.orgData.displayName ?? ''}
        avatarURL={ZRApp.shared.avatarUser(uid)}
        onCancel={hide}
        onDelete={confirm}
      />
    ),
  });
}

async function deleteFriend(uid: string, clearMessages: boolean): Promise<void> {
  const channel = new Channel(uid, ChannelTypePerson);
  // Awaited first: when this rejects, nothing below runs and the chat stays as it was.
  await ZRApp.dataSource.commonDataSource.deleteFriend(uid);
  im.channelManager.fetchChannelInfo(channel);
  if (!clearMessages) return;
  await clearChat(channel);
  // There, too, or the empty chat would come back with the next list.
  await ZRApp.conversationProvider
    .deleteConversation(channel)
    .catch((failure) => logFailure('删除会话失败', failure));
  // Reached even when the provider couldn't delete the conversation, since that rejection is only
  // logged; a failed `clearChat` stops before this.
  im.conversationManager.removeConversation(channel);
  // Nothing is left of the chat that its page, or the card opened from it, could be about.
  ZRApp.shared.baseContext?.hideUserInfo();
  ZRApp.endpoints.closeConversation(channel);
}

function takeOffBlacklist(uid: string): void {
  ZRApp.dataSource.commonDataSource
    .blacklistRemove(uid)
    .then(syncContacts)
    .catch((failure) => toast.error(failureMessage(failure, '移出黑名单失败，请重试')));
}

function askToBlacklist(uid: string): void {
  dialog.confirm({
    title: '加入黑名单',
    content: '加入黑名单，你将不再收到对方的消息，并且你们互相看不到对方朋友圈的更新',
    onOk: async () => {
      // A rejection here skips both the success toast and the sync.
      await ZRApp.dataSource.commonDataSource.blacklistAdd(uid);
      toast.success('已加入黑名单');
      await syncContacts();
    },
  });
}
