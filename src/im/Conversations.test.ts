import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Channel } from './Channel';
import { Conversation, ConversationAction, ConversationExtra, Reminder } from './Conversation';
import { MessageText } from './contents/MessageText';
import { ackOf, FakeService, wire } from './fake/FakeService';
import type { IMClient } from './IMClient';
import { Message, MessageStatus } from './Message';
import { failedAfter } from './mergeConversation';
import { Reason } from './wire';

const ann = new Channel('ann', 1);
const bob = new Channel('bob', 1);
let service: FakeService;
let client: IMClient;
let answer: (conversations: Conversation[]) => void;

/** A conversation as the service lists it. */
function listed(
  channel: Channel,
  seq: number,
  unread: number,
  more: Partial<Conversation> = {},
): Conversation {
  const conversation = Object.assign(new Conversation(channel), { unread, timestamp: 1_000 + seq }, more);
  if (seq > 0) {
    const lastMessage = Object.assign(new Message(), { channel, messageSeq: seq, clientMsgNo: `no-${seq}` });
    lastMessage.content = new MessageText(`text ${seq}`);
    conversation.lastMessage = lastMessage;
  }
  return conversation;
}

function extra(channel: Channel, draft: string, version = 0): ConversationExtra {
  return Object.assign(new ConversationExtra(), { channel, draft, version });
}

const event = (n: number, more = {}) => service.socket.tell({ t: 'event', event: n, message: wire(n, more) });
const settle = () => vi.advanceTimersByTimeAsync(0);
const find = (channel = ann) => client.conversationManager.findConversation(channel)!;

/** Starts a sync whose answer the test gives later, and waits until it is on its way. */
async function ask(): Promise<Promise<Conversation[]>[]> {
  const sync = client.conversationManager.sync();
  await settle();
  return [sync];
}

async function syncWith(...conversations: Conversation[]): Promise<void> {
  const [sync] = await ask();
  answer(conversations);
  await sync;
}

beforeEach(() => {
  vi.useFakeTimers();
  service = new FakeService();
  client = service.connectedClient();
  client.provider.syncConversationsCallback = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
});
afterEach(() => {
  client.connectManager.disconnect();
  vi.useRealTimers();
});

describe('a message', () => {
  it.each([
    ['of somebody else', {}, 1],
    ['without a red dot', { header: { red_dot: 0, no_persist: 0 } }, 0],
    ['of the user from another device', { from_uid: 'me' }, 0],
  ])('%s counts as unread: %#', (_, more, unread) => {
    event(5, more);
    expect(find()).toMatchObject({ unread, timestamp: 1_005, newestSeq: 5 });
  });

  it('in the open chat is left to its view', () => {
    event(1);
    client.conversationManager.openConversation = find();
    event(2);
    expect(find()).toMatchObject({ unread: 1, newestSeq: 2 });
  });

  it.each([
    ['of a silent type', { payload: { type: 9994 } }],
    ['that is not kept', { header: { red_dot: 1, no_persist: 1 } }],
  ])('%s leaves no trace', (_, more) => {
    client.registerSilentContentTypes([9994]);
    event(1, more);
    expect(find()).toBeUndefined();
  });

  it('brings a removed conversation back as the same record', () => {
    const actions: ConversationAction[] = [];
    client.conversationManager.addConversationListener((_, action) => actions.push(action));
    event(1);
    const record = find();
    client.conversationManager.removeConversation(ann);
    expect(client.conversationManager.conversations).toEqual([]);
    event(2);
    expect(find()).toBe(record);
    expect(record.unread).toBe(1);
    const { add, remove } = ConversationAction;
    expect(actions).toEqual([add, remove, add]);
  });
});

describe('own messages', () => {
  it('become the last one at once, and again when the answer puts them behind a later one', () => {
    const message = client.chatManager.send(new MessageText('mine'), ann);
    expect(find().lastMessage).toBe(message);
    event(7);
    expect(find().lastMessage).not.toBe(message);
    service.socket.tell(ackOf(service.socket.sent[0]!, 8));
    expect(find()).toMatchObject({ lastMessage: message, newestSeq: 8, timestamp: 5_000 });
  });

  it('that failed stay the last ones until somebody writes a later one', async () => {
    const message = client.chatManager.send(new MessageText('mine'), ann);
    service.socket.tell(ackOf(service.socket.sent[0]!, 0, { message_seq: 0, reason: Reason.notAllowSend }));
    // What was missed comes late.
    event(7);
    await syncWith(listed(ann, 8, 0));
    expect(find()).toMatchObject({ lastMessage: message, newestSeq: 8 });
    event(9, { timestamp: message.timestamp });
    expect(find().lastMessage?.messageSeq).toBe(9);
  });
});

