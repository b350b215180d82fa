import { Convert } from '../base/Service/Convert';
import { handoffSyncedMentionReminders } from '../base/Service/MentionReminderState';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import type { Reminder } from '../im/Conversation';
import type { Requests } from '../im/requests';
import { ChannelTypeGroup } from '../im/wire';
import type { Reply } from './replies';

const PAGE_SIZE = 100;

/** All reminders that changed after this version, page by page. One bad page fails the whole sync. */
export async function syncReminders(version: number): Promise<Reminder[]> {
  const { uid } = ZRApp.loginInfo;
  const groups = im.conversationManager.conversations
    .map(({ channel }) => channel)
    .filter(({ channelType }) => channelType === ChannelTypeGroup)
    .map(({ channelID }) => channelID);
  const reminders: Reminder[] = [];
  let cursor = version;
  let page: Reply[];
  do {
    page = await ZRApp.apiClient.post('message/reminder/sync', {
      version: cursor,
      limit: PAGE_SIZE,
      channel_ids: groups,
    } satisfies Requests['message/reminder/sync']);
    if (ZRApp.loginInfo.uid !== uid) throw new Error('账号已切换，停止旧账号的提醒同步');
    if (!Array.isArray(page)) throw new Error('提醒同步返回的数据不完整');
    if (!page.every((element) => isAfter(cursor, element))) throw new Error('提醒同步游标无效，请重试');
    reminders.push(...page.map(Convert.toReminder));
    // Each version lies above the cursor, so it always moves on.
    cursor = Math.max(cursor, ...page.map((element) => element.version));
  } while (page.length >= PAGE_SIZE);
  return handoffSyncedMentionReminders(uid, reminders);
}

function isAfter(cursor: number, element: Reply | null): boolean {
  return (
    Number.isSafeInteger(element?.version) &&
    element?.version > cursor &&
    Number.isSafeInteger(element?.id) &&
    element?.id > 0
  );
}
