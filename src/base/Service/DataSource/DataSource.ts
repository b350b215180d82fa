import type { AxiosResponse } from 'axios';
import type { Channel, ChannelInfo, Subscriber } from '../../../im/Channel';
import type { Conversation, ConversationExtra } from '../../../im/Conversation';
import { Listeners } from '../../../im/Listeners';
import type { Message, MessageExtra } from '../../../im/Message';
import type { Requests } from '../../../im/requests';
import type { APIResp } from '../APIClient';
import type { Contacts } from './Contacts';
import type { SyncMessageOptions } from './DataProvider';

export { Contacts, ContactsStatus } from './Contacts';

/** Writable fields of a group. */
export const ChannelField = { channelName: 'name', notice: 'notice' } as const;
export type ChannelField = keyof Requests['groups/:no'];

export class ChannelQrcodeResp implements APIResp {
  /** The text of the code. */
  qrcode = '';
  /** Until when it is valid, as the service words it. */
  expire = '';

  fill(json: { qrcode: string; expire: string }): void {
    this.qrcode = json.qrcode;
    this.expire = json.expire;
  }
}

/** Conversations and messages on the service. All operations reject with a `RequestFailure` unless noted. */
export interface ConversationProviderAPI {
  deleteConversation(channel: Channel): Promise<AxiosResponse>;
  deleteMessages(messages: Message[]): Promise<AxiosResponse | undefined>;
  revokeMessage(message: Message): Promise<unknown>;
  editMessage(
    messageID: string,
    messageSeq: number,
    channelID: string,
    channelType: number,
    contentEdit: string,
  ): Promise<unknown>;
  /** Never rejects. */
  markConversationUnread(channel: Channel, unread: number): Promise<unknown>;
  syncMessages(channel: Channel, opts?: SyncMessageOptions): Promise<Message[]>;
  syncGetMessages(channel: Channel, opts: SyncMessageOptions): Promise<Message[]>;
  syncMessageExtras(channel: Channel, extraVersion: number, limit: number): Promise<MessageExtra[]>;
  clearConversationMessages(conversation: Conversation): Promise<AxiosResponse>;
}

export interface SubscriberQuery {
  page: number;
  limit: number;
  keyword?: string;
}

/** Groups and channel settings. */
export interface ChannelDataSourceAPI {
  exitChannel(channel: Channel): Promise<unknown>;
  channelTransferOwner(channel: Channel, uid: string): Promise<unknown>;
  subscriberAttrUpdate(
    channel: Channel,
    uid: string,
    fields: Requests['groups/:no/members/:uid'],
  ): Promise<unknown>;
  /** Asked again with the same id, it gives the same group. */
  createChannel(uids: string[], requestID: string): Promise<{ group_no: string }>;
  groupSaveList(): Promise<ChannelInfo[]>;
  removeSubscribers(channel: Channel, uids: string[]): Promise<unknown>;
  addSubscribers(channel: Channel, uids: string[]): Promise<unknown>;
  subscribers(channel: Channel, query: SubscriberQuery): Promise<Subscriber[]>;
  updateField(channel: Channel, field: ChannelField, value: string): Promise<unknown>;
  qrcode(channel: Channel): Promise<ChannelQrcodeResp>;
  /** The fields come first. */
  updateSetting(fields: Requests['groups/:no/setting'], channel: Channel): Promise<unknown>;
  managerRemove(channel: Channel, uids: string[]): Promise<unknown>;
  managerAdd(channel: Channel, uids: string[]): Promise<unknown>;
  blacklistAdd(channel: Channel, uids: string[]): Promise<unknown>;
  blacklistRemove(channel: Channel, uids: string[]): Promise<unknown>;
  conversationExtraUpdate(extra: ConversationExtra): Promise<unknown>;
}

export interface FavoritesQuery {
  kinds?: string[];
  keyword?: string;
  cursor?: string;
  limit?: number;
  recent?: boolean;
}

export interface StickerCategory {
  category: string;
  /** Path of the tab's picture. */
  cover: string;
}

export interface Sticker {
  /** Path of the animation. */
  path: string;
  category: string;
  placeholder: string;
  format: string;
}

export interface StickerStoreItem extends StickerCategory {
  title: string;
  desc: string;
  /** 1 when the user has added it. */
  status: number;
}

/** Users, friends, favourites, stickers and file addresses. */
export interface CommonDataSourceAPI {
  blacklistAdd(uid: string): Promise<unknown>;
  blacklistRemove(uid: string): Promise<unknown>;
  deleteFriend(uid: string): Promise<unknown>;
  userRemark(uid: string, remark: string): Promise<unknown>;
  getFavorites(query?: FavoritesQuery): Promise<unknown>;
  getFavoritesAll(): Promise<unknown>;
  markFavoriteUsed(key: string): Promise<unknown>;
  favorities(message: Message): Promise<unknown>;
  favoritiesDelete(key: string): Promise<unknown>;
  userStickerCategory(): Promise<StickerCategory[]>;
  getStickers(category: string): Promise<{ list: Sticker[] }>;
  stickerStore(pageIndex?: number, pageSize?: number): Promise<StickerStoreItem[]>;
  addStickerCategory(category: string): Promise<unknown>;
  searchUser(keyword: string): Promise<{ exist: number; data?: { uid: string; vercode: string } }>;
  qrcodeMy(): Promise<{ data: string }>;
  friendSure(token: string): Promise<unknown>;
  friendApply(request: { uid: string; remark: string; vercode: string }): Promise<unknown>;
  getImageURL(path: string, size?: { width: number; height: number }): string;
  getFileURL(path: string): string;
  contactsSync(version: string): Promise<Contacts[]>;
  searchFriends(keyword?: string): Promise<ChannelInfo[]>;
  imConnectAddrs(): Promise<string[]>;
}

/** Holds the data sources, which the data-source module sets, and the synced contacts. */
export class DataSource {
  channelDataSource!: ChannelDataSourceAPI;
  commonDataSource!: CommonDataSourceAPI;
  /** In the order of the sync: the last one carries the newest version. */
  contactsList: Contacts[] = [];
  private contactsKnown = false;
  private gettingToKnow?: Promise<void>;
  private readonly contactsChangeListeners = new Listeners<[]>();

  /** Brings the contacts up to date. On failure it rejects and the list stays. */
  async contactsSync(): Promise<void> {
    const changed = await this.commonDataSource.contactsSync(this.contactsMaxSyncVersion());
    this.contactsKnown = true;
    if (!changed.length) return;
    const uids = new Set(changed.map((contact) => contact.uid));
    this.contactsList = [...this.contactsList.filter((contact) => !uids.has(contact.uid)), ...changed];
    this.notifyContactsChange();
  }

  /** Asks for the contacts unless a sync has succeeded before: the first may have failed, or never be answered. */
  async knowContacts(): Promise<void> {
    if (this.contactsKnown) return;
    this.gettingToKnow ??= this.contactsSync()
      .catch(() => {})
      .finally(() => {
        this.gettingToKnow = undefined;
      });
    await this.gettingToKnow;
  }

  contactsMaxSyncVersion(): string {
    return this.contactsList.at(-1)?.version ?? '';
  }

  addContactsChangeListener(listener: () => void): void {
    this.contactsChangeListeners.add(listener);
  }

  removeContactsChangeListener(listener: () => void): void {
    this.contactsChangeListeners.remove(listener);
  }

  notifyContactsChange(): void {
    this.contactsChangeListeners.tell();
  }
}
