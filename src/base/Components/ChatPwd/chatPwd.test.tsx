// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test, vi } from 'vitest';
import { Channel, ChannelInfo } from '../../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../../im/wire';
import { ChannelSettingManager } from '../../Service/ChannelSettingManager';
import { isChatPwd, isChatPwdUnlocked } from '../../Service/ChatPwdLock';
import type { RouteContext } from '../../Service/Route';
import { ZRApp } from '../../Service/ZRApp';
import type { ListItemSwitch } from '../List/ListItemSwitch';
import { KitProvider } from '../Look/KitProvider';
import { toast } from '../Look/toast';
import { ChatPwdDialog } from './ChatPwdDialog';
import { codeDigits, newCodeError } from './chatPwdRules';
import { createChatPwdSection } from './chatPwdSection';

// Tells React that updates are wrapped in act here; without it React warns about the environment.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
const warning = vi.spyOn(toast, 'warning').mockImplementation(() => {});
vi.spyOn(toast, 'success').mockImplementation(() => {});

// The login info is shared by the tests, and the dialog test leaves a digest in it. The last test
// needs to start without one.
beforeEach(() => {
  Object.assign(ZRApp.loginInfo, { uid: 'me', chatPwd: '' });
});

test('a code field takes the first six digits of what is pasted', () => {
  // The first text holds the digits 1 to 7, and the seventh is cut off; the space in the second
  // does not count as a digit.
  expect(['a1b2c3d4e5f6g7', '12 34', ''].map(codeDigits)).toEqual(['123456', '1234', '']);
});

// The rows also fix the order of the checks: the second has a short code and a wrong repetition,
// and the code is what gets reported.
test.each([
  ['', '12345', '1', '请输入登录密码'],
  ['pw', '12345', '1', '聊天密码需为 6 位数字'],
  ['pw', '123456', '123457', '两次输入的聊天密码不一致'],
  ['pw', '123456', '123456', ''],
])('login password "%s", code "%s", repeated "%s": "%s"', (loginPwd, code, repeated, error) => {
  expect(newCodeError(loginPwd, code, repeated)).toBe(error);
});

test('the dialog saves once at a time, says why it could not, and keeps only the digest', async () => {
  const post = vi.spyOn(ZRApp.apiClient, 'post');
  const onSaved = vi.fn();
  // The root is attached to the document because the fields and the form are looked up through
  // document.
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  act(() =>
    root.render(
      <KitProvider>
        <ChatPwdDialog onCancel={vi.fn()} onSaved={onSaved} />
      </KitProvider>,
    ),
  );
  const fields = [...document.querySelectorAll('input')];
  for (const [index, text] of [' login pw', '123456', '123456'].entries()) {
    // React remembers the value set through the element itself and would take the event for no
    // change. The prototype's setter goes past that, so onChange runs.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(fields[index], text);
    act(() => void fields[index].dispatchEvent(new Event('input', { bubbles: true })));
  }
  const form = document.querySelector('form')!;
  // The async act also waits for the promise steps that follow the submit, so the error is on the
  // page when it is read.
  const submit = () => act(async () => void form.dispatchEvent(new Event('submit', { bubbles: true })));

  // The leading space in the login password must survive the failure and later reach the request
  // untrimmed.
  post.mockRejectedValueOnce({ msg: '登录密码不正确' });
  await submit();
  expect(document.querySelector('[role=alert]')!.textContent).toBe('登录密码不正确');
  expect(fields[0].value).toBe(' login pw');

  let saved!: () => void;
  // This request stays open until saved is called, so the next submit falls into the time of
  // saving.
  post.mockReturnValueOnce(new Promise<void>((resolve) => (saved = resolve)));
  await submit();
  await submit();
  // One call was rejected and one is pending, which makes two; the third submit added none.
  expect(post).toHaveBeenCalledTimes(2);
  await act(async () => saved());
  const { chatPwd } = ZRApp.loginInfo;
  expect(isChatPwd('123456')).toBe(true);
  expect(post).toHaveBeenLastCalledWith('user/chatpwd', { login_pwd: ' login pw', chat_pwd: chatPwd });
  expect(onSaved).toHaveBeenCalledExactlyOnceWith(chatPwd);
  act(() => root.unmount());
});

test('only who has a chat password can lock a group, which then stays open on this page', async () => {
  const write = vi.spyOn(ChannelSettingManager.shared, 'chatPwdOn').mockResolvedValue();
  const refresh = vi.fn();
  const section = (channel: Channel) =>
    createChatPwdSection({
      routeData: () => ({ channel, channelInfo: new ChannelInfo(), refresh }),
    } as Partial<RouteContext> as RouteContext);
  expect(section(new Channel('u2', ChannelTypePerson))).toBeUndefined();

  const group = new Channel('g1', ChannelTypeGroup);
  // The section has a single row, and its switch is driven through onCheck without rendering
  // anything.
  const [row] = section(group)!.rows!;
  const press = (on: boolean) => row.properties.onCheck(on, {} as ListItemSwitch);
  await press(true);
  expect(warning).toHaveBeenCalledWith('请先在「设置」-「账号」中设置聊天密码');
  expect(write).not.toHaveBeenCalled();
  // Unlocking has to work without a chat password, so the same account may still switch it off.
  await press(false);
  expect(write).toHaveBeenLastCalledWith(false, group);

  ZRApp.loginInfo.chatPwd = 'digest';
  // The check runs inside the write itself, which proves that the chat is unlocked before the
  // setting is sent and not just afterwards.
  write.mockImplementation(async () => expect(isChatPwdUnlocked(group)).toBe(true));
  await press(true);
  expect(write).toHaveBeenLastCalledWith(true, group);
});
