/*
 * Builds the two red rows at the end of a group's settings: one empties the chat, the other leaves
 * the group. Both ask in a confirm dialog first and act from its onOk. Leaving clears the
 * conversation from the screen and the local list at once, while the requests to the service are
 * still under way.
 */
import { im } from '../../../im';
import type { Channel } from '../../../im/Channel';
import { ListItemButton, ListItemButtonType } from '../../Components/List/ListItemButton';
import { dialog } from '../../Components/Look/dialog';
import { toast } from '../../Components/Look/toast';
import { GroupRole } from '../../Service/Const';
import { clearChat } from '../../Service/clearChat';
import type { RouteContext } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { Row, Section } from '../../Service/Section';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage, logFailure } from '../../Utils/Failure';

export function leaveSection(_context: RouteContext, page: ChannelSettingRouteData): Section {
  const { channel, subscriberOfMe } = page;
  // Used as the dialog's title, so the owner alone sees a title there.
  const warning = subscriberOfMe?.role === GroupRole.owner ? '退出后你将不再是群主' : undefined;
  // Returns what clearChat returns, so the dialog can wait for it, whereas leave returns nothing.
  const clear = () => clearChat(channel);
  // Not waited for: the conversation goes in any case.
  const leave = () => void leaveGroup(channel);
  return new Section({
    rows: [
      dangerRow('清除聊天记录', '是否清空此会话的所有消息？', clear),
      dangerRow('删除并退出', '退出后不会通知群里其他成员，且不会再接收此群聊消息', leave, warning),
    ],
  });
}

function dangerRow(title: string, question: string, onOk: () => unknown, warning?: string): Row {
  const ask = () => dialog.confirm({ title: warning, content: question, danger: true, onOk });
  const className = 'zr-channelsetting-danger-action';
  return new Row({
    cell: ListItemButton,
    properties: { title, type: ListItemButtonType.warn, className, onClick: ask },
  });
}

function leaveGroup(channel: Channel): void {
  // Closes the open view before the conversation is taken out of the list below.
  ZRApp.endpoints.closeConversation(channel);
  // First, since the service takes it from members only.
  ZRApp.conversationProvider
    .deleteConversation(channel)
    .catch((failure) => logFailure('删除会话失败', failure));
  // A failure here is shown to the user, while a failed deletion above is just logged.
  ZRApp.dataSource.channelDataSource
    .exitChannel(channel)
    .catch((failure) => toast.error(failureMessage(failure, '退出群聊失败，请重试')));
  // Runs before either request has answered, so the conversation is gone from the list even if the
  // service refuses the exit.
  im.conversationManager.removeConversation(channel);
}
