import {
  type ChannelManager,
  type ChatManager,
  type ConnectManager,
  ConnectStatus,
  type ConversationManager,
  type IMClientAPI,
  type IMConfig,
  type IMProvider,
  type ReceiptManager,
  type ReminderManager,
} from './api';
import { Channel, type ChannelInfo, type Subscriber } from './Channel';
import { ContentRegistry } from './ContentRegistry';
import type { ContentMaker, MessageContent } from './MessageContent';
import type { Payload } from './wire';

const nothing = () => {};
const notYet = (): never => {
  throw new Error('The connection is still being built');
};

export class IMClient implements IMClientAPI {
  readonly config: IMConfig = { uid: '', token: '', clientMsgDeviceId: '' };
  readonly provider: IMProvider = {};
  private readonly contents = new ContentRegistry(this.config);
  private readonly infos = new Map<string, ChannelInfo>();

  readonly connectManager: ConnectManager = {
    status: ConnectStatus.Disconnect,
    connect: nothing,
    disconnect: nothing,
    addConnectStatusListener: nothing,
    removeConnectStatusListener: nothing,
  };
  readonly chatManager: ChatManager = {
    send: notYet,
    addMessageListener: nothing,
    removeMessageListener: nothing,
    addCMDListener: nothing,
    removeCMDListener: nothing,
    addMessageStatusListener: nothing,
    removeMessageStatusListener: nothing,
    syncMessageExtras: async () => [],
  };
  readonly channelManager: ChannelManager = {
    getChannelInfo: (channel) => this.infos.get(channel.getChannelKey()),
    fetchChannelInfo: async (channel) => this.provider.channelInfoCallback?.(channel) ?? notYet(),
    needChannelInfo: nothing,
    setChannleInfoForCache: (info) => {
      this.infos.set(new Channel(info.channel.channelID, info.channel.channelType).getChannelKey(), info);
    },
    notifyListeners: nothing,
    addListener: nothing,
    removeListener: nothing,
    getSubscribes: (): Subscriber[] => [],
    getSubscribe: () => undefined,
    setSubscribesForCache: nothing,
    syncSubscribes: async () => {},
    notifySubscriberChangeListeners: nothing,
    addSubscriberChangeListener: nothing,
    removeSubscriberChangeListener: nothing,
  };
  readonly conversationManager: ConversationManager = {
    conversations: [],
    findConversation: () => undefined,
    getAllUnreadCount: () => 0,
    sync: async () => [],
    removeConversation: nothing,
    notifyConversationListeners: nothing,
    addConversationListener: nothing,
    removeConversationListener: nothing,
    getExtra: () => undefined,
    setExtra: nothing,
    syncExtra: async () => {},
  };
  readonly reminderManager: ReminderManager = { reminders: [], sync: async () => {}, done: async () => {} };
  readonly receiptManager: ReceiptManager = { addReceiptMessages: nothing };

  registerMessageContent(contentType: number, maker: ContentMaker): void {
    this.contents.register(contentType, maker);
  }
  getMessageContent(contentType: number): MessageContent {
    return this.contents.make(contentType);
  }
  decodeContent(payload: unknown): MessageContent {
    return this.contents.decode(payload);
  }
  encodeContent(content: MessageContent): Payload {
    return this.contents.encode(content);
  }
  registerSilentContentTypes(_contentTypes: number[]): void {}
}
