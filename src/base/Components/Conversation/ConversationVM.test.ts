// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { im } from '../../../im';
import { ConnectStatus } from '../../../im/api';
import { Channel, ChannelInfo, Subscriber } from '../../../im/Channel';
import { Reminder } from '../../../im/Conversation';
import { MessageText } from '../../../im/contents/MessageText';
import { Message, MessageExtra } from '../../../im/Message';
import { Reply } from '../../../im/MessageContent';
import { Reason, type WireMessage } from '../../../im/wire';
import { EndpointID } from '../../Service/Const';
import type { SyncMessageOptions } from '../../Service/DataSource/DataProvider';
import { ProhibitwordsService } from '../../Service/ProhibitwordsService';
import { TypingManager } from '../../Service/TypingManager';
import { ZRApp } from '../../Service/ZRApp';
import { ConversationVM } from './ConversationVM';

const ann = new Channel('ann', 1);
const bob = new Channel('bob', 1);
let vm: ConversationVM;
/** Tells the open chat that there is a line again. */
let reconnect: () => void;
/** Requests for pages, answered by the test in any order. */
let asked: {
  options: SyncMessageOptions;
  answer: (page: (number | Message)[]) => Promise<void>;
  fail: (status?: number) => Promise<void>;
}[];
/** A list of which the last row is in sight. */
const list = {
  scrollToRow: vi.fn(),
  scrollToEnd: vi.fn(),
  keepEnd: vi.fn(),
  redraw: vi.fn(),
  inSight: () => vm.messages.slice(-1),
  capacity: () => 100,
};

const settle = () => vi.advanceTimersByTimeAsync(0);
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);

function stored(seq: number, more: Partial<Message> = {}): Message {
  const message = new Message();
  Object.assign(message, {
    channel: vm.channel,
    messageSeq: seq,
    messageID: `${seq}`,
    clientMsgNo: `no-${seq}`,
  });
  message.fromUID = 'ann';
  message.content = new MessageText(`text ${seq}`);
  return Object.assign(message, more);
}

function arrive(seq: number, more: Partial<WireMessage> = {}): void {
  im.chatManager.arrived({
    message_id: `${seq}`,
    message_seq: seq,
    client_msg_no: `no-${seq}`,
    client_seq: 0,
    from_uid: 'ann',
    channel_id: 'ann',
    channel_type: 1,
    timestamp: 1000 + seq,
    setting: 0,
    header: { red_dot: 1, no_persist: 0 },
    payload: { type: 1, content: `text ${seq}` },
    ...more,
  });
}

function acknowledge(message: Message, seq: number, reason: number = Reason.success): void {
  im.chatManager.answered({
    client_msg_no: message.clientMsgNo,
    message_id: seq ? `${seq}` : '',
    message_seq: seq,
    timestamp: 2000,
    reason,
  });
}

function command(cmd: string, param: object): void {
  arrive(0, { header: { red_dot: 0, no_persist: 1 }, payload: { type: 99, cmd, param } });
}

/** Opens the chat as its view does, which draws at once here. */
function open(channel = ann, seq = 0): void {
  vm?.didUnMount();
  vm?.read.leave();
  vm = new ConversationVM(channel, seq);
  vm.list = list;
  vm.listen((done) => done?.());
  const listen = vi.spyOn(im.connectManager, 'addConnectStatusListener').mockClear();
  vm.didMount();
  const [heard] = listen.mock.calls[0]!;
  reconnect = () => heard(ConnectStatus.Connected);
}

const seqs = () =>
  vm.messages.filter(({ contentType }) => contentType > 0).map(({ messageSeq }) => messageSeq);
const say = (text: string, channel = ann) => vm.sendMessage(new MessageText(text), channel);

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  im.config.uid = 'me';
  ZRApp.loginInfo.uid = 'me';
  asked = [];
  ZRApp.conversationProvider = {
    syncMessages: (_: Channel, options: SyncMessageOptions) =>
      new Promise((resolve, reject) => {
        asked.push({
          options,
          answer: (page) => {
            resolve(page.map((one) => (typeof one === 'number' ? stored(one) : one)));
            return settle().then();
          },
          fail: (status) => {
            reject({ msg: '服务正在升级', status });
            return settle().then();
          },
        });
      }),
    markConversationUnread: vi.fn(async () => undefined),
    deleteMessages: vi.fn(async () => undefined),
  } as never;
  open();
});