it.each([
  ['what it was written after, with a clock that was put back', { messageSeq: 5, timestamp: 9_000 }, true],
  ['what came before it', { messageSeq: 6, timestamp: 999 }, true],
  ['what came in the same second', { messageSeq: 6, timestamp: 1_000 }, false],
  ['one that failed earlier, with a clock that was ahead', { timestamp: 9_000, clientSeq: 1 }, true],
  ['one that is on its way since', { timestamp: 1_000, clientSeq: 3 }, false],
])('a message that failed stands below %s: %o', (_, other, expected) => {
  const own = { status: MessageStatus.Fail, writtenAfter: 5, timestamp: 1_000, clientSeq: 2 };
  expect(failedAfter(Object.assign(new Message(), own), Object.assign(new Message(), other))).toBe(expected);
});

describe('a sync of the list', () => {
  it('keeps records and their last messages, and drops what the service no longer lists', async () => {
    await syncWith(listed(ann, 3, 2), listed(bob, 1, 0));
    const [record, message] = [find(), find().lastMessage!];
    expect(client.conversationManager.conversations.map(({ channel }) => channel)).toEqual([ann, bob]);
    const revoked = listed(ann, 3, 0);
    revoked.lastMessage!.remoteExtra.revoke = true;
    await syncWith(revoked);
    expect(find()).toBe(record);
    expect(record).toMatchObject({ unread: 0, lastMessage: message });
    expect(message.remoteExtra.revoke).toBe(true);
    expect(find(bob)).toBeUndefined();
  });

  it('counts nothing twice and loses nothing, whichever came first', async () => {
    event(1);
    const [sync] = await ask();
    event(2);
    event(3);
    // Put together after the second message, before the third.
    answer([listed(ann, 2, 2)]);
    await sync;
    expect(find()).toMatchObject({ unread: 3, newestSeq: 3 });
    await syncWith(listed(ann, 5, 5));
    const heard: Message[] = [];
    client.chatManager.addMessageListener((message) => heard.push(message));
    event(4);
    event(5);
    event(6);
    expect(find()).toMatchObject({ unread: 6, newestSeq: 6 });
    expect(heard.map(({ messageSeq }) => messageSeq)).toEqual([4, 5, 6]);
  });

  it('is asked for after all that was missed has been handled', async () => {
    event(1);
    service.socket.onclose?.();
    await vi.advanceTimersByTimeAsync(1_000);
    const ask = vi.spyOn(client.provider, 'syncConversationsCallback');
    service.socket.alive = false;
    service.socket.admit({ event: 2 });
    const both = [client.conversationManager.sync(), client.conversationManager.sync()];
    await settle();
    expect(ask).not.toHaveBeenCalled();
    event(2);
    service.socket.tell({ t: 'pong' });
    await settle();
    expect(ask).toHaveBeenCalledTimes(1);
    answer([listed(ann, 2, 2)]);
    await Promise.all(both);
    expect(find().unread).toBe(2);
  });

  it.each([
    [
      'a count that was cleared meanwhile',
      () => {
        find().unread = 0;
      },
      { unread: 0 },
    ],
    [
      'the count of the open chat',
      () => {
        client.conversationManager.openConversation = find();
      },
      { unread: 1 },
    ],
    [
      'a message on its way',
      () => {
        client.chatManager.send(new MessageText('mine'), ann);
      },
      {
        lastMessage: expect.objectContaining({ fromUID: 'me' }),
      },
    ],
  ])('leaves %s alone', async (_, change, expected) => {
    event(1);
    const [sync] = await ask();
    change();
    answer([listed(ann, 1, 9)]);
    await sync;
    expect(find()).toMatchObject(expected);
  });

  it('keeps a conversation that has only just begun, or whose only message is still on its way', async () => {
    client.chatManager.send(new MessageText('hello'), bob);
    const [sync] = await ask();
    event(1);
    answer([]);
    await sync;
    expect(client.conversationManager.conversations).toHaveLength(2);
  });
});

