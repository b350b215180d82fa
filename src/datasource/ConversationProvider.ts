/*
 * Sends what the user does to conversations and messages to the service, and converts fetched
 * messages and their extras with Convert. Two clients are in use: calls through http resolve with
 * the whole Axios response, while the results of ZRApp.apiClient are read directly as the reply's
 * body. Unread counts don't go out directly but through unreadReports, whose callback makes the
 * request.
 */
import type { AxiosResponse } from 'axios';
import { http } from '../base/Service/APIClient';
import { Convert } from '../base/Service/Convert';
import { SyncMessageOptions } from '../base/Service/DataSource/DataProvider';
import type { ConversationProviderAPI } from '../base/Service/DataSource/DataSource';
import { ZRApp } from '../base/Service/ZRApp';
import type { Channel } from '../im/Channel';
import type { Conversation } from '../im/Conversation';
import type { Message, MessageExtra } from '../im/Message';
import type { Requests } from '../im/requests';
import type { ChatRef } from '../im/wire';
import type { Reply } from './replies';
import { UnreadReports } from './UnreadReports';

/**
 * Returns a new object in the service's spelling, meant to be spread into a body or a query next
 * to other fields.
 */
const channelFields = ({ channelID, channelType }: Channel): ChatRef => ({
  channel_id: channelID,
  channel_type: channelType,
});

/** Conversations and messages on the service. */
export class ConversationProvider implements ConversationProviderAPI {
  /**
   * With keepalive a count that is sent while the page closes can still arrive. The body is tiny,
   * far below the browsers' limit for such requests.
   */
  readonly unreadReports = new UnreadReports((channel, unread) =>
    ZRApp.apiClient.put(
      'coversation/clearUnread',
      { ...channelFields(channel), unread } satisfies Requests['coversation/clearUnread'],
      { keepalive: true },
    ),
  );

  deleteConversation({ channelID, channelType }: Channel): Promise<AxiosResponse> {
    return http.delete(`conversations/${encodeURIComponent(channelID)}/${channelType}`);
  }

  async deleteMessages(messages: Message[]): Promise<AxiosResponse | undefined> {
    // For an empty or missing list no request is made, and the result is undefined instead of a
    // response.
    if (!messages?.length) return undefined;
    // Each entry names its own channel, so messages of several chats can go in one request.
    return http.delete('message', {
      data: messages.map((message) => ({
        message_id: message.messageID,
        ...channelFields(message.channel),
        message_seq: message.messageSeq,
      })) satisfies Requests['message'][],
    });
  }

  revokeMessage({ channel, messageID, clientMsgNo }: Message): Promise<unknown> {
    // The fields travel in the query string; undefined holds the place of the body.
    return ZRApp.apiClient.post('message/revoke', undefined, {
      param: {
        ...channelFields(channel),
        message_id: messageID,
        client_msg_no: clientMsgNo,
      } satisfies Requests['message/revoke'],
    });
  }

  editMessage(
    messageID: string,
    messageSeq: number,
    channelID: string,
    channelType: number,
    contentEdit: string,
  ): Promise<unknown> {
    return ZRApp.apiClient.post('message/edit', {
      message_id: messageID,
      message_seq: messageSeq,
      channel_id: channelID,
      channel_type: channelType,
      content_edit: contentEdit,
    } satisfies Requests['message/edit']);
  }

  markConversationUnread(channel: Channel, unread: number): Promise<unknown> {
    return this.unreadReports.report(channel, unread);
  }

  syncMessages(channel: Channel, opts = new SyncMessageOptions()): Promise<Message[]> {
    return this.syncGetMessages(channel, opts);
  }

  async syncGetMessages(channel: Channel, opts: SyncMessageOptions): Promise<Message[]> {
    // Zero counts as not given: with limit 0 and startMessageSeq 40 the service gets limit 15,
    // start 40 and end 0. The pull mode has no fallback here.
    const reply = await ZRApp.apiClient.post<{ messages?: Reply[] } | undefined>('message/channel/sync', {
      limit: opts.limit || 15,
      ...channelFields(channel),
      start_message_seq: opts.startMessageSeq || 0,
      end_message_seq: opts.endMessageSeq || 0,
      pull_mode: opts.pullMode,
    } satisfies Requests['message/channel/sync']);
    // The order is the service's. Convert.toMessage is handed over without its owner, so it must
    // not use "this"; the same holds for toMessageExtra below.
    return (reply?.messages ?? []).map(Convert.toMessage);
  }

  async syncMessageExtras(channel: Channel, extraVersion: number, limit: number): Promise<MessageExtra[]> {
    const reply = await ZRApp.apiClient.post<Reply[] | undefined>('message/extra/sync', {
      ...channelFields(channel),
      extra_version: extraVersion,
      limit,
    } satisfies Requests['message/extra/sync']);
    return (reply || []).map(Convert.toMessageExtra);
  }

  clearConversationMessages({ channel, newestSeq }: Conversation): Promise<AxiosResponse> {
    // Not the last message's sequence: that one may have failed, and then it has none.
    return http.post('message/offset', {
      ...channelFields(channel),
      message_seq: newestSeq,
    } satisfies Requests['message/offset']);
  }
}
