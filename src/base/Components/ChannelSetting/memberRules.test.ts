/*
 * Checks the pure rules behind the member views: how many members the grid shows beside its extra
 * cells, which of several names wins, and which roles get a label. Tables of cases feed plain
 * values straight to the functions, so nothing is rendered or requested.
 */
import { expect, test } from 'vitest';
import { Channel, Subscriber } from '../../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../../im/wire';
import { GroupRole } from '../../Service/Const';
import { memberGrid } from './memberGrid';
import { groupNameOf, knownNameOf, roleTextOf } from './memberNames';

/**
 * Blank subscribers will do, since memberGrid only counts and slices them.
 */
const people = (count: number) => Array.from({ length: count }, () => new Subscriber());

// The counts sit at the edges: with both buttons 20 - 2 = 18 members fit, so 18 leave nothing
// over; with one button 19 fit, so 20 leave one.
test.each([
  [
    'an owner of many',
    ChannelTypeGroup,
    true,
    30,
    { cells: 18, showAdd: true, showRemove: true, hasMore: true },
  ],
  [
    'an owner with a full grid',
    ChannelTypeGroup,
    true,
    18,
    { cells: 18, showAdd: true, showRemove: true, hasMore: false },
  ],
  [
    'a member with a full grid',
    ChannelTypeGroup,
    false,
    19,
    { cells: 19, showAdd: true, showRemove: false, hasMore: false },
  ],
  [
    'a member of one more',
    ChannelTypeGroup,
    false,
    20,
    { cells: 19, showAdd: true, showRemove: false, hasMore: true },
  ],
  [
    'a chat of two',
    ChannelTypePerson,
    false,
    1,
    { cells: 1, showAdd: false, showRemove: false, hasMore: false },
  ],
])('%s', (_name, type, isManagerOrCreatorOfMe, count, expected) => {
  const page = { channel: new Channel('c', type), subscribers: people(count), isManagerOrCreatorOfMe };
  const { members, ...rest } = memberGrid(page);
  expect({ cells: members.length, ...rest }).toEqual(expected);
});

// A noted remark of mere spaces counts as none, so the list falls back to the remark in the group.
test.each([
  ['own remark', { name: '南栖', remark: '小南' }, '南栖（夜场）', '小南', '南栖（夜场）'],
  ['name in the group', { name: '南栖', remark: '小南' }, '  ', '小南', '小南'],
  ['name', { name: '南栖', remark: '' }, undefined, '南栖', '南栖'],
])('%s names a member', (_name, member, noted, inGrid, inList) => {
  expect([groupNameOf(member), knownNameOf(member, noted)]).toEqual([inGrid, inList]);
});

test('owner and managers are marked', () => {
  const roles = [GroupRole.owner, GroupRole.manager, GroupRole.normal];
  expect(roles.map((role) => roleTextOf({ role }))).toEqual(['群主', '管理员', '']);
});
