/*
 * Turns stored users, groups, messages, chat sides and reminders into the objects that replies
 * carry, mostly as one viewer sees them. A channel is shown through the person or the group view,
 * and a message nests the view of its extra when there is one. Stored channel keys become the id
 * and type that the reader knows the chat by, so a view made for one person must not be handed to
 * another.
 */
import type { GroupRecord, PersonRecord } from '../../src/im/records.ts';
import { ChannelTypeGroup, ChannelTypePerson } from '../../src/im/wire.ts';
import { payloadToRead } from '../im/payloads.ts';
import type { Service } from '../Service.ts';
import { channelID, channelKey, channelType, groupKey, groupOfChannel } from '../store/channels.ts';
import { isDeleted, isWithheld, redDotFor } from '../store/chats.ts';
import type { Extra, Group, Reminder, Side, StoredMessage } from '../store/records.ts';
import { serves } from '../store/relations.ts';

/** Records as replies carry them. Flags are the numbers 0 and 1; ids of messages are texts. */

/** The user's own switches of a chat, under both names that pages read the pin flag from. */
function switches({ mute = 0, top = 0, save = 0, receipt = 0, chat_pwd_on = 0 }: Side) {
  // A switch that the side doesn't hold goes out as 0, never as undefined.
  return { mute, top, stick: top, save, receipt, chat_pwd_on };
}

export function personView(
  { store, sockets }: Service,
  viewer: string,
  uid: string,
): PersonRecord | undefined {
  const user = store.users.get(uid);
  if (!user) return undefined;
  // Relations are kept per direction: `mine` is what the viewer holds about `uid`, `theirs` the
  // reverse. Either may be missing, which counts as no friend and not blacklisted.
  const mine = store.relation(viewer, uid);
  const theirs = store.relation(uid, viewer);
  const side = switches(store.side(viewer, channelKey(viewer, uid, ChannelTypePerson)));
  const { name, short_no, sex, category, last_offline } = user;
  // Sent twice, beside the other fields and again within `extra`; a visitor's details go into
  // `extra` alone.
  const more = { short_no, sex, source_desc: mine?.source ?? '', chat_pwd_on: side.chat_pwd_on };
  // Addresses and devices are for those who serve the visitor.
  const visitor = serves(store, viewer, uid) ? store.visitors.get(uid) : undefined;
  // `status` 2 means that the viewer has blacklisted this person, `be_blacklist` that it's the
  // other way round. `be_deleted` is 1 only for a one-sided friendship: with `friend` 1 on the
  // viewer's side and 0 on the other it's 1, with 0 on both it's 0.
  return {
    uid,
    name,
    logo: `users/${encodeURIComponent(uid)}/avatar`,
    remark: mine?.remark ?? '',
    ...side,
    ...more,
    online: sockets.isOnline(uid) ? 1 : 0,
    last_offline,
    category,
    robot: 0,
    follow: mine?.friend ?? 0,
    status: mine?.black ? 2 : 1,
    be_deleted: mine?.friend && !theirs?.friend ? 1 : 0,
    be_blacklist: theirs?.black ?? 0,
    notice: '',
    extra: visitor ? { ...more, ...visitor } : more,
  };
}

export function groupView({ store }: Service, viewer: string, group: Group): GroupRecord {
  const {
    group_no,
    name,
    notice,
    category,
    forbidden,
    invite,
    forbidden_add_friend,
    allow_view_history_msg,
    notice_editor = '',
    notice_at = 0,
  } = group;
  const side = store.side(viewer, groupKey(group_no));
  const flags = switches(side);
  // `notice_can_edit` is false for ordinary members with role 0 and for viewers who aren't members
  // at all.
  const more = {
    member_count: store.memberCount(group_no),
    group_type: 0,
    forbidden_add_friend,
    allow_view_history_msg,
    chat_pwd_on: flags.chat_pwd_on,
    notice_editor_uid: notice_editor,
    notice_editor_name: store.users.get(notice_editor)?.name ?? '',
    notice_updated_at: notice_at,
    notice_can_edit: !!store.member(group_no, viewer)?.role,
  };
  // Presence, friendship and blacklist fields have fixed values, as nothing is looked up for them
  // here.
  return {
    group_no,
    name,
    logo: `groups/${encodeURIComponent(group_no)}/avatar`,
    remark: side.remark ?? '',
    notice,
    category,
    forbidden,
    invite,
    ...flags,
    ...more,
    online: 0,
    last_offline: 0,
    robot: 0,
    status: 1,
    follow: 0,
    be_deleted: 0,
    be_blacklist: 0,
    extra: more,
  };
}

