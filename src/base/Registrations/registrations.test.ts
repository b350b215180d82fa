// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { im } from '../../im';
import { Channel, ChannelInfo, Subscriber } from '../../im/Channel';
import { Message } from '../../im/Message';
import { ChannelTypeCustomerService, ChannelTypeGroup, ChannelTypePerson, type Payload } from '../../im/wire';
import { dialog } from '../Components/Look/dialog';
import { toast } from '../Components/Look/toast';
import { EndpointID } from '../Service/Const';
import type { ConversationContext } from '../Service/ConversationContext';
import type { MessageContextMenus } from '../Service/contributions';
import type { ChannelDataSourceAPI, ConversationProviderAPI } from '../Service/DataSource/DataSource';
import type { RouteContext } from '../Service/Route';
import type { ChannelSettingRouteData, UserInfoRouteData } from '../Service/RouteData';
import { ZRApp } from '../Service/ZRApp';
import { registerChannelSettings } from './ChannelSettings/registerChannelSettings';
import { registerMessageContextMenus } from './messageContextMenus';
import { registerUserActions } from './userActions';
import { joined, registerUserInfo } from './userInfo';

// These four calls run once for the whole file, since they fill registries on the shared ZRApp
// that each test then reads.
registerMessageContextMenus();
registerUserInfo();
registerUserActions();
registerChannelSettings();

const group = new Channel('g1', ChannelTypeGroup);
const friend = new Channel('u2', ChannelTypePerson);
/**
 * The builders under test take nothing from the context but its route data, so a stub with that
 * one method will do.
 */
const contextOf = (data: object) => ({ routeData: () => data }) as Partial<RouteContext> as RouteContext;

beforeEach(() => {
  ZRApp.loginInfo.uid = 'me';
});

test('the menu of a message offers what can be done with it, and copies what is read', () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // Builds a message from u2, while the user is me. With contentEdit it also gets an edited
  // content beside the original one.
  const menuOf = (payload: Payload, contentEdit?: string) => {
    const message = Object.assign(new Message(), { channel: group, fromUID: 'u2', messageID: '1' });
    message.content = im.decodeContent(payload);
    if (contentEdit) {
      const edited = im.decodeContent({ type: 1, content: contentEdit });
      Object.assign(message.remoteExtra, { isEdit: true, contentEdit: edited });
    }
    return ZRApp.endpoints.messageContextMenus(message, {} as ConversationContext);
  };
  const titles = (menu: MessageContextMenus[]) => menu.map(({ title }) => title);
  // A message of type 2 isn't text, so copy is missing, and revoke is missing because canRevoke
  // turns down this message from u2.
  expect(titles(menuOf({ type: 2 }))).toEqual(['回复', '转发', '多选']);
  // Text again, but flame is set, which alone removes the copy entry.
  expect(titles(menuOf({ type: 1, content: '看完就没了', flame: 1 }))).not.toContain('复制');
  const menu = menuOf({ type: 1, content: '八点见' }, '九点见');
  expect(titles(menu)).toEqual(['回复', '复制', '转发', '多选']);
  // Index 1 is copy, as the line above has just proved. What lands on the clipboard is the edited
  // nine o'clock text, not the original eight.
  menu[1].onClick();
  expect(write).toHaveBeenCalledWith('九点见');
});

test('the settings of a chat depend on its kind', () => {
  // Returns the ids in display order, without their common prefix. The channel info is empty,
  // which is enough for the builders to run.
  const idsOf = (channel: Channel) => {
    const page: Partial<ChannelSettingRouteData> = { channel, channelInfo: new ChannelInfo() };
    return ZRApp.shared.channelSettings(contextOf(page)).map(({ id }) => id.replace('channel.', ''));
  };
  // The password section comes after setting2 (3000) and before setting3 (4000), so its own sort
  // constant must lie in that range.
  expect(idsOf(group)).toEqual([
    'subscribers',
    'base.setting',
    'base.settingMessageHistory',
    'base.setting2',
    'setting.chatpwd',
    'base.setting3',
    'base.settingChatBg',
    'base.settingNotify',
    'base.setting6',
  ]);
  // A person's chat loses the sections wrapped in groupsOnly, and the password section, whose
  // builder returns nothing for it.
  expect(idsOf(friend)).toEqual([
    'subscribers',
    'base.settingMessageHistory',
    'base.setting2',
    'base.settingNotify',
  ]);
  // History remains, since its guard accepts each kind of chat.
  expect(idsOf(new Channel('v1', ChannelTypeCustomerService))).toEqual(['base.settingMessageHistory']);
});

