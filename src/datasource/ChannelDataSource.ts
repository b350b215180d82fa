/*
 * Turns work on groups, their members and chat settings into requests through the shared API
 * client. The group calls build their address with groupPath and hand back the client's promise,
 * so a failure reaches the caller. Lists come back as raw replies and are converted here, a
 * missing reply counting as an empty list. Conversation extras take another way: they go to
 * extraReports, which stores and orders them and then calls tellExtra to send one.
 */
import {
  type ChannelDataSourceAPI,
  type ChannelField,
  ChannelQrcodeResp,
  type SubscriberQuery,
} from '../base/Service/DataSource/DataSource';
import { ZRApp } from '../base/Service/ZRApp';
import { Channel, type ChannelInfo, type Subscriber } from '../im/Channel';
import type { ConversationExtra } from '../im/Conversation';
import type { Requests } from '../im/requests';
import { ChannelTypeGroup, ChannelTypePerson } from '../im/wire';
import { ExtraReports } from './ExtraReports';
import { type Reply, toListedChannelInfo, toSubscriber } from './replies';

/** Browsers refuse requests that outlive the page when they carry more than 64 KB together. */
const SAFE_DRAFT_LENGTH = 10_000;

/**
 * Encoded so that an ID stays one path segment: "a/b" gives "groups/a%2Fb". The channel type isn't
 * looked at, so a caller that may hold a person's chat has to sort that out first.
 */
const groupPath = ({ channelID }: Channel) => `groups/${encodeURIComponent(channelID)}`;

/** Groups and channel settings on the service. */
export class ChannelDataSource implements ChannelDataSourceAPI {
  /**
   * One instance for the life of this object: it remembers what is under way for each chat, so a
   * second one would break the order. It is public because its start() has to be called from
   * outside, once there is a login.
   */
  readonly extraReports = new ExtraReports(tellExtra);

  async exitChannel(channel: Channel): Promise<unknown> {
    // A chat with one person has no group behind it, so this resolves with undefined and sends
    // nothing.
    if (channel.channelType === ChannelTypePerson) return undefined;
    return ZRApp.apiClient.post(`${groupPath(channel)}/exit`);
  }

  async channelTransferOwner(channel: Channel, uid: string): Promise<unknown> {
    if (channel.channelType === ChannelTypePerson) return undefined;
    return ZRApp.apiClient.post(`${groupPath(channel)}/transfer/${encodeURIComponent(uid)}`);
  }

  async subscriberAttrUpdate(
    channel: Channel,
    uid: string,
    fields: Requests['groups/:no/members/:uid'],
  ): Promise<unknown> {
    if (channel.channelType === ChannelTypePerson) return undefined;
    return ZRApp.apiClient.put(`${groupPath(channel)}/members/${encodeURIComponent(uid)}`, fields);
  }

  /**
   * The request ID is the caller's, so it is decided there whether a repeated attempt carries the
   * same one.
   */
  createChannel(uids: string[], requestID: string): Promise<{ group_no: string }> {
    return ZRApp.apiClient.post('group/create', {
      members: uids,
      request_id: requestID,
    } satisfies Requests['group/create']);
  }

  async groupSaveList(): Promise<ChannelInfo[]> {
    // One request without paging: the result holds no more groups than the service returns for
    // this limit.
    const groups = await ZRApp.apiClient.get<Reply[] | undefined>('group/my', { param: { limit: 100000 } });
    return (groups || []).map((group) =>
      toListedChannelInfo(new Channel(group.group_no, ChannelTypeGroup), group),
    );
  }

  /**
   * The members travel under data because the second argument of delete holds options, while that
   * of post is the body itself.
   */
  removeSubscribers(channel: Channel, uids: string[]): Promise<unknown> {
    return ZRApp.apiClient.delete(`${groupPath(channel)}/members`, {
      data: { members: uids } satisfies Requests['groups/:no/members'],
    });
  }