/**
 * Any type but a group is looked up as a person, while the reply repeats the type that was asked
 * for. Undefined when there is no such user or group.
 */
export function channelView(service: Service, viewer: string, id: string, type: number) {
  const channel = { channel: { channel_id: id, channel_type: type } };
  if (type !== ChannelTypeGroup) {
    const person = personView(service, viewer, id);
    return person && { ...channel, ...person };
  }
  const group = service.store.groups.get(id);
  return group && { ...channel, ...groupView(service, viewer, group) };
}

export function extraView({ store }: Service, viewer: string, message: StoredMessage, extra: Extra) {
  const { revoke = 0, revoker = '', edited_at = 0, readers = 0, version } = extra;
  const group = groupOfChannel(message.channel);
  // Everybody but one, the sender: in a group of 5 with 3 readers, 1 is left unread. Should the
  // group shrink to 3 members, 2 - 3 would be negative, hence the floor of 0 below.
  const others = group === undefined ? 1 : store.memberCount(group) - 1;
  const read = store.reads.get(`${message.id}/${viewer}`);
  // `readed` has two meanings: on the viewer's own message, whether anybody has read it; on
  // another's, whether the viewer has. An edited text is left out once the message is revoked, so
  // that it can't be read from here.
  return {
    message_id: message.id,
    message_id_str: message.id,
    message_seq: message.seq,
    revoke,
    revoker,
    readed: message.from === viewer ? (readers ? 1 : 0) : read ? 1 : 0,
    readed_at: read ? read.at * 1000 : 0,
    readed_count: readers,
    unread_count: Math.max(0, others - readers),
    extra_version: version,
    edited_at,
    ...(extra.content_edit && !revoke ? { content_edit: extra.content_edit } : {}),
  };
}

/**
 * A withheld message keeps its place and number but shows only the type of its payload. A deleted
 * one is marked rather than left out, so callers that want it gone must filter.
 */
export function messageView(service: Service, viewer: string, message: StoredMessage) {
  const { id, seq, no, client_seq, from, at, setting, payload, channel } = message;
  const { store } = service;
  const extra = store.extras.get(id);
  return {
    message_id: id,
    message_idstr: id,
    message_seq: seq,
    client_msg_no: no,
    client_seq,
    from_uid: from,
    channel_id: channelID(viewer, channel),
    channel_type: channelType(channel),
    timestamp: at,
    setting,
    header: { red_dot: redDotFor(viewer, message), no_persist: 0 },
    payload: isWithheld(store, viewer, message) ? { type: payload.type } : payloadToRead(store, message),
    revoke: extra?.revoke ?? 0,
    is_deleted: isDeleted(store, viewer, message) ? 1 : 0,
    ...(extra ? { message_extra: extraView(service, viewer, message, extra) } : {}),
  };
}

/**
 * The reader is the owner of the side, and `version` comes from `extra_version`.
 */
export function conversationExtraView(side: Side) {
  return {
    channel_id: channelID(side.uid, side.channel),
    channel_type: channelType(side.channel),
    browse_to: side.browse_to ?? 0,
    keep_message_seq: side.keep_message_seq ?? 0,
    keep_offset_y: side.keep_offset_y ?? 0,
    draft: side.draft ?? '',
    version: side.extra_version ?? 0,
  };
}

/**
 * The stored `channel` is taken out of the spread and replaced by the id and type that `uid`
 * knows. All other fields pass through, so one added to the record reaches clients too.
 */
export function reminderView({ uid, channel, ...reminder }: Reminder) {
  return {
    ...reminder,
    uid,
    data: {},
    channel_id: channelID(uid, channel),
    channel_type: channelType(channel),
  };
}