test('a group that was left is gone from the list, even when leaving failed', async () => {
  const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
  // Plays a user who confirms at once. It awaits onOk, and the row's onClick returns the dialog's
  // promise, so awaiting a press also waits for the clearing.
  vi.spyOn(dialog, 'confirm').mockImplementation(async ({ onOk }) => {
    await onOk?.();
    return true;
  });
  const clear = vi.fn(async () => ({}));
  const emptyView = vi.fn();
  ZRApp.endpointManager.setMethod(EndpointID.clearChannelMessages, emptyView);
  ZRApp.conversationProvider = {
    clearConversationMessages: clear,
    deleteConversation: async () => ({}),
  } as object as ConversationProviderAPI;
  ZRApp.dataSource.channelDataSource = {
    // Rejects with a plain object, from which the message shown to the user is taken.
    exitChannel: async () => Promise.reject({ msg: '群主不能退出' }),
  } as Partial<ChannelDataSourceAPI> as ChannelDataSourceAPI;
  const section = ZRApp.sectionManager.section('channel.base.setting6', contextOf({ channel: group }))!;
  // Index 0 is the row that clears the chat, index 1 the one that leaves the group.
  const press = (index: number) => section.rows![index].properties.onClick();

  // There is no conversation for this group yet, so the service isn't asked to clear anything.
  await press(0);
  expect(clear).not.toHaveBeenCalled();
  const message = Object.assign(new Message(), { channel: group });
  message.content = im.decodeContent({ type: 1, content: '大家好' });
  // Taking in a message creates the conversation, with that message as its last one.
  im.conversationManager.take(message);
  await press(0);
  // Clearing empties the conversation but keeps it in the list; leaving, further down, removes it.
  expect(im.conversationManager.findConversation(group)!.lastMessage).toBeUndefined();
  expect(emptyView).toHaveBeenCalledExactlyOnceWith(group);

  await press(1);
  expect(im.conversationManager.findConversation(group)).toBeUndefined();
  // Leaving isn't awaited by the dialog, so the rejection may reach the toast after the press has
  // resolved. The removal is synchronous and was checked without waiting.
  await vi.waitFor(() => expect(error).toHaveBeenCalledWith('群主不能退出'));
});

test('what a card shows and offers depends on the relation', () => {
  // Collects both halves of a user card for one relation: the ids of its sections, and the titles
  // of the actions that the endpoint returns.
  const cardOf = (orgData: object, isSelf = false) => {
    const channelInfo = Object.assign(new ChannelInfo(), { orgData });
    const card: Partial<UserInfoRouteData> = { uid: 'u2', channelInfo, isSelf };
    const context = contextOf(card);
    const id = EndpointID.userInfoActionMenus;
    const actions = ZRApp.endpointManager.invoke<MessageContextMenus[]>(id, context)!;
    return {
      sections: ZRApp.shared.userInfos(context).map(({ id }) => id.replace('userinfo.', '')),
      actions: actions.map(({ title }) => title),
    };
  };
  // With follow 1 the card shows the source and offers to end the friendship. With status 2 it
  // shows the blacklist tip and offers the way out of the blacklist.
  expect(cardOf({ follow: 1, status: 2 })).toEqual({
    sections: ['remark', 'source', 'blacklist.tip'],
    actions: ['解除好友关系', '拉出黑名单'],
  });
  // With follow 0 and status 1 the remark stays, and the action turns into adding to the
  // blacklist.
  expect(cardOf({ follow: 0, status: 1 })).toEqual({ sections: ['remark'], actions: ['拉入黑名单'] });
  // One's own card offers nothing, although follow 0 alone would leave the remark, as the case
  // above shows.
  expect(cardOf({ follow: 0 }, true)).toEqual({ sections: [], actions: [] });
});

test('a member came by himself or by an invitation, whose sender is asked for when unknown', () => {
  // Stubbed so that the request for the inviter's info is recorded but brings no answer, which
  // keeps the inviter unknown until the cache is filled below.
  const need = vi.spyOn(im.channelManager, 'needChannelInfo').mockImplementation(() => {});
  const member = (orgData: object) => Object.assign(new Subscriber(), { orgData });
  const created_at = '2026-10-28 21:18:05';
  expect(joined(member({ created_at }))).toBe('2026-10-28加入群聊');
  // The inviter's name isn't known yet, so the date stands alone. The same call has asked for the
  // channel info of u2, as the next line checks.
  expect(joined(member({ created_at, invite_uid: 'u2' }))).toBe('2026-10-28');
  expect(need).toHaveBeenCalledWith(friend);
  im.channelManager.setChannleInfoForCache(
    Object.assign(new ChannelInfo(), { channel: friend, title: '南栖' }),
  );
  // The same member now yields the full text, since the name is found in the cache. The time of
  // day is dropped in all three results.
  expect(joined(member({ created_at, invite_uid: 'u2' }))).toBe('2026-10-28 南栖邀请入群');
});