afterEach(() => {
  vm.didUnMount();
  vm.read.leave();
  for (const channel of [ann, bob]) {
    ConversationVM.sendQueue.clear(channel);
    im.conversationManager.removeConversation(channel);
    const record = im.conversationManager as unknown as { removed: Map<string, unknown> };
    record.removed.clear();
  }
  vi.clearAllMocks();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('pages', () => {
  it('keep what came since they were asked for', async () => {
    arrive(31);
    await asked[0]!.answer(range(1, 30));
    expect(seqs()).toEqual(range(1, 31));
  });

  it('are void once another place was asked for', async () => {
    await asked[0]!.answer(range(171, 200));
    arrive(201);
    vm.pulldownMessages();
    const jump = vm.locateMessage(60);
    await asked[2]!.answer(range(55, 84));
    await jump;
    await asked[1]!.answer(range(141, 170));
    expect(seqs()).toEqual(range(55, 84));
    expect(vm.pullupHasMore).toBe(true);
    // Not shown, since what lies between is missing.
    arrive(202);
    expect(seqs()).toEqual(range(55, 84));

    vm.pullupMessages();
    expect(asked[3]!.options).toMatchObject({ startMessageSeq: 84, pullMode: 1 });
    await asked[3]!.answer(range(84, 113));
    vm.pulldownMessages();
    expect(asked[4]!.options).toMatchObject({ startMessageSeq: 54, pullMode: 0 });
    await asked[4]!.answer(range(25, 54));
    expect(seqs()).toEqual(range(25, 113));
  });

  it('follow each other past thirty deleted messages, and to the first one after a jump', async () => {
    await asked[0]!.answer(range(31, 60));
    vm.pulldownMessages();
    await asked[1]!.answer(range(1, 30).map((seq) => stored(seq, { isDeleted: true })));
    expect(seqs()).toEqual(range(31, 60));
    expect(vm.pulldownFinished).toBe(true);
    const jump = vm.locateMessage(20);
    await asked[2]!.answer(range(15, 44));
    await jump;
    expect(vm.pulldownFinished).toBe(false);
  });

  it('go to the next newer message when the wanted one is gone', async () => {
    await asked[0]!.answer(range(71, 100));
    const jump = vm.locateMessage(50);
    await asked[1]!.answer([45, 46, 52, 53]);
    await jump;
    expect(list.scrollToRow.mock.lastCall).toEqual([expect.objectContaining({ messageSeq: 52 })]);
  });

  it('are let go of in a chat that runs all day, and can be had again', async () => {
    await asked[0]!.answer(range(1, 30));
    for (const seq of range(31, 1501)) arrive(seq);
    expect(seqs()).toEqual(range(1002, 1501));
    vm.pulldownMessages();
    expect(asked[1]!.options).toMatchObject({ startMessageSeq: 1001, pullMode: 0 });
    await asked[1]!.answer(range(972, 1001));
    expect(seqs()).toEqual(range(972, 1501));
  });

  it('of a chat that is read further up end where the list has become long enough', async () => {
    await asked[0]!.answer(range(1, 30));
    vm.isNearEnd = false;
    for (const seq of range(31, 1630)) arrive(seq);
    expect(seqs()).toEqual(range(1, 1500));
    expect([vm.pullupHasMore, vm.read.unreadCount]).toEqual([true, 1600]);
    vm.pullupMessages();
    expect(asked[1]!.options).toMatchObject({ startMessageSeq: 1500, pullMode: 1 });
  });

  it('are asked for again after a failure', async () => {
    await asked[0]!.fail();
    expect(vm.failure).toBe('服务正在升级');
    vm.openFirstPage();
    await asked[1]!.answer(range(31, 60));
    expect(vm.failure).toBe('');

    vm.onIdle = vi.fn();
    vm.pulldownMessages();
    await asked[2]!.fail();
    expect(vm.loading).toBe(true);
    await vi.advanceTimersByTimeAsync(2000);
    expect(vm.loading).toBe(false);
    expect(vm.onIdle).toHaveBeenCalledTimes(1);

    vm.pulldownMessages();
    await asked[3]!.fail(400);
    await vi.advanceTimersByTimeAsync(50_000);
    expect(vm.onIdle).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(vm.onIdle).toHaveBeenCalledTimes(2);
  });

  it('are asked for again when a group that went on without the user lets them in', async () => {
    const group = new Channel('g1', 2);
    const members = (...uids: string[]) => {
      const all = uids.map((uid) => Object.assign(new Subscriber(), { uid, name: uid }));
      im.channelManager.setSubscribesForCache(group, all);
      im.channelManager.notifySubscriberChangeListeners(group);
    };
    im.provider.channelInfoCallback = async (channel) => Object.assign(new ChannelInfo(), { channel });
    members('ann', 'me');
    open(group);
    await asked[1]!.answer([1, 2]);
    members('ann');
    expect(asked).toHaveLength(2);
    members('ann', 'me');
    await asked[2]!.answer([1, 2, 3, 4]);
    expect(seqs()).toEqual([1, 2, 3, 4]);

    members('ann');
    open(group);
    await asked[3]!.fail();
    members('ann', 'me');
    await asked[4]!.answer([5]);
    expect([vm.failure, seqs()]).toEqual(['', [5]]);
    im.provider.channelInfoCallback = undefined;
  });

  it('stay when the user turns up among the members of a very large group', async () => {
    const group = new Channel('g2', 2);
    const member = (uid: string) => Object.assign(new Subscriber(), { uid, name: uid });
    const info = Object.assign(new ChannelInfo(), { channel: group, orgData: { group_type: 1 } });
    im.channelManager.setChannleInfoForCache(info);
    const subscribers = vi.fn(async () => [member('ann')]);
    ZRApp.dataSource.channelDataSource = { subscribers } as never;
    im.provider.syncSubscribersCallback = async () => [member('me')];
    // At the second opening the user's own record is there from the start.
    for (const opening of [1, 2]) {
      open(group);
      await asked[opening]!.answer([1, 2]);
      expect(subscribers).toHaveBeenCalledTimes(opening);
      await im.channelManager.syncSubscribes(group);
      await settle();
      expect(asked).toHaveLength(opening + 1);
    }
    im.provider.syncSubscribersCallback = undefined;
  });

  it('are asked for again once the connection is back', async () => {
    await asked[0]!.fail();
    reconnect();
    await asked[1]!.answer([1, 2]);
    expect(seqs()).toEqual([1, 2]);
  });

  it('are missing when the service tells of a message that never came', async () => {
    await asked[0]!.answer(range(1, 30));
    im.provider.syncConversationsCallback = async () => {
      const { Conversation } = await import('../../../im/Conversation');
      return [Object.assign(new Conversation(ann), { unread: 20, lastMessage: stored(50) })];
    };
    arrive(31);
    expect(vm.pullupHasMore).toBe(false);
    await im.conversationManager.sync();
    await settle();
    expect(vm.pullupHasMore).toBe(false);
    await vi.advanceTimersByTimeAsync(2000);
    expect(vm.pullupHasMore).toBe(true);
    expect(im.conversationManager.findConversation(ann)?.unread).toBe(vm.read.unreadCount);
    im.provider.syncConversationsCallback = undefined;
  });
});

describe('own messages', () => {
  it('stand last until they have a place, and then in it', async () => {
    await asked[0]!.answer([1, 2]);
    const [first, second] = [say('a'), say('b')];
    arrive(4);
    expect(seqs()).toEqual([1, 2, 4, 0, 0]);
    acknowledge(second, 5);
    acknowledge(first, 3);
    expect(
      vm.messages
        .slice(1)
        .map(({ message }) => message)
        .slice(-4),
    ).toEqual([expect.anything(), first, expect.objectContaining({ messageSeq: 4 }), second]);
    expect(ConversationVM.sendQueue.rows(ann)).toEqual([]);
  });

  it('are there once, whichever answer comes first', async () => {
    await asked[0]!.answer([1]);
    const forwarded = say('a', bob);
    open(bob);
    // The page was put together before the message was stored, but arrives after its acknowledgement.
    acknowledge(forwarded, 1);
    await asked[1]!.answer([]);
    expect(vm.messages.map(({ message }) => message).slice(1)).toEqual([forwarded]);

    const next = say('b', bob);
    open(ann);
    open(bob);
    await asked
      .at(-1)!
      .answer([
        stored(1, { clientMsgNo: forwarded.clientMsgNo }),
        stored(2, { clientMsgNo: next.clientMsgNo }),
      ]);
    expect(seqs()).toEqual([1, 2]);
    acknowledge(next, 2);
    expect(seqs()).toEqual([1, 2]);
  });

  it('that were refused stay where they were written, with their reason', async () => {
    await asked[0]!.answer([1]);
    const message = say('a');
    // The talk goes on below it.
    arrive(2, { timestamp: Math.floor(Date.now() / 1000) });
    acknowledge(message, 0, Reason.notAllowSend);
    expect(seqs()).toEqual([1, 0, 2]);
    await vi.advanceTimersByTimeAsync(3_600_000);
    const later = { timestamp: Date.now() / 1000 };
    const afterwards = (from: number, to: number) => range(from, to).map((seq) => stored(seq, later));
    open();
    await asked.at(-1)!.answer(afterwards(33, 62));
    expect(seqs()).toEqual(range(33, 62));
    vm.pulldownMessages();
    await asked.at(-1)!.answer([1, 2, ...afterwards(3, 32)]);
    expect(seqs()).toEqual([1, 2, 0, ...range(3, 62)]);
    expect(vm.findMessageWithClientMsgNo(message.clientMsgNo)?.reasonCode).toBe(Reason.notAllowSend);
  });

  it('are there again when they had arrived before they were deleted, and nobody had heard so', async () => {
    await asked[0]!.answer([1]);
    const message = say('a');
    arrive(3);
    vm.deleteMessages([message]);
    expect(seqs()).toEqual([1, 3]);
    await asked[1]!.fail();
    reconnect();
    await asked[2]!.answer([stored(2, { clientMsgNo: message.clientMsgNo }), 3]);
    expect(seqs()).toEqual([1, 2, 3]);
  });

  it('that wait show also when their chat is opened without a line', async () => {
    await asked[0]!.answer([1]);
    say('a');
    open(bob);
    open();
    await asked.at(-1)!.fail();
    await vi.advanceTimersByTimeAsync(1000);
    expect(seqs()).toEqual([0]);
  });

  it('that are written before there is a page lead to the newest one', async () => {
    open(ann, 60);
    say('a');
    expect(asked.at(-1)!.options).toMatchObject({ startMessageSeq: 0, pullMode: undefined });
    await asked.at(-1)!.answer(range(171, 200));
    expect(seqs()).toEqual([...range(171, 200), 0]);
  });

  it('end the reading of old pages', async () => {
    await asked[0]!.answer(range(171, 200));
    arrive(201);
    const jump = vm.locateMessage(60);
    await asked[1]!.answer(range(55, 84));
    await jump;
    say('a');
    expect(asked[2]!.options).toMatchObject({ startMessageSeq: 0, pullMode: undefined });
    await asked[2]!.answer(range(172, 201));
    expect(seqs()).toEqual([...range(172, 201), 0]);
  });
});

describe('own messages below pages that are missing', () => {
  beforeEach(async () => {
    await asked[0]!.answer(range(171, 200));
    vm.markSeen();
    const jump = vm.locateMessage(60);
    await asked.at(-1)!.answer(range(55, 84));
    await jump;
    arrive(201);
  });

  it('show as soon as their page can be had, and read nothing until then', async () => {
    const unread = vm.read.unreadCount;
    const message = say('a');
    await asked.at(-1)!.fail();
    acknowledge(message, 202);
    expect([unread > 0, vm.read.unreadCount]).toEqual([true, unread]);
    await vi.advanceTimersByTimeAsync(2000);
    await asked.at(-1)!.answer([...range(173, 201), stored(202, { clientMsgNo: message.clientMsgNo })]);
    expect(vm.messages.at(-1)?.messageSeq).toBe(202);
    vm.markSeen();
    expect(vm.read.unreadCount).toBe(0);
  });

  it('stand below the old ones while their page can not be had', async () => {
    say('a');
    await asked.at(-1)!.fail();
    await vi.advanceTimersByTimeAsync(1000);
    expect(seqs()).toEqual([...range(55, 84), 0]);
    acknowledge(say('b'), 203);
    acknowledge(say('c'), 0, Reason.notAllowSend);
    await vi.advanceTimersByTimeAsync(1000);
    expect(seqs()).toEqual([...range(55, 84), 203, 0, 0]);
    // Nobody has seen what lies between.
    const { unreadCount } = vm.read;
    vm.list = { ...list, inSight: () => vm.messages };
    vm.markSeen();
    expect(vm.read.unreadCount).toBe(unreadCount);
    vm.pullupMessages();
    expect(asked.at(-1)!.options).toMatchObject({ startMessageSeq: 84, pullMode: 1 });
  });

  it('count no more than notices do', () => {
    const unread = vm.read.unreadCount;
    arrive(202, { header: { red_dot: 0, no_persist: 0 } });
    arrive(203, { from_uid: 'me' });
    expect(vm.read.unreadCount).toBe(unread);
    arrive(204);
    expect(vm.read.unreadCount).toBe(unread + 1);
  });
});

it('what was read is reported after a pause, and its echo is no reading elsewhere, but a later report is', async () => {
  await asked[0]!.answer([1]);
  arrive(2);
  // However long the service takes over it.
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  vi.mocked(ZRApp.conversationProvider.markConversationUnread).mockReturnValue(answered);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(ZRApp.conversationProvider.markConversationUnread).toHaveBeenCalledExactlyOnceWith(ann, 0);
  vm.isNearEnd = false;
  arrive(3);
  const record = im.conversationManager.findConversation(ann)!;
  const clear = (at: number) => {
    Object.assign(record, { unread: 0, reportedAt: Math.floor(at / 1000) });
    im.conversationManager.notifyConversationListeners(record, 1);
    return [vm.read.unreadCount, record.unread];
  };
  const at = Date.now();
  expect(clear(at)).toEqual([1, 1]);
  answer();
  await vi.advanceTimersByTimeAsync(1500);
  expect(clear(at)).toEqual([1, 1]);
  expect(clear(Date.now())).toEqual([0, 0]);
});

it('what was read here stays read when another window counts it', async () => {
  await asked[0]!.answer([1]);
  arrive(2);
  await vi.advanceTimersByTimeAsync(2000);
  const record = im.conversationManager.findConversation(ann)!;
  record.unread = 1;
  im.conversationManager.notifyConversationListeners(record, 1);
  expect(record.unread).toBe(0);
  await vi.advanceTimersByTimeAsync(2000);
  expect(vi.mocked(ZRApp.conversationProvider.markConversationUnread).mock.calls).toEqual([
    [ann, 0],
    [ann, 0],
  ]);
});

it('what another window has read stays read when a report from here arrives after it', async () => {
  await asked[0]!.answer([1]);
  vm.isNearEnd = false;
  arrive(2);
  await vi.advanceTimersByTimeAsync(2000);
  const record = im.conversationManager.findConversation(ann)!;
  for (const unread of [0, 1]) {
    record.unread = unread;
    im.conversationManager.notifyConversationListeners(record, 1);
  }
  expect(record.unread).toBe(0);
  await vi.advanceTimersByTimeAsync(2000);
  expect(vi.mocked(ZRApp.conversationProvider.markConversationUnread).mock.calls).toEqual([
    [ann, 1],
    [ann, 0],
  ]);
});

it('what is read of a chat without a pause is reported all the same, with the mention in it', async () => {
  await asked[0]!.answer([1]);
  const mention = { channel: ann, messageSeq: 2, reminderID: 7, version: 1 };
  im.provider.syncRemindersCallback = async () => [Object.assign(new Reminder(), mention)];
  let heard = () => {};
  im.provider.reminderDoneCallback = vi.fn(() => new Promise<void>((resolve) => (heard = resolve)));
  arrive(2);
  await im.reminderManager.sync();
  for (let seq = 3; seq < 30; seq += 1) {
    await vi.advanceTimersByTimeAsync(1000);
    arrive(seq);
  }
  expect(ZRApp.conversationProvider.markConversationUnread).toHaveBeenCalledTimes(2);
  // The next opening leaves it to the telling that goes on; only a page that goes can't.
  vm.read.leave();
  open();
  vm.read.leave();
  expect(im.provider.reminderDoneCallback).toHaveBeenCalledExactlyOnceWith([7]);
  vm.read.leave(true);
  expect(im.provider.reminderDoneCallback).toHaveBeenCalledTimes(2);
  heard();
  await settle();
});

describe('what happens to messages', () => {
  it('reaches pages that were asked for before', async () => {
    command('messageRevoke', { message_id: '2' });
    await asked[0]!.answer([1, 2]);
    expect(vm.messages.map(({ revoke }) => revoke)).toEqual([false, false, true]);
  });

  it('keeps a message that was taken back from going out again', async () => {
    await asked[0]!.answer([1, 2]);
    const message = vm.findMessageWithMessageSeq(2)!.message;
    vm.checkedMessage(message, true);
    vm.change({ currentReplyMessage: message });
    command('messageRevoke', { message_id: '2' });
    expect(vm.getCheckedMessages()).toEqual([]);
    expect(vm.currentReplyMessage).toBeUndefined();
  });

  it('stays so: a page that was asked for before brings no deleted one back', async () => {
    await asked[0]!.answer([1, 2, 3]);
    vm.syncMessages(0);
    vm.deleteMessages([vm.findMessageWithMessageSeq(2)!.message]);
    await asked[1]!.answer([1, 2, 3]);
    expect(seqs()).toEqual([1, 3]);
  });

  it('is asked for from the newest known change on, until nothing is left', async () => {
    const extra = (seq: number, more = {}) =>
      Object.assign(new MessageExtra(), { messageID: `${seq}`, extraVersion: 100 + seq, ...more });
    const hook = vi.fn(async (_: Channel, version: number) =>
      version === 0
        ? range(1, 100).map((seq) => extra(seq))
        : [extra(3, { extraVersion: 300, readedCount: 1 })],
    );
    im.provider.syncMessageExtraCallback = hook;
    await asked[0]!.answer([1, 2, 3]);
    list.redraw.mockClear();
    command('syncMessageExtra', {});
    await settle();
    expect(hook.mock.calls.map(([, version]) => version)).toEqual([0, 200]);
    expect(vm.findMessageWithMessageSeq(3)?.readedCount).toBe(1);
    command('syncMessageExtra', {});
    await settle();
    expect(hook).toHaveBeenLastCalledWith(ann, 300, 100);
    im.provider.syncMessageExtraCallback = undefined;
  });

  it('brings no listed word in, by a text, its quote or its edit', async () => {
    const mask = (text: string) => text.replace('坏话', '**');
    const filter = vi.spyOn(ProhibitwordsService.shared, 'filter').mockImplementation(mask);
    const edit = { messageID: '2', isEdit: true, contentEdit: new MessageText('又是坏话') };
    im.provider.syncMessageExtraCallback = async () => [Object.assign(new MessageExtra(), edit)];
    const content = new MessageText('坏话');
    content.reply = Object.assign(new Reply(), { content: new MessageText('坏话') });
    await asked[0]!.answer([stored(1, { content }), 2]);
    command('syncMessageExtra', {});
    await settle();
    const shown = [1, 2].map((seq) => vm.findMessageWithMessageSeq(seq)?.parts[0]?.text);
    expect(shown).toEqual(['**', '又是**']);
    expect(content.reply.content.conversationDigest).toBe('**');
    im.provider.syncMessageExtraCallback = undefined;
    filter.mockRestore();
  });

  it('clears the chat, with what was refused in it and what is still on its way', async () => {
    await asked[0]!.answer(range(31, 60));
    acknowledge(say('a'), 0, Reason.notAllowSend);
    vm.pulldownMessages();
    ZRApp.endpointManager.invoke(EndpointID.clearChannelMessages, ann);
    await asked[1]!.answer(range(1, 30));
    expect(vm.messages).toEqual([]);
    arrive(61);
    expect(seqs()).toEqual([61]);
    expect(ConversationVM.sendQueue.rows(ann)).toEqual([]);
  });

  it('leaves what arrives, or is written, while the chat is being cleared', async () => {
    await asked[0]!.answer(range(31, 60));
    arrive(61);
    const written = say('a');
    im.conversationManager.findConversation(ann)!.clearedBefore = written.clientSeq;
    ZRApp.endpointManager.invoke(EndpointID.clearChannelMessages, ann);
    expect(seqs()).toEqual([0]);
    await asked[1]!.fail();
    await vi.advanceTimersByTimeAsync(2000);
    expect(seqs()).toEqual([0]);
    await asked[2]!.answer([61]);
    expect(seqs()).toEqual([61, 0]);
    acknowledge(written, 62);
  });
});

describe('the reader', () => {
  it('above the end is told how much is new, and typing ends there too', async () => {
    await asked[0]!.answer([1, 2]);
    arrive(3);
    TypingManager.shared.addTyping(ann, 'ann', '安');
    expect(vm.messages.at(-1)?.contentType).toBe(-2);
    expect(vm.read.unreadCount).toBe(0);
    vm.change({ showScrollToBottomBtn: true });
    vm.isNearEnd = false;
    list.scrollToEnd.mockClear();
    TypingManager.shared.removeTyping(ann);
    expect(vm.messages.at(-1)?.messageSeq).toBe(3);
    arrive(4);
    arrive(5);
    expect(list.scrollToEnd).not.toHaveBeenCalled();
    const record = im.conversationManager.findConversation(ann)!;
    expect([vm.read.unreadCount, record.unread]).toEqual([2, 2]);
    vm.read.markSeen([vm.findMessageWithMessageSeq(4)!]);
    expect([vm.read.unreadCount, record.unread]).toEqual([1, 1]);
    vm.read.leave();
    expect(ZRApp.conversationProvider.markConversationUnread).toHaveBeenCalledWith(ann, 1);
  });

  it('who comes back to a hidden page goes on reading at the first message that came meanwhile', async () => {
    await asked[0]!.answer([1, 2]);
    vm.markSeen();
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    list.scrollToEnd.mockClear();
    arrive(3);
    arrive(4);
    expect(list.scrollToEnd).not.toHaveBeenCalled();
    const line = vm.messages.at(-3);
    expect(vm.messages.slice(-4).map(({ messageSeq }) => messageSeq)).toEqual([2, 0, 3, 4]);
    expect(list.scrollToRow.mock.calls).toEqual([[line], [line]]);
    expect(vm.read.unreadCount).toBe(2);
    hidden.mockReturnValue(false);
    vm.markSeen();
    arrive(5);
    expect(list.scrollToEnd).toHaveBeenCalledTimes(1);
    hidden.mockReturnValue(true);
    arrive(6);
    expect(vm.messages.slice(-3).map(({ messageSeq }) => messageSeq)).toEqual([5, 0, 6]);
  });

  it('is reminded only of what is out of sight', async () => {
    await asked[0]!.answer([1]);
    arrive(2);
    const reminder = (messageSeq: number) =>
      Object.assign(new Reminder(), {
        channel: ann,
        messageSeq,
        reminderID: messageSeq,
        version: messageSeq,
      });
    im.provider.syncRemindersCallback = async () => [reminder(1), reminder(2)];
    im.provider.reminderDoneCallback = vi.fn(async () => {});
    await im.reminderManager.sync();
    expect(vm.read.openReminders.map(({ messageSeq }) => messageSeq)).toEqual([1]);
    // Whoever leaves a group first loses its chat.
    im.conversationManager.removeConversation(ann);
    vm.read.leave();
    expect(im.provider.reminderDoneCallback).toHaveBeenCalledWith([2]);
  });

  it('counts messages that were lost as the service does, since another device may have shown them', async () => {
    await asked[0]!.answer(range(1, 30));
    arrive(31);
    const { Conversation } = await import('../../../im/Conversation');
    for (const [seq, unread] of [
      [50, 0],
      [90, 40],
    ]) {
      im.provider.syncConversationsCallback = async () => [
        Object.assign(new Conversation(ann), { unread, lastMessage: stored(seq!) }),
      ];
      await im.conversationManager.sync();
      vm.markSeen();
      expect([vm.read.unreadCount, im.conversationManager.findConversation(ann)?.unread]).toEqual([
        unread,
        unread,
      ]);
    }
    im.provider.syncConversationsCallback = undefined;
  });

  it('who has read on elsewhere has nothing new here, but an old report changes nothing', async () => {
    await asked[0]!.answer([1]);
    arrive(2);
    vm.change({ showScrollToBottomBtn: true });
    vm.isNearEnd = false;
    arrive(3);
    const record = im.conversationManager.findConversation(ann)!;
    const report = (unread: number) => {
      record.unread = unread;
      im.conversationManager.notifyConversationListeners(record, 1);
    };
    report(0);
    expect(vm.read.unreadCount).toBe(0);
    report(7);
    expect([vm.read.unreadCount, record.unread]).toEqual([0, 0]);
    arrive(4);
    expect(record.unread).toBe(1);
  });
});
