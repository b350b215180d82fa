/*
 * Turns the service's loosely typed JSON into messages, conversations, reminders and channel
 * infos. The converters keep no state and build on each other: a conversation converts its recent
 * message, which in turn converts its extra, while users and groups share one reader for channel
 * infos. Flags mostly count as set only when they are the number 1, and many absent fields get a
 * neutral default such as 0 or "". Message content is decoded by the connection client, so
 * whatever content types it knows decide what comes out.
 */
import { im } from '../../im';
import { Channel, ChannelInfo } from '../../im/Channel';
import { Conversation, ConversationExtra, Reminder } from '../../im/Conversation';
import { Message, MessageExtra, MessageStatus, Setting } from '../../im/Message';
import type { ChannelData, ChannelReply } from '../../im/records';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';

// biome-ignore lint/suspicious/noExplicitAny: the service's records, whose fields are read one by one here
type JSONRecord = Record<string, any>;

/** The one place where the service's records become those of the connection client. */
// biome-ignore lint/complexity/noStaticOnlyClass: features call these as `Convert.toMessage`
export class Convert {
  static toConversation(json: JSONRecord): Conversation {
    const conversation = new Conversation(new Channel(json.channel_id, json.channel_type));
    conversation.unread = json.unread || 0;
    conversation.timestamp = json.timestamp || 0;
    // A missing list compares as undefined > 0, which is false, so it is treated like an empty
    // one.
    if (json.recents?.length > 0) {
      conversation.lastMessage = Convert.toMessage(json.recents[0]);
      conversation.newestSeq = conversation.lastMessage.messageSeq;
    }
    // The raw number is kept here, 1 for a pinned chat, whereas a channel info holds a boolean.
    conversation.extra = { top: json.stick };
    // The extra takes its channel from the conversation, so its own record needn't name one.
    if (json.extra) conversation.remoteExtra = Convert.toConversationExtra(conversation.channel, json.extra);
    return conversation;
  }

  static toConversationExtra(channel: Channel, json: JSONRecord): ConversationExtra {
    const extra = new ConversationExtra();
    extra.channel = channel;
    extra.browseTo = json.browse_to || 0;
    extra.keepMessageSeq = json.keep_message_seq || 0;
    extra.keepOffsetY = json.keep_offset_y || 0;
    extra.draft = json.draft || '';
    extra.version = json.version || 0;
    return extra;
  }

  static toReminder(json: JSONRecord): Reminder {
    const reminder = new Reminder();
    reminder.channel = new Channel(json.channel_id, json.channel_type);
    reminder.messageID = json.message_id;
    reminder.messageSeq = json.message_seq;
    reminder.reminderID = json.id;
    reminder.reminderType = json.reminder_type;
    reminder.text = json.text;
    reminder.data = json.data;
    reminder.isLocate = json.is_locate === 1;
    reminder.version = json.version;
    reminder.done = json.done === 1;
    return reminder;
  }

  static toMessage(json: JSONRecord): Message {
    const message = new Message();
    message.messageID = messageID(json.message_idstr, json.message_id);
    if (json.header) message.header.reddot = json.header.red_dot === 1;
    if (json.setting) message.setting = Setting.fromByte(json.setting);
    // This must come before the next line: a message_extra replaces the whole remoteExtra, this
    // flag included. With revoke 1 beside an extra that says 0, the message ends up not revoked.
    if (json.revoke) message.remoteExtra.revoke = json.revoke === 1;
    if (json.message_extra) message.remoteExtra = Convert.toMessageExtra(json.message_extra);
    message.clientSeq = json.client_seq || 0;
    message.channel = new Channel(json.channel_id, json.channel_type);
    message.messageSeq = json.message_seq || 0;
    message.clientMsgNo = json.client_msg_no;
    message.fromUID = json.from_uid;
    message.timestamp = json.timestamp;
    message.status = MessageStatus.Normal;
    // A missing payload is passed on too and comes back as unknown content, so a message has
    // content either way.
    message.content = im.decodeContent(json.payload);
    message.isDeleted = json.is_deleted === 1;
    return message;
  }

