// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Channel, ChannelInfo, im, Message, type MessageExtra, MessageStatus, Subscriber } from '../../im';
import type { ConversationContext } from '../Service/ConversationContext';
import {
  type AppearanceListener,
  type DecorationAppearance,
  registerDecorationAppearanceProvider,
} from '../Service/DecorationAppearance';
import { MessageWrap } from '../Service/Model';
import { TypingContent } from '../Service/TypingContent';
import { ZRApp } from '../Service/ZRApp';
import { FlameMessageCell } from './Cells/FlameMessageCell';
import { RevokeCell } from './Cells/RevokeCell';
import { UnknownCell } from './Cells/UnknownCell';
import { registerContents } from './Contents/registerContents';
import { TimeContent } from './Contents/TimeContent';
import { cellForType } from './cellForType';

// vitest lifts this call above the imports, so the cells get this player instead of the real
// decoder. It accepts whatever bytes it is given and never reports an end by itself, so a voice
// that plays goes on until it is clicked.
vi.mock('../Utils/loadAMR', () => ({
  loadAMR: async () =>
    class {
      initWithArrayBuffer = async () => {};
      play = () => {};
      stop = () => {};
      onEnded = () => {};
      getDuration = () => 4;
    },
}));

const group = new Channel('g1', 2);
/**
 * draw casts this object to ConversationContext, so a member that a cell needs and this lacks
 * shows up when the test runs, not in the type check.
 */
const context = {
  editOn: vi.fn(() => false),
  channel: () => group,
  checkeMessage: vi.fn(),
  onTapAvatar: vi.fn(),
  showContextMenus: vi.fn(),
  resendMessage: vi.fn(async () => new Message()),
  locateMessage: vi.fn(),
  showUser: vi.fn(),
};

let box: HTMLElement;
let root: Root;

beforeEach(() => {
  // React reads this flag to know that updates are meant to run inside act. The voice test removes
  // it along with its other globals, and the next test sets it again here.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.clearAllMocks();
  // clearAllMocks forgets the calls but keeps return values, so the edit mode that one test turns
  // on has to be turned off here.
  context.editOn.mockReturnValue(false);
  registerContents();
  // The app and the im client each keep the user's id; both must be "me" for messages from "me" to
  // count as the reader's own.
  ZRApp.loginInfo.uid = 'me';
  im.config.uid = 'me';
  const address = (path: string) => (path.startsWith('http') ? path : `http://files/${path}`);
  ZRApp.dataSource.commonDataSource = { getImageURL: address, getFileURL: address } as never;
  // Replaces the cached entry, so a display name that an earlier test gave u1 is gone.
  know('u1', '张三');
  box = document.body.appendChild(document.createElement('div'));
  root = createRoot(box);
});

afterEach(async () => {
  await act(() => root.unmount());
  box.remove();
  registerDecorationAppearanceProvider(null);
});

/**
 * Returns the cached info, so a test can change it and pass it to notifyListeners.
 */
function know(uid: string, title: string): ChannelInfo {
  const info = new ChannelInfo();
  info.channel = new Channel(uid, 1);
  info.title = title;
  im.channelManager.setChannleInfoForCache(info);
  return info;
}

/**
 * The content is given as a raw payload, and the remote extra may be partial because row merges it
 * into the message's own.
 */
interface Given extends Partial<Omit<Message, 'content' | 'remoteExtra'>> {
  payload?: object;
  remoteExtra?: Partial<MessageExtra>;
}

/**
 * Without arguments this is a text from u1 in the group, with an id and a sequence number as the
 * service would have given them.
 */
function row({ payload = { type: 1, content: '你好' }, remoteExtra, ...given }: Given = {}): MessageWrap {
  const message = new Message();
  const basics = { channel: group, fromUID: 'u1', clientMsgNo: 'no1', messageID: '77', messageSeq: 5 };
  // Later sources win, so a test can override any of the basics. remoteExtra is kept out of this
  // step, since assigning it would replace the message's whole extra object.
  Object.assign(message, basics, { content: im.decodeContent(payload) }, given);
  Object.assign(message.remoteExtra, remoteExtra);
  return new MessageWrap(message);
}

/**
 * Draws into the same root each time, so a second call with the same kind of cell updates it
 * instead of mounting a new one; the tests of changes rely on that. Being taken back counts before
 * flame, and flame before the content type.
 */