describe('extras', () => {
  const draft = (channel = ann) => client.conversationManager.getExtra(channel)?.draft;

  it('are kept before a conversation exists and belong to it afterwards', () => {
    client.conversationManager.setExtra(extra(ann, 'half a'));
    event(1);
    expect(find().remoteExtra?.draft).toBe('half a');
  });

  it('written here win over an older answer, during the save and after it', async () => {
    await syncWith(listed(ann, 1, 0, { remoteExtra: extra(ann, 'old', 3) }));
    const heard = vi.fn();
    client.conversationManager.addConversationListener(heard);
    let saved = () => {};
    const saving = new Promise<void>((resolve) => {
      saved = resolve;
    });
    client.conversationManager.setExtra(extra(ann, 'new'), saving);
    expect(heard).toHaveBeenCalledTimes(1);
    const [sync] = await ask();
    saved();
    await settle();
    answer([listed(ann, 1, 0, { remoteExtra: extra(ann, 'old', 4) })]);
    await sync;
    expect(draft()).toBe('new');
    await syncWith(listed(ann, 1, 0, { remoteExtra: extra(ann, 'from the phone', 5) }));
    expect(draft()).toBe('from the phone');
  });

  it('written while an older one is being saved outlive the end of that', async () => {
    const { conversationManager } = client;
    let saved = () => {};
    const saving = new Promise<void>((resolve) => {
      saved = resolve;
    });
    conversationManager.setExtra(extra(ann, 'half'), saving);
    conversationManager.setExtra(extra(ann, 'half a'), new Promise(() => {}));
    saved();
    await settle();
    await syncWith(listed(ann, 1, 0, { remoteExtra: extra(ann, 'half', 4) }));
    expect(draft()).toBe('half a');
  });

  it('stay when they could not be saved', async () => {
    await syncWith(listed(ann, 1, 0, { remoteExtra: extra(ann, 'old', 3) }));
    client.conversationManager.setExtra(extra(ann, 'new'), Promise.reject(new Error('offline')));
    await settle();
    await syncWith(listed(ann, 1, 0, { remoteExtra: extra(ann, 'old', 3) }));
    expect(draft()).toBe('new');
  });

  it('are synced from the newest known version on', async () => {
    const hook = vi.fn(async () => [extra(bob, 'b', 8)]);
    client.provider.syncConversationExtrasCallback = hook;
    await client.conversationManager.syncExtra();
    await client.conversationManager.syncExtra();
    expect(hook.mock.calls).toEqual([[0], [8]]);
    expect(draft(bob)).toBe('b');
  });
});

describe('reminders', () => {
  const reminder = (reminderID: number, version: number, more = {}) =>
    Object.assign(new Reminder(), { channel: ann, reminderID, version, messageSeq: 1 }, more);

  it('are synced after the list, attached, and gone when reported as done', async () => {
    const answers = [[reminder(1, 1), reminder(2, 2), reminder(3, 3, { channel: bob })], [reminder(2, 4)]];
    const hook = vi.fn(async (_version: number) => answers.shift() ?? []);
    client.provider.syncRemindersCallback = hook;
    await syncWith(listed(ann, 1, 0));
    await settle();
    expect(find().reminders.map(({ reminderID }) => reminderID)).toEqual([1, 2]);
    event(1, { channel_id: 'bob' });
    expect(find(bob).reminders).toHaveLength(1);

    // Seen, and then changed by the service before it was reported.
    const [, seen] = find().reminders;
    seen!.done = true;
    await client.reminderManager.sync();
    expect(hook).toHaveBeenLastCalledWith(3);
    expect(seen).toMatchObject({ done: true, version: 4 });

    client.provider.reminderDoneCallback = vi.fn(async () => {});
    await client.reminderManager.done([2]);
    expect(find().reminders.map(({ reminderID }) => reminderID)).toEqual([1]);
  });

  it('are asked for again when they could not be had', async () => {
    const hook = vi.fn(async () => [reminder(1, 1)]).mockRejectedValueOnce(new Error('offline'));
    client.provider.syncRemindersCallback = hook;
    await syncWith(listed(ann, 1, 0));
    await vi.advanceTimersByTimeAsync(60_000);
    expect(find().reminders).toHaveLength(1);
    expect(hook).toHaveBeenCalledTimes(2);
  });

  it('stay marked when the report fails', async () => {
    client.provider.syncRemindersCallback = async () => [reminder(1, 1)];
    await syncWith(listed(ann, 1, 0));
    await settle();
    client.provider.reminderDoneCallback = async () => {
      throw new Error('offline');
    };
    await expect(client.reminderManager.done([1])).rejects.toThrow('offline');
    expect(find().reminders).toEqual([expect.objectContaining({ done: true })]);
  });
});
