/*
 * Checks that sortConversations gives pinned conversations a limited lead over newer ones.
 */
import { expect, test } from 'vitest';
import { im } from '../../../im';
import { Channel, ChannelInfo } from '../../../im/Channel';
import { Conversation } from '../../../im/Conversation';
import { ConversationWrap } from '../../Service/Model';
import { sortConversations } from './selectOrder';

test('a pinned conversation leads by some days, not for ever', () => {
  const hours = (name: string, ago: number, top = false) => {
    const channel = new Channel(name, 1);
    im.channelManager.setChannleInfoForCache(Object.assign(new ChannelInfo(), { channel, top }));
    const timestamp = 1_700_000_000 - ago * 3600;
    return new ConversationWrap(Object.assign(new Conversation(channel), { timestamp }));
  };
  // The lead is 1,000,000 s, about 11.6 days. Relative to now the keys are -728,000 for 20 days
  // ago, -3,600 for the unpinned one and 827,200 for 48 hours ago.
  const conversations = [
    hours('pinned long ago', 20 * 24, true),
    hours('an hour ago', 1),
    hours('pinned', 48, true),
  ];
  expect(sortConversations(conversations).map(({ channel }) => channel.channelID)).toEqual([
    'pinned',
    'an hour ago',
    'pinned long ago',
  ]);
});