  static toMessageExtra(json: JSONRecord): MessageExtra {
    const extra = new MessageExtra();
    // The text id is called message_id_str in an extra, but message_idstr in a message.
    extra.messageID = messageID(json.message_id_str, json.message_id);
    extra.messageSeq = json.message_seq;
    extra.readed = json.readed === 1;
    // The value is in milliseconds: 5000 becomes five seconds after the epoch. For 0 or a missing
    // value the date isn't set.
    if (json.readed_at > 0) extra.readedAt = new Date(json.readed_at);
    extra.revoke = json.revoke === 1;
    if (json.revoker) extra.revoker = json.revoker;
    extra.readedCount = json.readed_count || 0;
    extra.unreadCount = json.unread_count || 0;
    extra.extraVersion = json.extra_version || 0;
    extra.editedAt = json.edited_at || 0;
    if (json.content_edit) {
      extra.contentEdit = im.decodeContent(json.content_edit);
      // These bytes come from serialising the parsed object again, so they needn't match byte for
      // byte what the service sent.
      extra.contentEditData = Convert.stringToUint8Array(JSON.stringify(json.content_edit));
      extra.isEdit = true;
    }
    return extra;
  }

  static userToChannelInfo(json: ChannelReply): ChannelInfo {
    return Convert.toChannelInfo(new Channel(json.uid ?? '', ChannelTypePerson), json);
  }

  static groupToChannelInfo(json: ChannelReply): ChannelInfo {
    return Convert.toChannelInfo(new Channel(json.group_no ?? '', ChannelTypeGroup), json);
  }

  /** Whatever reply the record of a channel stands in, this reads it. */
  static toChannelInfo(channel: Channel, json: ChannelReply): ChannelInfo {
    // top is used only when stick is undefined. A stick of 0 beside a top of 1 therefore means not
    // pinned.
    const { stick = json.top } = json;
    const name = json.name || '';
    const remark = json.remark || '';
    const info = new ChannelInfo();
    info.channel = channel;
    info.title = name;
    info.mute = json.mute === 1;
    info.top = stick === 1;
    info.online = json.online === 1;
    info.lastOffline = json.last_offline ?? 0;
    // The record's own fields come last and win over those of the same name in extra. Spreading
    // also makes a new object, so the additions below don't alter the reply.
    const data: ChannelData = { ...json.extra, ...json };
    info.orgData = data;
    // A remark takes the place of the name for display, while the title above stays the plain
    // name. Without a known category the icon is undefined, and spreading that adds nothing.
    Object.assign(data, { remark, displayName: remark || name, ...identityIcon(json.category) });
    // Encoding keeps an id with a slash or question mark within one segment of the path.
    const id = encodeURIComponent(channel.channelID);
    info.logo = json.logo || '';
    if (channel.channelType === ChannelTypePerson) {
      data.shortNo = data.short_no || '';
      // Fills in the path only when the service gave no logo. Channels that are neither person nor
      // group keep "".
      info.logo ||= `users/${id}/avatar`;
    } else if (channel.channelType === ChannelTypeGroup) {
      data.forbiddenAddFriend = data.forbidden_add_friend;
      info.logo ||= `groups/${id}/avatar`;
    }
    return info;
  }

  static stringToUint8Array(text: string): Uint8Array {
    return new TextEncoder().encode(text);
  }
}

/** Ids have up to 19 digits, so only their text is exact. */
function messageID(text: unknown, id: unknown): string {
  // An empty or missing text falls back to the number, so '' with 12 gives '12'. With neither, the
  // result is "" instead of "undefined".
  return String(text || (id ?? ''));
}

/** The sign beside the names of official accounts and of customer-service visitors. */
function identityIcon(
  category: unknown,
): { identityIcon: string; identitySize: { width: string; height: string } } | undefined {
  if (category === 'system' || category === 'customerService') {
    return {
      identityIcon: './identity_icon/official.png',
      identitySize: { width: '18px', height: '18px' },
    };
  }
  if (category === 'visitor') {
    return {
      identityIcon: './identity_icon/visitor.png',
      identitySize: { width: '48px', height: '24px' },
    };
  }
  return undefined;
}
