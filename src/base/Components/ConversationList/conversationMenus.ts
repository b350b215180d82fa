/*
 * Builds the context menu of a conversation row as plain data: pin and mute first, then entries
 * for groups, then closing and clearing. What a click does comes from the caller's
 * ConversationActions, except for pin and mute, which go straight to ChannelSettingManager. The
 * state of the favourites is passed in too, and favoriteEntry turns it into a single entry.
 */
import { ChannelTypeGroup } from '../../../im/wire';
import { ChannelSettingManager } from '../../Service/ChannelSettingManager';
import { hasPendingMentionReminders } from '../../Service/MentionReminders';
import type { ConversationWrap } from '../../Service/Model';
import type { ContextMenusData } from '../ContextMenus/ContextMenus';

/** The favourite hall groups, as far as they are known. */
export interface HallFavorites {
  groupNos: ReadonlySet<string>;
  loading: boolean;
  /** Why they could not be had. */
  error: string;
  /** One of them is being added or removed. */
  changing: boolean;
}

export interface ConversationActions {
  clearMentions(): void;
  close(): void;
  clearMessages(): void;
  clearAndClose(): void;
  reloadHallFavorites?: () => void;
  /** Absent where favourites aren't offered. */
  toggleHallFavorite?: () => void;
}

/** The context menu of a row. */
export function conversationMenus(
  { channel, channelInfo, unread }: ConversationWrap,
  favorites: HallFavorites,
  actions: ConversationActions,
): ContextMenusData[] {
  const { top, mute } = channelInfo ?? {};
  const menus: ContextMenusData[] = [
    {
      title: top ? '取消置顶' : '置顶',
      // Without the info the present state isn't known, so a click does nothing instead of setting
      // a guessed value.
      onClick: () => channelInfo && ChannelSettingManager.shared.top(!top, channel),
    },
    {
      title: mute ? '关闭免打扰' : '开启免打扰',
      onClick: () => channelInfo && ChannelSettingManager.shared.mute(!mute, channel),
    },
  ];
  if (channel.channelType === ChannelTypeGroup) {
    // A mention can still be pending when the unread count is 0, so either is enough.
    if (unread > 0 || hasPendingMentionReminders(channel)) {
      menus.push({ title: '清除 @ 提醒', onClick: actions.clearMentions });
    }
    if (actions.toggleHallFavorite) menus.push(favoriteEntry(channel.channelID, favorites, actions));
  }
  menus.push(
    { title: '关闭聊天窗口', onClick: actions.close },
    { title: '清空聊天记录', danger: true, onClick: actions.clearMessages },
    { title: '关闭窗口并清空聊天记录', danger: true, onClick: actions.clearAndClose },
  );
  return menus;
}

/**
 * The first state that holds wins: loading, then error, then changing. With an error while
 * changing is set, the retry entry shows. The two waiting entries carry no onClick, so a second
 * change can't be started from them.
 */
function favoriteEntry(
  groupNo: string,
  { groupNos, loading, error, changing }: HallFavorites,
  { reloadHallFavorites, toggleHallFavorite }: ConversationActions,
): ContextMenusData {
  if (loading) return { title: '正在读取排档收藏…' };
  if (error) return { title: '排档收藏加载失败，点击重试', onClick: reloadHallFavorites };
  if (changing) return { title: '正在更新排档收藏…' };
  return { title: groupNos.has(groupNo) ? '移出排档收藏' : '添加到排档收藏', onClick: toggleHallFavorite };
}
