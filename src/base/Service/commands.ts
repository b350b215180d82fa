/*
 * Carries out the commands that arrive as messages: the name picks a handler, and a name without
 * one has no effect here. Handlers change the cached conversations, channel infos and friend
 * requests in place and then notify listeners, so that the views follow. Refreshes of infos,
 * counts and last messages go through `inTurns`, where a flood of commands with the same key
 * shares few requests. Previews in the list are handled apart from the rows of an open chat.
 */
import { im } from '../../im';
import { Channel } from '../../im/Channel';
import { ConversationAction } from '../../im/Conversation';
import type { CMDContent } from '../../im/contents/CMDContent';
import type { Message } from '../../im/Message';
import { refresh } from '../../im/mergeConversation';
import {
  ChannelTypeGroup,
  ChannelTypePerson,
  type ChatRef,
  type CommandParam,
  type Commands,
  ContentType,
  PullMode,
} from '../../im/wire';
import { toast } from '../Components/Look/toast';
import { wasUnheard } from '../Utils/Failure';
import { refreshGroupAvatar, refreshUserAvatar } from './AvatarUpdate';
import { EndpointCategory } from './Const';
import { SyncMessageOptions } from './DataSource/DataProvider';
import { FriendApply, FriendApplyState } from './FriendApply';
import { inTurns, renewChannelInfo } from './inTurns';
import { playMessageTone } from './messageTone';
import { syncContacts } from './syncContacts';
import { TypingManager } from './TypingManager';
import { ZRApp } from './ZRApp';

/**
 * Ties each handler's parameter to its command's name. The result is `unknown` because nobody
 * waits for it, so a handler that returns a promise has to deal with its own failures.
 */
type Handlers = { [Name in keyof Commands]?: (param: CommandParam<Name>, command: Message) => unknown };

const channelOf = (param: ChatRef) => new Channel(param.channel_id, param.channel_type);
const person = (uid: string) => new Channel(uid, ChannelTypePerson);

/** What the service tells every page, whichever screen is open. Features listen for their own commands. */
const handlers: Handlers = {
  channelUpdate: (param) => renewChannelInfo(channelOf(param)),
  typing: (param) => TypingManager.shared.addTyping(channelOf(param), param.from_uid, param.from_name),
  groupAvatarUpdate: ({ group_no }) =>
    inTurns(`avatar of group ${group_no}`, () => refreshGroupAvatar(group_no), '刷新群头像的频道资料失败'),
  userAvatarUpdate: ({ uid }) =>
    inTurns(`avatar of ${uid}`, () => refreshUserAvatar(uid), '刷新用户头像的频道资料失败'),
  unreadClear: setUnread,
  conversationDeleted: deleteConversation,
  friendRequest: addFriendRequest,
  friendAccept: acceptFriendRequest,
  friendDeleted: syncContacts,
  memberUpdate: ({ group_no }) => im.channelManager.syncSubscribes(new Channel(group_no, ChannelTypeGroup)),
  onlineStatus: setOnline,
  syncConversationExtra: () => im.conversationManager.syncExtra(),
  syncReminders: () => im.reminderManager.sync(),
  messageRevoke: revokeLastMessage,
  // The chat is that of the command message itself; the parameter isn't used.
  syncMessageExtra: (_param, { channel }) => refreshLastMessage(channel),
};
/**
 * A map knows just the names above. Indexing the object with a name from the service, such as
 * `constructor`, would find an inherited function and call it.
 */
const byName = new Map(Object.entries(handlers) as [string, (param: unknown, command: Message) => unknown][]);

export function obeyCommand(command: Message): void {
  const { cmd, param } = command.content as CMDContent;
  // The name alone: parameters can carry secrets, such as the token of a friend request.
  console.log('收到CMD->', cmd);
  byName.get(cmd)?.(param, command);
}

function setUnread(param: CommandParam<'unreadClear'>, { timestamp }: Message): void {
  const conversation = im.conversationManager.findConversation(channelOf(param));
  if (!conversation) return;
  conversation.unread = Math.max(0, param.unread || 0);
  conversation.reportedAt = timestamp;
  // This has to come before the notification, so that the list redraws with the count and the
  // preview both up to date.
  if (isCleared(conversation.lastMessage, param)) conversation.lastMessage = undefined;
  im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
}

/** By the user, in whichever window. What wasn't sent is no part of the history. */
export function isCleared(
  message: Message | undefined,
  { cleared_seq = 0 }: Partial<CommandParam<'unreadClear'>>,
): boolean {
  // With a `cleared_seq` of 40, message 40 goes and 41 stays. Without one the limit is 0, which no
  // sequence number above 0 meets.
  return !!message?.messageSeq && message.messageSeq <= cleared_seq;
}

/** Also after a group was ended: then nobody can use its chat any more, and those who have it open learn why. */
function deleteConversation(param: CommandParam<'conversationDeleted'>, { fromUID }: Message): void {
  const channel = channelOf(param);
  // Whoever left or deleted it in another window knows why, so the chat closes without a notice.
  const isOwn = fromUID === ZRApp.loginInfo.uid;
  if (param.disbanded === 1) closeChat(channel, isOwn ? '' : '该群聊已解散');
  else if (channel.isEqual(ZRApp.shared.openChannel)) closeUnlessMember(channel, isOwn);
  im.conversationManager.removeConversation(channel);
}