  addSubscribers(channel: Channel, uids: string[]): Promise<unknown> {
    return ZRApp.apiClient.post(`${groupPath(channel)}/members`, {
      members: uids,
    } satisfies Requests['groups/:no/members']);
  }

  async subscribers(channel: Channel, query: SubscriberQuery): Promise<Subscriber[]> {
    const members = await ZRApp.apiClient.get<Reply[] | undefined>(`${groupPath(channel)}/members`, {
      param: { ...query },
    });
    // Passed straight to map, toSubscriber also receives the index and the array. An optional
    // second parameter added to it would silently take the index.
    return (members || []).map(toSubscriber);
  }

  /**
   * The field's value becomes the key of the body, so one call changes one field.
   */
  updateField(channel: Channel, field: ChannelField, value: string): Promise<unknown> {
    return ZRApp.apiClient.put(groupPath(channel), { [field]: value });
  }

  /**
   * The factory gives the client a new object for each reply. It needs the class at run time,
   * which is why that import isn't a type import.
   */
  qrcode(channel: Channel): Promise<ChannelQrcodeResp> {
    return ZRApp.apiClient.get(`${groupPath(channel)}/qrcode`, { resp: () => new ChannelQrcodeResp() });
  }

  /**
   * Groups and persons keep their settings under different addresses. For other channel types
   * nothing is sent and the result is undefined.
   */
  async updateSetting(fields: Requests['groups/:no/setting'], channel: Channel): Promise<unknown> {
    if (channel.channelType === ChannelTypeGroup) {
      return ZRApp.apiClient.put(`${groupPath(channel)}/setting`, fields);
    }
    if (channel.channelType === ChannelTypePerson) {
      return ZRApp.apiClient.put(`users/${encodeURIComponent(channel.channelID)}/setting`, fields);
    }
    return undefined;
  }

  /**
   * Here and in managerAdd the body is the bare array of IDs, not an object around it as for
   * members and the blacklist.
   */
  managerRemove(channel: Channel, uids: string[]): Promise<unknown> {
    return ZRApp.apiClient.delete(`${groupPath(channel)}/managers`, { data: uids });
  }

  managerAdd(channel: Channel, uids: string[]): Promise<unknown> {
    return ZRApp.apiClient.post(`${groupPath(channel)}/managers`, uids);
  }

  blacklistAdd(channel: Channel, uids: string[]): Promise<unknown> {
    return ZRApp.apiClient.post(`${groupPath(channel)}/blacklist/add`, {
      uids,
    } satisfies Requests['groups/:no/blacklist']);
  }

  blacklistRemove(channel: Channel, uids: string[]): Promise<unknown> {
    return ZRApp.apiClient.post(`${groupPath(channel)}/blacklist/remove`, {
      uids,
    } satisfies Requests['groups/:no/blacklist']);
  }

  /**
   * Resolves with undefined, too, when a newer extra of the same chat has taken this one's place
   * before it was sent.
   */
  conversationExtraUpdate(extra: ConversationExtra): Promise<unknown> {
    return this.extraReports.report(extra);
  }
}

function tellExtra(extra: ConversationExtra): Promise<unknown> {
  const { channelID, channelType } = extra.channel;
  // An absent draft is sent as an empty string. The length counts UTF-16 units: 10,000 of them at
  // three bytes each make about 30 KB and still go with keepalive, while 10,001 go as an ordinary
  // request.
  const draft = extra.draft || '';
  return ZRApp.apiClient.post(
    `conversations/${encodeURIComponent(channelID)}/${channelType}/extra`,
    {
      browse_to: extra.browseTo,
      keep_message_seq: extra.keepMessageSeq,
      keep_offset_y: extra.keepOffsetY,
      draft,
    } satisfies Requests['conversations/:id/:type/extra'],
    // Sent when a chat is left, often because the page is.
    { keepalive: draft.length <= SAFE_DRAFT_LENGTH },
  );
}