async function draw(message: MessageWrap): Promise<void> {
  const chosen = message.revoke
    ? RevokeCell
    : message.flame
      ? FlameMessageCell
      : cellForType(message.contentType);
  const Cell = chosen ?? UnknownCell;
  await act(() =>
    root.render(<Cell message={message} context={context as unknown as ConversationContext} />),
  );
}

const find = <T extends HTMLElement>(selector: string) => box.querySelector<T>(selector);
/**
 * A missing element is passed over without an error, so a test has to check the effect of the
 * click.
 */
const click = (selector: string) => act(() => find(selector)?.click());

describe('message frame', () => {
  it('names the sender as the group does, else as the reader does, and follows changes', async () => {
    await draw(row());
    expect(find('.senderName')?.textContent).toBe('张三');
    const info = know('u1', '张三');
    // The reader's own name for u1 wins over the title, and the name in the group, set below, wins
    // over both.
    info.orgData.displayName = '备注';
    await act(() => im.channelManager.notifyListeners(info));
    expect(find('.senderName')?.textContent).toBe('备注');

    const member = Object.assign(new Subscriber(), { uid: 'u1', name: '群里的名字' });
    im.channelManager.setSubscribesForCache(group, [member]);
    await draw(row());
    expect(find('.senderName')?.textContent).toBe('群里的名字');
    // The subscribers stay in the client's cache after the test, so they are emptied for the tests
    // that expect the title.
    im.channelManager.setSubscribesForCache(group, []);
  });

  it('shows neither name nor avatar inside a run, and no name in a chat of two', async () => {
    const second = row();
    // A message before it from the same sender makes this one the continuation of a run.
    second.preMessage = row();
    await draw(second);
    expect([find('.senderName'), find('.senderAvatar')]).toEqual([null, null]);
    expect(find('.zr-message-base-bubble-box')?.className).toBe('zr-message-base-bubble-box recv last');
    await draw(row({ channel: new Channel('u1', 1) }));
    expect(find('.senderName')).toBeNull();
    expect(find('.senderAvatar')).not.toBeNull();
  });

  // Sender, reason code, text and whether the resend mark appears. Reason 12 has an empty text and
  // still offers to resend; a failed message from somebody else shows its reason without the mark.
  it.each([
    ['me', 3, '您已被踢出群聊。', true],
    ['me', 11, '你已被禁言或全员禁言', true],
    ['me', 12, '', true],
    ['u1', 15, '系统错误', false],
  ])('a failed message of %s with reason %i says "%s"', async (fromUID, reason, text, canResend) => {
    const message = row({ fromUID, status: MessageStatus.Fail });
    message.reasonCode = reason;
    await draw(message);
    expect(find('.zr-message-error-reason')?.textContent).toBe(text);
    expect(!!find('.messageFail')).toBe(canResend);
  });

  it('selects by a click anywhere, but not somebody who is writing', async () => {
    context.editOn.mockReturnValue(true);
    const message = row();
    await draw(message);
    await click('.zr-message-base-content');
    await click('.zr-checkbox');
    // Two clicks give exactly two calls, so neither is counted twice on its way up. Both say true
    // because the mocked context never marks the message as checked.
    expect(context.checkeMessage.mock.calls).toEqual([
      [message.message, true],
      [message.message, true],
    ]);
    const typing = row();
    typing.message.content = new TypingContent('u1', '张三');
    await draw(typing);
    expect(find('.zr-checkbox')).toBeNull();
  });
});

