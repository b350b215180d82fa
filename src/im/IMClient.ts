import { ConnectStatus, type IMClientAPI, type IMConfig, type IMProvider } from './api';
import { Channels } from './Channels';
import { Chat } from './Chat';
import { Connection } from './Connection';
import { ContentRegistry } from './ContentRegistry';
import { Conversations } from './Conversations';
import { type Environment, pageEnvironment } from './Environment';
import type { ContentMaker, MessageContent } from './MessageContent';
import { Receipts } from './Receipts';
import { Reminders } from './Reminders';
import type { Payload } from './wire';

/** Puts the pieces of the connection client together. */
export class IMClient implements IMClientAPI {
  readonly config: IMConfig = { uid: '', token: '', clientMsgDeviceId: '' };
  readonly provider: IMProvider = {};
  readonly connectManager: Connection;
  readonly chatManager: Chat;
  readonly channelManager = new Channels(this.provider);
  readonly conversationManager: Conversations;
  readonly reminderManager: Reminders;
  readonly receiptManager = new Receipts(this.provider);
  private readonly contents = new ContentRegistry(this.config);

  constructor(environment: Environment = pageEnvironment) {
    this.reminderManager = new Reminders(this.provider, (channel, reminders) =>
      this.conversationManager.attachReminders(channel, reminders),
    );
    this.conversationManager = new Conversations(
      this.config,
      this.provider,
      (channel) => this.reminderManager.of(channel),
      {
        before: () => this.connectManager.caughtUp(),
        after: () => {
          this.conversationManager.syncExtra();
          this.reminderManager.sync();
        },
      },
    );
    this.chatManager = new Chat(this.config, this.provider, this.contents, this.conversationManager, {
      isOpen: () => this.connectManager.status === ConnectStatus.Connected,
      send: (text) => this.connectManager.sendText(text),
      now: () => this.connectManager.now(),
    });
    this.connectManager = new Connection(this.config, this.provider, environment, {
      opened: (gap) => {
        this.chatManager.sendAgain();
        this.channelManager.members.catchUp(gap);
        if (gap) this.conversationManager.sync();
      },
      acknowledged: (frame) => this.chatManager.answered(frame),
      arrived: (message) => this.chatManager.arrived(message),
    });
  }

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

  registerSilentContentTypes(contentTypes: number[]): void {
    this.conversationManager.addSilentTypes(contentTypes);
  }
}
