// @vitest-environment happy-dom
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ConversationContext } from '../../Service/ConversationContext';
import { KitProvider } from '../Look/KitProvider';
import { toast } from '../Look/toast';
import { captureDisplayFrame, ScreenshotCaptureError } from './captureDisplayFrame';
import { ScreenshotToolbar } from './ScreenshotToolbar';
import { VoiceRecorder } from './VoiceRecorder';
import { VoiceToolbar } from './VoiceToolbar';

vi.mock('./captureDisplayFrame', async (original) => ({
  ...(await original<typeof import('./captureDisplayFrame')>()),
  captureDisplayFrame: vi.fn(),
}));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
vi.spyOn(console, 'warn').mockImplementation(() => {});
const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
const warning = vi.spyOn(toast, 'warning').mockImplementation(() => {});
const context = {} as ConversationContext;
const start = vi.spyOn(VoiceRecorder.prototype, 'start');
const finish = vi.spyOn(VoiceRecorder.prototype, 'finish');
const cancel = vi.spyOn(VoiceRecorder.prototype, 'cancel');
const supported = vi.spyOn(VoiceRecorder, 'isSupported');

let root: Root;
beforeEach(() => {
  vi.clearAllMocks();
  supported.mockReturnValue(true);
  start.mockResolvedValue();
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => {
  act(() => root.unmount());
  vi.useRealTimers();
});

const draw = (tool: ReactNode) => act(() => root.render(<KitProvider>{tool}</KitProvider>));
const press = (name: string) =>
  act(async () => {
    const buttons = [...document.querySelectorAll('button')];
    const button = buttons.findLast(
      (one) => one.getAttribute('aria-label') === name || one.textContent === name,
    );
    expect(button, name).toBeDefined();
    button?.click();
  });
const status = () => document.querySelector('.zr-voice-dialog-status')?.textContent;

const named = (name: string) => Object.assign(new Error(name), { name });

test.each([
  [new ScreenshotCaptureError('unsupported'), '当前浏览器不支持截屏'],
  [new ScreenshotCaptureError('invalid-frame'), '截屏失败，请重试'],
  [named('NotAllowedError'), '截屏已取消或未授予屏幕共享权限'],
  [named('AbortError'), '截屏已取消'],
  [named('NotReadableError'), '无法读取所选屏幕，请检查系统权限'],
  [named('SecurityError'), '当前页面环境不允许截屏'],
])('a capture that fails with %s opens no preview', async (failure, text) => {
  vi.mocked(captureDisplayFrame).mockRejectedValueOnce(failure);
  draw(<ScreenshotToolbar icon="" conversationContext={context} />);
  await press('截屏');
  expect(warning).toHaveBeenCalledExactlyOnceWith(text);
  expect(document.querySelector('[role=dialog]')).toBeNull();
});

test.each([
  ['NotAllowedError', '未获得麦克风权限，请在浏览器设置中允许访问麦克风'],
  ['NotFoundError', '未检测到可用麦克风'],
  ['AbortError', '录音启动失败，请检查麦克风后重试'],
])('a recording that begins with %s can be tried again', async (name, text) => {
  start.mockRejectedValueOnce(named(name));
  draw(<VoiceToolbar icon="" conversationContext={context} />);
  await press('发送语音');
  await press('开始录音');
  expect(error).toHaveBeenCalledExactlyOnceWith(text);
  expect(cancel).toHaveBeenCalled();
  expect(status()).toBe('点击开始后请对准麦克风说话');
});

test('without a recorder nothing is asked of the user', async () => {
  supported.mockReturnValue(false);
  draw(<VoiceToolbar icon="" conversationContext={context} />);
  await press('发送语音');
  await press('开始录音');
  expect(error).toHaveBeenCalledExactlyOnceWith(
    '当前浏览器或访问环境不支持录音，请使用 HTTPS 并检查浏览器版本',
  );
  expect(start).not.toHaveBeenCalled();
});

test('a recording ends by itself after a minute, and its length is rounded up', async () => {
  vi.useFakeTimers();
  finish.mockResolvedValue({ data: new Blob(['#!AMR']), duration: 60.1 });
  draw(<VoiceToolbar icon="" conversationContext={context} />);
  await press('发送语音');
  await press('开始录音');
  await act(() => vi.advanceTimersByTimeAsync(59_900));
  expect(status()).toBe('正在录音');
  await act(() => vi.advanceTimersByTimeAsync(250));
  expect(finish).toHaveBeenCalledOnce();
  expect(status()).toBe('录音已完成');
  expect(document.querySelector('[role=timer]')?.textContent).toBe('01:01');
});

test('a recording that could not be encoded leaves the dialog as new', async () => {
  finish.mockRejectedValueOnce(new Error('empty'));
  draw(<VoiceToolbar icon="" conversationContext={context} />);
  await press('发送语音');
  await press('开始录音');
  await press('停止录音');
  expect(error).toHaveBeenCalledExactlyOnceWith('录音处理失败，请重试');
  expect(status()).toBe('点击开始后请对准麦克风说话');
});