describe('bubble skins', () => {
  let listeners: AppearanceListener[];
  const log: string[] = [];
  // Pushes an appearance, or null, to the newest subscription inside act, so the cell has redrawn
  // before the test looks.
  const give = (appearance: DecorationAppearance | null) => act(() => listeners.at(-1)?.(appearance));

  beforeEach(() => {
    listeners = [];
    log.length = 0;
    registerDecorationAppearanceProvider({
      subscribeMessageAppearance(proof, listener) {
        // The log holds the ids of each request in order, and "stop" when a subscription is ended.
        log.push(`${proof.channelID} ${proof.messageID} ${proof.messageSeq}`);
        listeners.push(listener);
        return Object.assign(() => log.push('stop'), { setActive: () => {} });
      },
      subscribeAccountBackground: () => () => {},
    });
  });

  it('are asked for once the service knows the message, and go when it is taken back', async () => {
    // No id, no sequence number and a waiting status: canUseAppearance refuses this message, so
    // nothing may be asked.
    const message = row({ messageID: '', messageSeq: 0, status: MessageStatus.Wait });
    await draw(message);
    expect(log).toEqual([]);
    // The message is changed in place, so the cell can't tell by the object that something is new.
    // The second draw changes nothing and must not ask again.
    Object.assign(message.message, { messageID: '8', messageSeq: 9, status: MessageStatus.Normal });
    await draw(message);
    await draw(message);
    expect(log).toEqual(['g1 8 9']);
    await give({ url: 'blob:a' });
    expect(find<HTMLImageElement>('.zr-message-base-appearance')?.src).toBe('blob:a');
    message.message.isDeleted = true;
    await draw(message);
    expect(log).toEqual(['g1 8 9', 'stop']);
    expect(find('.zr-message-base-appearance')).toBeNull();
  });

  it('fall back from their drawing to the picture to nothing, and start again with a new version', async () => {
    // The drawing throws on purpose, and the error reports would only fill the output.
    vi.spyOn(console, 'error').mockImplementation(() => {});
    await draw(row());
    const broken = () => {
      throw new Error('broken');
    };
    await give({ url: 'blob:a', version: '1', render: broken });
    const picture = find('img.zr-message-base-appearance');
    expect(picture).not.toBeNull();
    // The drawing has already given way to the picture; a failed load of that one leaves the
    // bubble without a skin but with its text.
    await act(() => picture?.dispatchEvent(new Event('error')));
    expect(find('.zr-message-base-appearance')).toBeNull();
    expect(find('.zr-message-text-content')?.textContent).toContain('你好');
    // The address is the same as before, so the version alone has to clear the memory of both
    // failures.
    await give({ url: 'blob:a', version: '2', render: ({ className }) => <b className={className} /> });
    expect(find('b.zr-message-base-appearance')).not.toBeNull();
  });

  // The chat "me" is named after the user. A message from u1 is asked about as "u1 77 5", with the
  // id and sequence number from row; one from "me" has no other side and isn't asked about.
  it.each([
    ['the sender', 'u1', ['u1 77 5']],
    ['nobody, for a note to oneself', 'me', []],
  ])('in a chat named after the user belong to the chat with %s', async (_who, fromUID, asked) => {
    await draw(row({ channel: new Channel('me', 1), fromUID }));
    expect(log).toEqual(asked);
  });
});

describe('texts', () => {
  it('draw what others write as text, and link only to the web', async () => {
    const content =
      '<img src=x onerror=alert(1)>\nwww.a.com/?to=http://d.com https://b.com/?q ftp://c.com javascript:alert(1)';
    await draw(row({ payload: { type: 1, content } }));
    expect(find('.zr-message-text-content img')).toBeNull();
    expect([...box.querySelectorAll('br')]).toHaveLength(1);
    expect([...box.querySelectorAll('a')].map((link) => [link.getAttribute('href'), link.rel])).toEqual([
      ['http://www.a.com/?to=http://d.com', 'noopener noreferrer'],
      ['https://b.com/?q', 'noopener noreferrer'],
    ]);
  });

  it('open the mentioned user and the quoted message, unless it is in another chat', async () => {
    const reply = (seq: number) => ({
      message_id: '1',
      message_seq: seq,
      from_uid: 'u2',
      from_name: '李四',
      payload: { type: 2 },
    });
    // Two names are mentioned but only one uid is given, so clicking on all mentions may open u2
    // alone.
    const payload = { type: 1, content: '@李四 @王五', mention: { uids: ['u2'] } };
    await draw(row({ payload: { ...payload, reply: reply(3) } }));
    expect(find('.zr-message-text-reply')?.textContent).toBe('李四[图片]');
    const mentions = box.querySelectorAll<HTMLElement>('.zr-message-text-richmention');
    await act(() => {
      for (const mention of mentions) mention.click();
    });
    await click('.zr-message-text-reply');
    // With sequence number 0 there is nothing in this chat to go to, so of the two clicks on a
    // reply only the one with 3 is passed on.
    await draw(row({ payload: { ...payload, reply: reply(0) } }));
    await click('.zr-message-text-reply');
    expect(context.showUser.mock.calls).toEqual([['u2']]);
    expect(context.locateMessage.mock.calls).toEqual([[3]]);
  });

  it.each([
    [{ fromUID: 'me', status: MessageStatus.Wait }, '.icon-message-pending'],
    [{ fromUID: 'me' }, '.icon-message-succeeded'],
    [{ fromUID: 'me', remoteExtra: { readedCount: 1 } }, '.icon-message-read'],
    [{ fromUID: 'me', status: MessageStatus.Fail }, undefined],
    [{ fromUID: 'u1' }, undefined],
  ])('end with their status %#', async (given, icon) => {
    await draw(row(given));
    const icons = [...box.querySelectorAll('.messageMeta svg')];
    // The list must be exactly [true]: one icon, and the right one. Without an expected icon there
    // may be no svg at all.
    expect(icons.map((mark) => icon && mark.matches(icon))).toEqual(icon ? [true] : []);
  });
});