function closeChat(channel: Channel, reason: string): void {
  // The user may have gone to another chat while the membership request was under way; that one
  // must stay open.
  if (!channel.isEqual(ZRApp.shared.openChannel)) return;
  ZRApp.endpoints.closeConversation(channel);
  if (reason) toast.info(reason);
}

/** Not every service says why a conversation has gone. Who has only taken it off the list can go on in its chat. */
function closeUnlessMember(channel: Channel, isOwn: boolean): void {
  if (channel.channelType !== ChannelTypeGroup) return;
  const ask = async () => {
    try {
      await im.channelManager.fetchChannelInfo(channel);
    } catch (failure) {
      // No answer says nothing about membership, so the chat stays open and `inTurns` gets the
      // failure. A refusal that was heard closes it.
      if (wasUnheard(failure)) throw failure;
      closeChat(channel, isOwn ? '' : '该群聊已解散，或你已不在群中');
    }
  };
  // `inTurns` keeps the first function it gets for a key, with the `isOwn` of that call. Were
  // `isOwn` not in the key, a later command could close the chat with the wrong notice, or with
  // none.
  inTurns(`membership ${channel.getChannelKey()} ${isOwn}`, ask, '群聊状态确认失败');
}

function addFriendRequest(param: CommandParam<'friendRequest'>, { timestamp }: Message): void {
  const request = Object.assign(new FriendApply(), {
    uid: param.apply_uid,
    to_name: param.apply_name,
    remark: param.remark,
    token: param.token,
    unread: true,
    createdAt: timestamp,
  });
  ZRApp.shared.addFriendApply(request);
  countFriendRequests();
  playMessageTone();
}

function countFriendRequests(): void {
  inTurns('friend requests', () => ZRApp.shared.setFriendApplysUnreadCount(), '获取好友申请数量失败');
}

function acceptFriendRequest({ to_uid, from_uid }: CommandParam<'friendAccept'>): void {
  if (!to_uid) return;
  if (from_uid) renewChannelInfo(person(from_uid));
  syncContacts();
  // The request is kept under the other person's uid, which may stand at either end of the
  // command.
  const request = ZRApp.shared.getFriendApplys().find(({ uid }) => uid === to_uid || uid === from_uid);
  if (request) {
    ZRApp.shared.updateFriendApply(
      Object.assign(request, { unread: false, status: FriendApplyState.accepted }),
    );
  }
  // Also runs when no stored request matched, since the contacts may have changed all the same.
  ZRApp.endpointManager.invokes(EndpointCategory.friendApplyDataChange);
  // They may have asked each other: then a request to this user is settled as well.
  countFriendRequests();
}

function setOnline({ uid, online }: CommandParam<'onlineStatus'>): void {
  const info = im.channelManager.getChannelInfo(person(uid));
  // There is no cached info to alter, so it is fetched as a whole.
  if (!info) {
    renewChannelInfo(person(uid));
    return;
  }
  info.online = online === 1;
  // The clock gives milliseconds, `lastOffline` is in seconds.
  if (!info.online) info.lastOffline = im.connectManager.now() / 1000;
  // Counts from the start of the page and doesn't jump with the system clock; compare it only with
  // other `performance.now()` values of this page.
  info.presenceAt = performance.now();
  im.channelManager.notifyListeners(info);
}

/** Each reader of a message makes another command, so those of this time are answered together. */
const COLLECT_MS = 300;
/**
 * Chats whose timer is running. Commands at 0, 100 and 290 ms lead to one request at 300 ms; one
 * at 350 ms starts a new timer.
 */
const refreshing = new Set<string>();

/** The list's preview of a text that was edited, whether its chat is open or not. */
function refreshLastMessage(channel: Channel): void {
  const key = channel.getChannelKey();
  if (refreshing.has(key)) return;
  refreshing.add(key);
  setTimeout(() => {
    // Freed before the request begins, so that a command arriving during it sets a new timer and
    // its change isn't missed.
    refreshing.delete(key);
    inTurns(`last message ${key}`, () => askForLastMessage(channel), '最新消息同步失败');
  }, COLLECT_MS);
}

async function askForLastMessage(channel: Channel): Promise<void> {
  // Looked up when the turn runs, not when the command came: the conversation may be gone by then,
  // or have a newer last message.
  const conversation = im.conversationManager.findConversation(channel);
  const last = conversation?.lastMessage;
  if (!conversation || !last?.messageSeq || last.contentType !== ContentType.text) return;
  // One message, starting at the last one's own sequence number, so the answer should be that very
  // message.
  const page = { startMessageSeq: last.messageSeq, pullMode: PullMode.down, limit: 1 };
  const options = Object.assign(new SyncMessageOptions(), page);
  const [answer] = await ZRApp.conversationProvider.syncMessages(channel, options);
  // Nothing came back, or another message did; its content must not be copied into this one.
  if (answer?.messageID !== last.messageID) return;
  refresh(last, answer);
  im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
}

/** The list's preview. The open chat looks after its own rows. */
function revokeLastMessage({ message_id }: CommandParam<'messageRevoke'>, command: Message): void {
  const conversation = im.conversationManager.findConversation(command.channel);
  const last = conversation?.lastMessage;
  // Ids are compared as they come, without turning them into numbers, which would make
  // neighbouring large ids equal. Revoking an older message leaves the preview as it is.
  if (!conversation || !last || last.messageID !== message_id) return;
  last.remoteExtra.revoke = true;
  last.remoteExtra.revoker = command.fromUID;
  im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
}
