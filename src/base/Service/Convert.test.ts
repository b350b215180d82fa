/*
 * Feeds hand-written service records to the converter and checks the client objects that come out.
 * The cases cover messages with their extras, conversations with and without a last message, and
 * the infos of users and groups. Most of them pin down which of two competing fields wins, or what
 * a missing one turns into. Content is really decoded through the connection client, not mocked.
 */
import { describe, expect, test } from 'vitest';
import type { MessageText } from '../../im/contents/MessageText';
import { UnknownContent } from '../../im/contents/UnknownContent';
import { MessageStatus } from '../../im/Message';
import { SettingBit } from '../../im/wire';
import { Convert } from './Convert';

const text = (content: string) => ({ type: 1, content });

test('a message', () => {
  // The id is the largest signed 64-bit number, which a JavaScript number can't hold exactly. The
  // two revoke flags disagree on purpose, to show which one counts.
  const message = Convert.toMessage({
    message_idstr: '9223372036854775807',
    message_id: 9223372036854775807n,
    message_seq: 7,
    client_msg_no: 'no',
    from_uid: 'u1',
    channel_id: 'g1',
    channel_type: 2,
    timestamp: 100,
    header: { red_dot: 1 },
    setting: SettingBit.receipt,
    payload: text('你好'),
    revoke: 1,
    message_extra: { revoke: 0, readed_count: 2, readed_at: 5000, content_edit: text('再见') },
    is_deleted: 1,
  });
  expect(message).toMatchObject({
    messageID: '9223372036854775807',
    messageSeq: 7,
    fromUID: 'u1',
    channel: { channelID: 'g1', channelType: 2 },
    header: { reddot: true },
    setting: { receiptEnabled: true },
    status: MessageStatus.Normal,
    isDeleted: true,
    // The extra is newer than the flag beside it.
    remoteExtra: { revoke: false, readedCount: 2, unreadCount: 0, isEdit: true, readedAt: new Date(5000) },
  });
  expect((message.content as MessageText).text).toBe('你好');
  expect((message.remoteExtra.contentEdit as MessageText).text).toBe('再见');
  // The edited content is kept a second time as the UTF-8 bytes of its JSON, so decoding them must
  // give the same text back.
  expect(new TextDecoder().decode(message.remoteExtra.contentEditData)).toBe(JSON.stringify(text('再见')));
});

test('a message id comes from the number when there is no text; a missing payload is unknown', () => {
  // An empty text id counts as missing, so the number 12 is used and becomes '12'.
  const message = Convert.toMessage({ message_idstr: '', message_id: 12, channel_id: 'u1', channel_type: 1 });
  expect(message.messageID).toBe('12');
  expect(message.content).toBeInstanceOf(UnknownContent);
});

test('a conversation with and without its last message', () => {
  const json = { channel_id: 'g1', channel_type: 2, unread: 3, timestamp: 9, stick: 1 };
  const recent = { ...json, message_id: 1, message_seq: 40, payload: text('最后') };
  // The sequence 40 of the one recent message also becomes the conversation's newest. The extra
  // carries only one field, so draft and browseTo show the defaults.
  const conversation = Convert.toConversation({ ...json, recents: [recent], extra: { keep_message_seq: 5 } });
  expect(conversation).toMatchObject({ unread: 3, timestamp: 9, extra: { top: 1 }, newestSeq: 40 });
  expect(conversation.lastMessage?.messageSeq).toBe(40);
  expect(conversation.remoteExtra).toMatchObject({
    channel: { channelID: 'g1' },
    keepMessageSeq: 5,
    draft: '',
    browseTo: 0,
  });
  // An empty list leaves the last message undefined rather than failing on its first entry.
  expect(Convert.toConversation({ ...json, recents: [] }).lastMessage).toBeUndefined();
});

describe('channel infos', () => {
  test('a user', () => {
    // The name occurs twice: the one in the record itself must win over the old one inside extra.
    const user = { uid: 'u1', name: '张三', remark: '', online: 1, extra: { follow: 1, name: '旧' } };
    expect(Convert.userToChannelInfo(user)).toMatchObject({
      channel: { channelID: 'u1', channelType: 1 },
      title: '张三',
      online: true,
      mute: false,
      logo: 'users/u1/avatar',
      orgData: { follow: 1, name: '张三', remark: '', displayName: '张三', shortNo: '' },
    });
    // A remark replaces the name for display, and a logo from the service replaces the path built
    // from the uid.
    const named = Convert.userToChannelInfo({ ...user, remark: '三哥', category: 'visitor', logo: 'x.png' });
    expect(named.logo).toBe('x.png');
    expect(named.orgData).toMatchObject({
      displayName: '三哥',
      identityIcon: './identity_icon/visitor.png',
      identitySize: { width: '48px', height: '24px' },
    });
  });

  test('a group', () => {
    // There is no stick here, so top alone decides that the group is pinned.
    const group = { group_no: 'g1', name: '群', top: 1, forbidden_add_friend: 1, save: 1, invite: 0 };
    expect(Convert.groupToChannelInfo(group)).toMatchObject({
      channel: { channelID: 'g1', channelType: 2 },
      top: true,
      logo: 'groups/g1/avatar',
      orgData: { displayName: '群', forbiddenAddFriend: 1, save: 1, invite: 0 },
    });
  });
});
