// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { Convert } from '../base/Service/Convert';
import { ZRApp } from '../base/Service/ZRApp';
import { Channel, Subscriber } from '../im/Channel';
import { sortedByRole, toContacts, toListedChannelInfo } from './replies';

vi.spyOn(ZRApp.shared, 'avatarChannel').mockImplementation((channel) => `picture of ${channel?.channelID}`);

it('reads a person', () => {
  const info = Convert.toChannelInfo(new Channel('u 1', 1), {
    channel: { channel_id: 'u 1', channel_type: 1 },
    name: '顾北',
    remark: '',
    logo: '',
    mute: 1,
    stick: 1,
    top: 0,
    online: 0,
    last_offline: 99,
    category: 'customerService',
    extra: { short_no: '8801', sex: 1 },
  });
  expect(info).toMatchObject({
    title: '顾北',
    mute: true,
    top: true,
    online: false,
    lastOffline: 99,
    logo: 'users/u%201/avatar',
    orgData: {
      displayName: '顾北',
      remark: '',
      sex: 1,
      shortNo: '8801',
      identityIcon: './identity_icon/official.png',
      identitySize: { width: '18px', height: '18px' },
    },
  });
});

it('reads a group', () => {
  const reply = {
    channel: { channel_id: 'g1', channel_type: 2 },
    name: '运营群',
    remark: '公会',
    forbidden: 1,
  };
  const group = new Channel('g1', 2);
  const info = Convert.toChannelInfo(group, {
    ...reply,
    extra: { forbidden_add_friend: 1, member_count: 7 },
  });
  expect(info.channel.isEqual(group)).toBe(true);
  expect(info.logo).toBe('groups/g1/avatar');
  expect(info.orgData).toMatchObject({
    displayName: '公会',
    forbidden: 1,
    forbiddenAddFriend: 1,
    member_count: 7,
  });
  expect(Convert.toChannelInfo(group, reply).orgData).toMatchObject({ forbiddenAddFriend: undefined });
});

it('reads an element of a list', () => {
  const friend = { uid: 'u1', name: '小满', top: 1, version: 17, short_no: '660249' };
  expect(toListedChannelInfo(new Channel('u1', 1), friend)).toMatchObject({
    title: '小满',
    top: true,
    mute: false,
    logo: 'picture of u1',
    orgData: { uid: 'u1', displayName: '小满' },
  });
  expect(toContacts(friend)).toMatchObject({
    ...{ uid: 'u1', remark: '', version: '17', status: 0 },
    shortNo: '660249',
  });
  expect(toContacts({ ...friend, version: 0 }).version).toBe('');
});

it('puts the owner first, then managers, and keeps the order within a role', () => {
  const members = [0, 2, 1, 0, 2].map((role, index) =>
    Object.assign(new Subscriber(), { role, uid: `${index}` }),
  );
  expect(sortedByRole(members).map(({ uid }) => uid)).toEqual(['2', '1', '4', '0', '3']);
});
