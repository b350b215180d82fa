/*
 * Tests sending, uploading and listening through a client that is connected to a fake service. The
 * tests read what the client wrote from the fake socket and answer through it with
 * acknowledgements or events. Time is faked, so waits of minutes pass at once and reconnects
 * happen on demand. Most checks compare three things: the message record, its promises and the
 * acknowledgements that listeners heard.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { MessageTask, TaskStatus } from './api';
import { Channel } from './Channel';
import { MessageText } from './contents/MessageText';
import { ackOf, command, FakeService, wire } from './fake/FakeService';
import type { IMClient } from './IMClient';
import { type Message, MessageStatus, type SendAck, SendCancelled } from './Message';
import { MediaMessageContent } from './MessageContent';
import { Reason } from './wire';

/**
 * The smallest content that needs an upload. The address is read when the content is encoded, so a
 * payload shows whether that happened before or after the upload.
 */
class Picture extends MediaMessageContent {
  get contentType() {
    return 2;
  }
  override encodeJSON() {
    return { url: this.remoteUrl };
  }
}

const ann = new Channel('ann', 1);
let service: FakeService;
let client: IMClient;
let acks: SendAck[];

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  service = new FakeService();
  client = service.connectedClient();
  acks = [];
  client.chatManager.addMessageStatusListener((ack) => acks.push(ack));
});
afterEach(() => {
  // Disconnects while the fake timers are still in place, before the real ones return.
  client.connectManager.disconnect();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Drops the line, lets the client's pause before a new attempt pass and admits the new connection.
 * Afterwards service.socket is another socket with an empty list of sent messages, so it must be
 * read anew.
 */
const reconnect = async () => {
  service.socket.onclose?.();
  await vi.advanceTimersByTimeAsync(1_000);
  service.socket.admit();
};

describe('sending', () => {
  it('hands the waiting record to the listeners, but sends what was written', () => {
    const heard: Message[] = [];
    client.chatManager.addMessageListener((message) => {
      heard.push(message);
      // Changes the content while send is still running. The payload below still says "damn", so
      // it was encoded before the listeners were called.
      (message.content as MessageText).text = '***';
    });
    const message = client.chatManager.send(new MessageText('damn'), ann);
    expect(heard).toEqual([message]);
    expect(message).toMatchObject({
      status: MessageStatus.Wait,
      messageSeq: 0,
      messageID: '',
      fromUID: 'me',
    });
    expect(service.socket.sent[0]!.payload).toEqual({ type: 1, content: 'damn' });
  });

  it('writes the acknowledgement into the record before anybody hears of it', async () => {
    const message = client.chatManager.send(new MessageText('hi'), ann);
    const seen: unknown[] = [];
    // Copies the record at the moment of hearing. The record itself changes later, so keeping a
    // reference would hide a listener that was told too early.
    client.chatManager.addMessageStatusListener(() => seen.push({ ...message }));
    service.socket.tell(ackOf(service.socket.sent[0]!, 9));
    await message.acknowledged;
    // The id is a string because it exceeds the integers that a number holds exactly; as a number
    // its last digits would be lost.
    const outcome = { messageID: '1800000000000000009', messageSeq: 9, status: MessageStatus.Normal };
    expect(seen).toEqual([expect.objectContaining({ ...outcome, timestamp: 5_000 })]);
    expect(acks).toEqual([{ message, reasonCode: 1 }]);
  });

  it('repeats what is unanswered after a reconnect, in order, and counts an answer once', async () => {
    const messages = ['a', 'b', 'c'].map((text) => client.chatManager.send(new MessageText(text), ann));
    service.socket.tell(ackOf(service.socket.sent[0]!, 1));
    await reconnect();
    const again = service.socket.sent;
    // "a" was answered before the line broke, so it isn't repeated.
    expect(again.map(({ payload }) => payload.content)).toEqual(['b', 'c']);
    // "b" had arrived: it comes back among what was missed, before the answer to its repetition.
    const stored = { client_msg_no: again[0]!.client_msg_no, from_uid: 'me' };
    service.socket.tell({ t: 'event', event: 1, message: wire(2, stored) });
    service.socket.tell(ackOf(again[0]!, 2));
    service.socket.tell(ackOf(again[1]!, 3));
    expect(messages.map(({ messageSeq }) => messageSeq)).toEqual([1, 2, 3]);
    // The stored copy already settled "b", so the answer to its repetition adds no fourth
    // acknowledgement.
    expect(acks).toHaveLength(3);
  });

  it('never hands on an own message a second time', async () => {
    const heard = vi.fn();
    client.chatManager.addMessageListener(heard);
    const { clientMsgNo } = client.chatManager.send(new MessageText('a'), ann);
    service.socket.tell(ackOf(service.socket.sent[0]!, 1));
    await reconnect();
    const own = { client_msg_no: clientMsgNo, from_uid: 'me' };
    service.socket.tell({ t: 'event', event: 1, message: wire(1, own) });
    // The same user's other device.
    service.socket.tell({ t: 'event', event: 2, message: wire(2, { from_uid: 'me' }) });
    // One call is for the message when it was sent and one for the message from the other device.
    // The returned copy with the known client number adds none.
    expect(heard).toHaveBeenCalledTimes(2);
    expect(client.conversationManager.getAllUnreadCount()).toBe(0);
  });

  it('gives up after two minutes without an answer, for good', async () => {
    const message = client.chatManager.send(new MessageText('a'), ann);
    // The expectation is attached before time moves on, so the rejection already has a handler
    // when it comes.
    const refusal = expect(message.acknowledged).rejects.toMatchObject({ reasonCode: Reason.unknown });
    await vi.advanceTimersByTimeAsync(119_000);
    expect(message.status).toBe(MessageStatus.Wait);
    // 119 seconds plus this one make the two minutes.
    await vi.advanceTimersByTimeAsync(1_000);
    await refusal;
    expect(message.status).toBe(MessageStatus.Fail);
    expect(acks).toEqual([{ message, reasonCode: Reason.unknown }]);
    await reconnect();
    // A message that was given up isn't sent with the next line, unlike one that still waits.
    expect(service.socket.sent).toEqual([]);
    // The service had it after all.
    const stored = { client_msg_no: message.clientMsgNo, from_uid: 'me' };
    // The record is still found by its client number, so late proof from the service turns the
    // failure into success.
    service.socket.tell({ t: 'event', event: 1, message: wire(4, stored) });
    expect(message).toMatchObject({ status: MessageStatus.Normal, messageSeq: 4 });
  });

  it.each([
    [9, MessageStatus.Wait, ['a']],
    [10, MessageStatus.Fail, []],
  ])('without a line waits for it, after %d minutes with status %s', async (minutes, status, sent) => {
    // The callback never hands over an address, so no new line can open until it is replaced
    // below.
    client.provider.connectAddrCallback = () => {};
    service.socket.onclose?.();
    const message = client.chatManager.send(new MessageText('a'), ann);
    await vi.advanceTimersByTimeAsync(minutes * 60_000);
    expect(message.status).toBe(status);
    client.provider.connectAddrCallback = (callback) => callback('ws://service');
    service.networkBack();
    service.socket.admit();
    expect(service.socket.sent.map(({ payload }) => payload.content)).toEqual(sent);
    // The time for an answer begins with the line.
    await vi.advanceTimersByTimeAsync(119_000);
    expect(message.status).toBe(status);
  });

  it('lets what was written just before the computer slept leave with the new line', async () => {
    const message = client.chatManager.send(new MessageText('a'), ann);
    // The timers stand still meanwhile, and the line seems open afterwards.
    vi.setSystemTime(Date.now() + 300_000);
    // The same 120 seconds end in failure when the clock hasn't jumped. Here the message keeps
    // waiting for a new line.
    await vi.advanceTimersByTimeAsync(120_000);
    expect(message.status).toBe(MessageStatus.Wait);
    await reconnect();
    expect(service.socket.sent.map(({ payload }) => payload.content)).toEqual(['a']);
  });

  it('repeats a refused message as it was written, under its own number', async () => {
    const message = client.chatManager.send(new MessageText('damn'), ann);
    const [first] = service.socket.sent;
    service.socket.tell(ackOf(first!, 0, { message_id: '', message_seq: 0, reason: Reason.notAllowSend }));
    // Changed after the refusal, to show that the repetition uses the payload as first written and
    // not the present content.
    (message.content as MessageText).text = '***';
    const heard: Message[] = [];
    client.chatManager.addMessageListener((one) => heard.push(one));
    client.chatManager.resend(message);
    // The second call comes while the first repetition is under way and has no effect: one message
    // is sent and the listener hears it once.
    client.chatManager.resend(message);
    const again = service.socket.sent.slice(1);
    // Everything equals the first attempt, including the client number by which the service can
    // recognize it. Just the client sequence may differ.
    expect(again).toEqual([{ ...first, client_seq: expect.any(Number) }]);
    expect(heard).toEqual([message]);
    service.socket.tell(ackOf(again[0]!, 3));
    // Read after resending: the first attempt was refused, so the record must offer a new promise
    // for this one.
    await message.acknowledged;
    expect(message).toMatchObject({ status: MessageStatus.Normal, messageSeq: 3 });
  });

  it('sends nothing again that was cancelled', async () => {
    const texts = ['a', 'b'].map((text) => client.chatManager.send(new MessageText(text), ann));
    client.chatManager.cancel(texts[0]!);
    expect(texts[0]!.status).toBe(MessageStatus.Fail);
    // A distinct type of error lets callers tell their own cancelling from a refusal.
    await expect(texts[0]!.acknowledged).rejects.toBeInstanceOf(SendCancelled);
    await reconnect();
    // Both texts had gone out on the old line without an answer. Cancelling takes "a" out of what
    // is repeated.
    expect(service.socket.sent.map(({ payload }) => payload.content)).toEqual(['b']);
  });

  it('rejects with the reason of a refusal', async () => {
    const message = client.chatManager.send(new MessageText('a'), ann);
    const refused = { message_id: '', message_seq: 0, reason: Reason.notAllowSend };
    service.socket.tell(ackOf(service.socket.sent[0]!, 0, refused));
    await expect(message.acknowledged).rejects.toMatchObject({
      reasonCode: 11,
      msg: '你们还不是好友，或一方已将另一方加入黑名单',
    });
    expect(message.status).toBe(MessageStatus.Fail);
  });

  it('refuses by itself what would end the connection', async () => {
    // The character takes three bytes in UTF-8, so the text alone is 1,200,000 bytes long. The
    // call still returns a waiting record; the refusal arrives through the promise.
    const message = client.chatManager.send(new MessageText('长'.repeat(400_000)), ann);
    expect(message.status).toBe(MessageStatus.Wait);
    await expect(message.acknowledged).rejects.toMatchObject({ reasonCode: Reason.payloadError });
    expect(service.socket.sent).toEqual([]);
  });

  it('never repeats a client sequence, even after the page was loaded again', async () => {
    const first = client.chatManager.send(new MessageText('a'), ann).clientSeq;
    const second = client.chatManager.send(new MessageText('b'), ann).clientSeq;
    expect(second).toBeGreaterThan(first);
    // The module loaded below starts without its former state, as after a reload of the page. A
    // counter kept in memory alone would begin again.
    vi.resetModules();
    vi.advanceTimersByTime(1);
    const { nextClientSeq } = await import('./numbers');
    const later = nextClientSeq();
    expect(later).toBeGreaterThan(second);
    // Above the safe range neighbouring numbers merge, and two messages could share a sequence.
    expect(Number.isSafeInteger(later)).toBe(true);
  });

  it('is dated by the service’s clock', async () => {
    // The service's clock is an hour behind the local one, so the timestamp shows which of the two
    // was used. It is in whole seconds, while the clock counts milliseconds.
    const time = Date.now() - 3_600_000;
    service.socket.onclose?.();
    await vi.advanceTimersByTimeAsync(1_000);
    service.socket.admit({ time });
    expect(client.chatManager.send(new MessageText('a'), ann).timestamp).toBe(Math.floor(time / 1000));
  });
});

describe('sending a file', () => {
  let task: MessageTask;
  // The status must be set first, because update takes no argument and can report just what the
  // task holds then.
  const end = (status: TaskStatus) => {
    task.status = status;
    task.update();
  };

  beforeEach(() => {
    client.provider.messageUploadTaskCallback = (message) => {
      task = new (class extends MessageTask {
        /**
         * Starting does nothing, so an upload stays open until the test ends it.
         */
        start() {}
        suspend() {}
        resume() {}
        cancel() {
          // Cancelling reports its own end, so the client hears of it in the same way as of a
          // success or a failure.
          end(TaskStatus.cancel);
        }
        progress() {
          return 0;
        }
      })(message);
      return task;
    };
  });

  it('uploads first, and lets later texts go ahead', async () => {
    const picture = new Picture();
    const message = client.chatManager.send(picture, ann);
    client.chatManager.send(new MessageText('a'), ann);
    // Set before the upload ends, since the payload is written after that and must contain the
    // address.
    picture.remoteUrl = 'file/1.png';
    end(TaskStatus.success);
    await message.uploaded;
    // The text was sent after the picture but leaves first, as it needn't wait for the upload.
    expect(service.socket.sent.map(({ payload }) => payload)).toEqual([
      { type: 1, content: 'a' },
      { type: 2, url: 'file/1.png' },
    ]);
  });

  it.each([TaskStatus.fail, TaskStatus.cancel])(
    'sends nothing when the upload ends with %s',
    async (status) => {
      const message = client.chatManager.send(new Picture(), ann);
      end(status);
      // This promise resolves even when the upload failed; the failure shows in the
      // acknowledgement and the status.
      await message.uploaded;
      await expect(message.acknowledged).rejects.toMatchObject({ reasonCode: Reason.unknown });
      expect(message.status).toBe(MessageStatus.Fail);
      expect(service.socket.sent).toEqual([]);
    },
  );

  it('sends nothing when it is cancelled during the upload', async () => {
    const message = client.chatManager.send(new Picture(), ann);
    client.chatManager.cancel(message);
    // At once: whoever deletes it then names another last message of its chat, which must stay that.
    expect(message.status).toBe(MessageStatus.Fail);
    await message.uploaded;
    expect(service.socket.sent).toEqual([]);
  });

  it('uploads nothing that is on the service already', () => {
    const picture = new Picture();
    picture.remoteUrl = 'file/2.png';
    client.chatManager.send(picture, ann);
    // Checked without ending an upload or waiting: with an address present the message leaves
    // during the call to send.
    expect(service.socket.sent[0]!.payload).toEqual({ type: 2, url: 'file/2.png' });
  });
});

describe('listeners', () => {
  // The same number serves as the number of the event and as the seed of its message, so
  // successive calls need different ones.
  const event = (n: number, more = {}) =>
    service.socket.tell({ t: 'event', event: n, message: wire(n, more) });

  it('hear a message after its conversation has changed, in the order of their registration', () => {
    const calls: string[] = [];
    client.chatManager.addMessageListener(() => calls.push('first'));
    client.conversationManager.addConversationListener(({ unread }) => calls.push(`conversation ${unread}`));
    client.chatManager.addMessageListener(() => calls.push('second'));
    event(1);
    // The conversation listener was registered between the other two and still comes first.
    // Message listeners can therefore rely on an up-to-date unread count.
    expect(calls).toEqual(['conversation 1', 'first', 'second']);
  });

  it('may fail, or remove themselves and others', () => {
    const calls: string[] = [];
    const third = () => calls.push('third');
    const once = () => {
      calls.push('once');
      client.chatManager.removeMessageListener(once);
      client.chatManager.removeMessageListener(third);
    };
    // The error must not keep the later listeners from being called.
    client.chatManager.addMessageListener(() => {
      throw new Error('mine');
    });
    client.chatManager.addMessageListener(once);
    client.chatManager.addMessageListener(third);
    client.chatManager.addMessageListener(() => calls.push('last'));
    event(1);
    event(2);
    // In the first event "third" is removed before its turn and stays silent, while "last" isn't
    // skipped although the list shrank. The second event reaches "last" alone, besides the
    // listener that throws.
    expect(calls).toEqual(['once', 'last', 'last']);
  });

  it('of messages never hear commands', () => {
    const heard = vi.fn();
    client.chatManager.addMessageListener(heard);
    event(1, command('typing'));
    expect(heard).not.toHaveBeenCalled();
    // A command doesn't create a conversation either, so it can't appear as a last message or
    // count as unread.
    expect(client.conversationManager.conversations).toEqual([]);
  });
});