describe('pictures', () => {
  // 1000 by 500 shrinks by its longer side to 250, and the height to 500 * 250 / 1000 = 125. A
  // width of -1 is no usable size, so the box of 150 by 150 takes its place. An address that
  // already has a query gets the file name after "&" instead of "?".
  it.each([
    [
      { type: 2, url: 'a.png', width: 1000, height: 500 },
      'http://files/a.png?filename=image.png',
      '250px',
      '125px',
    ],
    [
      { type: 2, url: 'a?b=1', width: -1, height: 5 },
      'http://files/a?b=1&filename=image.png',
      '150px',
      '150px',
    ],
    [{ type: 3, url: 'a.gif', width: 300, height: 300 }, 'http://files/a.gif', '150px', '150px'],
  ])('keep their place %#', async (payload, src, width, height) => {
    await draw(row({ payload }));
    const picture = find<HTMLImageElement>('.zr-message-picture');
    expect([picture?.src, picture?.style.width, picture?.style.height]).toEqual([src, width, height]);
  });
});

it('fetches a voice once, with nothing of the login, and lets a failed one be tried again', async () => {
  const fetched = vi.fn(async () => new Response(null, { status: 500 }));
  vi.stubGlobal('fetch', fetched);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  ZRApp.loginInfo.token = 'secret';
  // A length of 4.2 seconds counts the begun second as a whole one and reads 00:05.
  await draw(row({ payload: { type: 4, url: 'http://elsewhere/v.amr', timeTrad: 4.2 } }));
  expect(find('.zr-message-voice-info-time')?.textContent).toBe('00:05');
  await click('.voicePlay');
  expect(find('.voicePlay')?.className).toBe('voicePlay');
  // From here on the fetch succeeds; the three bytes needn't be a recording, as the mocked player
  // ignores them.
  fetched.mockImplementation(async () => new Response(new Uint8Array(3)));
  // The clicks start, stop and start again. Together with the failed attempt that makes two
  // fetches, so the last start has to use what is already loaded.
  for (const className of ['voicePlay voicePlaying', 'voicePlay', 'voicePlay voicePlaying']) {
    await click('.voicePlay');
    await vi.waitFor(() => expect(find('.voicePlay')?.className).toBe(className));
  }
  expect(fetched).toHaveBeenCalledTimes(2);
  expect(JSON.stringify(fetched.mock.calls)).not.toContain('secret');
  vi.unstubAllGlobals();
});

