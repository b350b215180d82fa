// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { Channel } from '../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { StorageService } from '../Utils/StorageService';
import {
  getChannelNotify,
  getChannelSidebarNotifyKeys,
  setChannelNotify,
  subscribeChannelNotify,
} from './ChannelNotify';
import { ZRApp } from './ZRApp';

const group = new Channel('g1', ChannelTypeGroup);

test('a switch is on until this account switches it off, and everybody hears of it at once', () => {
  const heard = vi.fn();
  subscribeChannelNotify(heard);
  setChannelNotify(group, 'effect', false);
  expect(heard).toHaveBeenCalledExactlyOnceWith(group, 'effect', false);
  expect([getChannelNotify(group, 'effect'), getChannelNotify(group, 'sound')]).toEqual([false, true]);

  // Same group, other account: the switch turned off above reads as on again, since the choice is
  // kept per account.
  ZRApp.loginInfo.uid = 'another';
  expect(getChannelNotify(group, 'effect')).toBe(true);
  // When storing fails, the error reaches the caller and subscribers aren't told of a change that
  // wasn't kept: the count stays at the one call from before.
  vi.spyOn(StorageService.shared, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  expect(() => setChannelNotify(group, 'effect', false)).toThrow('full');
  expect(heard).toHaveBeenCalledOnce();
});

test('groups have their switches on a page of their own', () => {
  // A group gets no keys here, while a person's channel gets both, in this order.
  expect(getChannelSidebarNotifyKeys(group)).toEqual([]);
  expect(getChannelSidebarNotifyKeys(new Channel('u2', ChannelTypePerson))).toEqual(['sound', 'effect']);
});
