import { Convert } from '../base/Service/Convert';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';
import { logFailure, type RequestFailure } from '../base/Utils/Failure';
import { im } from '../im';
import { Channel, type ChannelInfo, Subscriber } from '../im/Channel';
import type { Conversation, ConversationExtra } from '../im/Conversation';
import type { Message } from '../im/Message';
import type { ChannelReply } from '../im/records';
import type { Requests } from '../im/requests';
import { ChannelDataSource } from './ChannelDataSource';
import { CommonDataSource } from './CommonDataSource';
import { ConversationProvider } from './ConversationProvider';
import { MediaUploadTask } from './MediaUploadTask';
import { syncReminders } from './reminders';
import { type Reply, sortedByRole, toSubscriber } from './replies';
import { untilHeard } from './untilHeard';

/** Gives the application and the connection client their data from the service. */
export class DataSourceModule implements FeatureModule {
  id(): string {
    return 'DataSource';
  }

  init(): void {
    console.log('【DataSourceModule】初始化');
    const conversations = new ConversationProvider();
    ZRApp.conversationProvider = conversations;
    const channels = new ChannelDataSource();
    if (ZRApp.loginInfo.isLogined()) channels.extraReports.start();
    ZRApp.dataSource.channelDataSource = channels;
    ZRApp.dataSource.commonDataSource = new CommonDataSource();

    Object.assign(im.provider, {
      channelInfoCallback: fetchChannelInfo,
      syncSubscribersCallback: syncSubscribers,
      messageUploadTaskCallback: (message: Message) => new MediaUploadTask(message),
      syncConversationsCallback: () => conversations.unreadReports.correct(syncConversations),
      syncConversationExtrasCallback: syncConversationExtras,
      syncMessageExtraCallback: (channel: Channel, extraVersion: number, limit: number) =>
        ZRApp.conversationProvider.syncMessageExtras(channel, extraVersion, limit),
      syncRemindersCallback: syncReminders,
      reminderDoneCallback: (ids: number[]) =>
        untilHeard(() => ZRApp.apiClient.post('message/reminder/done', ids, { keepalive: true })),
      messageReadedCallback: reportRead,
    } satisfies typeof im.provider);
  }
}

async function fetchChannelInfo(channel: Channel): Promise<ChannelInfo> {
  const asked = performance.now();
  const path = `channels/${encodeURIComponent(channel.channelID)}/${channel.channelType}`;
  return withPresence(Convert.toChannelInfo(channel, await ZRApp.apiClient.get<ChannelReply>(path)), asked);
}

/** Somebody may have come or gone while the answer was on its way: it tells how it was before. */
function withPresence(info: ChannelInfo, asked: number): ChannelInfo {
  const known = im.channelManager.getChannelInfo(info.channel);
  if (!known || known.presenceAt < asked) return Object.assign(info, { presenceAt: asked });
  const { online, lastOffline, presenceAt } = known;
  return Object.assign(info, { online, lastOffline, presenceAt });
}

async function syncSubscribers(channel: Channel, version: number): Promise<Subscriber[]> {
  const path = `groups/${encodeURIComponent(channel.channelID)}/membersync`;
  try {
    const param = { version, limit: 10000 };
    const members = await ZRApp.apiClient.get<Reply[] | undefined>(path, { param });
    return sortedByRole((members || []).map(toSubscriber));
  } catch (failure) {
    if ((failure as RequestFailure).status !== 400) throw failure;
    // Refused to whoever is no member any more. Then the settings of the chat must not offer what only members can do.
    return [Object.assign(new Subscriber(), { uid: ZRApp.loginInfo.uid, isDeleted: 1 })];
  }
}

/** The infos of all listed channels are cached before the list is given. */
async function syncConversations(): Promise<Conversation[]> {
  const asked = performance.now();
  const reply = await ZRApp.apiClient.post<Record<string, Reply[] | undefined> | undefined>(
    'conversation/sync',
    { msg_count: 1 } satisfies Requests['conversation/sync'],
  );
  const conversations = (reply?.conversations ?? []).map(Convert.toConversation);
  const infos = [
    ...(reply?.users ?? []).map(Convert.userToChannelInfo),
    ...(reply?.groups ?? []).map(Convert.groupToChannelInfo),
  ];
  for (const info of infos) im.channelManager.setChannleInfoForCache(withPresence(info, asked));
  return conversations;
}

async function syncConversationExtras(version: number): Promise<ConversationExtra[]> {
  const extras = await ZRApp.apiClient.post<Reply[] | undefined>('conversation/extra/sync', {
    version,
  } satisfies Requests['conversation/extra/sync']);
  return (extras || []).map((extra) =>
    Convert.toConversationExtra(new Channel(extra.channel_id, extra.channel_type), extra),
  );
}

async function reportRead({ channelID, channelType }: Channel, messages: Message[]): Promise<void> {
  try {
    await ZRApp.apiClient.post('message/readed', {
      channel_id: channelID,
      channel_type: channelType,
      message_ids: messages.map(({ messageID }) => messageID),
    } satisfies Requests['message/readed']);
  } catch (failure) {
    logFailure('消息已读未读上报失败！', failure);
  }
}