describe('notices', () => {
  // The text depends on who sent the message and who took it back. The revoker "unknown" isn't in
  // the cache, so "--" stands for the name.
  it.each([
    ['me', 'me', '你撤回了一条消息'],
    ['u1', 'me', '你撤回了成员“张三”的一条消息'],
    ['u1', 'u1', '张三撤回了一条消息'],
    ['u1', 'unknown', '--撤回了一条成员消息'],
  ])('a message of %s taken back by %s', async (fromUID, revoker, text) => {
    await draw(row({ fromUID, remoteExtra: { revoke: true, revoker } }));
    expect(find('.zr-message-system')?.textContent).toBe(text);
  });

  it('name who took a message back as soon as that is known', async () => {
    // u8 isn't cached when this is drawn; the cell has to listen for the info that arrives
    // afterwards.
    await draw(row({ remoteExtra: { revoke: true, revoker: 'u8' } }));
    const info = know('u8', '管理员');
    await act(() => im.channelManager.notifyListeners(info));
    expect(box.textContent).toBe('管理员撤回了一条成员消息');
  });

  // The reader's own uid is shown as "你" whatever name comes with it, an unknown type shows its
  // number, and flame hides the content of an ordinary text.
  it.each([
    [{ type: 1500, content: '{0} 加入', extra: [{ uid: 'me', name: '我' }] }, '你 加入'],
    [{ type: 98 }, '此消息已采用端对端加密，web端无法解密，请在手机端查看'],
    [{ type: 777 }, '[此消息不支持查看，请至手机端查看详情(777)]'],
    [{ type: 1, content: 'x', flame: 1 }, '[此消息为阅后即焚消息，请在手机端查看]'],
  ])('stand for what is not an ordinary message %#', async (payload, text) => {
    await draw(row({ payload, channel: new Channel('u1', 1) }));
    expect(box.textContent).toBe(text);
  });

  it.each([
    ['http://approve/x', 1],
    ['javascript:alert(1)', 0],
  ])('an invitation to agree to opens %s', async (url, opened) => {
    const get = vi.spyOn(ZRApp.apiClient, 'get').mockResolvedValue({ url });
    const open = vi.spyOn(window, 'open').mockReturnValue(null);
    // The slash in the channel id must arrive as %2F, or it would split the path of the request.
    await draw(
      row({ channel: new Channel('g/1', 2), payload: { type: 1009, content: '请审核', invite_no: '7' } }),
    );
    await click('.zr-message-approve');
    expect(get).toHaveBeenCalledWith('groups/g%2F1/member/h5confirm', { param: { invite_no: '7' } });
    // The address is asked for in both cases, but one that isn't of the web must not be opened.
    expect(open).toHaveBeenCalledTimes(opened);
    vi.restoreAllMocks();
  });
});

it('dates what was said before midnight as soon as it is past', async () => {
  // Months count from 0, so this is May 8, half a minute before midnight.
  vi.useFakeTimers({ now: new Date(2026, 4, 8, 23, 59, 30) });
  const date = row({ timestamp: Date.now() / 1000 });
  date.message.content = new TimeContent(date.timestamp);
  await draw(date);
  expect(box.textContent).toBe('23:59');
  // A minute later it is 00:00:30 on May 9. The row must redraw by its own timer and now shows the
  // day, but no year, as that is still the same.
  await act(() => vi.advanceTimersByTime(60_000));
  expect(box.textContent).toBe('05月08日 23:59');
  vi.useRealTimers();
});

it('sums up a bundle of messages and lists them all', async () => {
  const entry = (from_uid: string, payload: object) => ({
    message_id: '1',
    from_uid,
    timestamp: 1e9,
    payload,
  });
  // Six messages, of which the preview shows the first four while the opened list shows all.
  const msgs = [
    entry('u1', { type: 1, content: '一' }),
    entry('u1', { type: 2, url: 'a.png' }),
    entry('u2', { type: 999 }),
    ...Array.from({ length: 3 }, () => entry('u1', { type: 4 })),
  ];
  // The name that occurs twice stays twice in the title; users aren't merged by name.
  const users = ['甲', '乙', '甲'].map((name) => ({ uid: name, name }));
  await draw(row({ payload: { type: 11, channel_type: 1, users, msgs } }));
  expect(find('.zr-mergeforwards-content-title')?.textContent).toBe('甲、乙、甲的聊天记录');
  const lines = [...box.querySelectorAll('.zr-mergeforwards-content-item')].map((line) => line.textContent);
  expect(lines).toEqual(['张三： 一', '张三： [图片]', '： [未知消息]', '张三： [语音]']);
  await click('.zr-mergeforwards-content');
  // Looked up in the whole document, as the list needn't lie inside the box of the cell.
  const list = document.querySelector('.zr-mergeforwardmessagelist');
  expect(list?.querySelectorAll('.zr-mergeforwardmessagelist-content-msg')).toHaveLength(6);
  // The senders are u1 twice, u2 once and u1 three times, which makes three runs with one avatar
  // each.
  expect(list?.querySelectorAll('.zr-mergeforwardmessagelist-content-msg-avatar img')).toHaveLength(3);
  expect(list?.querySelectorAll('.zr-message-picture')).toHaveLength(1);

  const pressRight = (element?: Element | null) =>
    act(() => element?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true })));
  // React hands events up the component tree even out of a portal, so a right click in the list
  // could reach the message that opened it. Only one on the bundle itself may open the message's
  // menu.
  await pressRight(list);
  expect(context.showContextMenus).not.toHaveBeenCalled();
  await pressRight(find('.zr-mergeforwards'));
  expect(context.showContextMenus).toHaveBeenCalledOnce();
});
