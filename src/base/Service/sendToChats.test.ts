/*
 * Checks sending against a stubbed `send` whose messages settle only when the test says so. Each
 * call pushes one settling function into `answers`, in the order of the chats, so the indexes run
 * on through the test: 0 and 1 for the first round, 2 and 3 for the second.
 */
import { expect, test, vi } from 'vitest';
import { im } from '../../im';
import { Channel, ChannelInfo } from '../../im/Channel';
import { MessageText } from '../../im/contents/MessageText';
import { Message, SendCancelled, SendRefused } from '../../im/Message';
import { sendToChats } from './sendToChats';

test('each chat gets its message as its settings say, and success is told once all have taken it', async () => {
  const answers: ((failure?: Error) => void)[] = [];
  const send = vi.spyOn(im.chatManager, 'send').mockImplementation(() =>
    Object.assign(new Message(), {
      acknowledged: new Promise<void>((resolve, reject) => {
        answers.push((failure) => (failure ? reject(failure) : resolve()));
      }),
    }),
  );
  const chats = [new Channel('a', 1), new Channel('b', 2)];
  const asksWhoRead = Object.assign(new ChannelInfo(), { channel: chats[1], orgData: { receipt: 1 } });
  im.channelManager.setChannleInfoForCache(asksWhoRead);
  const done = vi.fn();
  const sent = sendToChats(() => [new MessageText('你好')], chats).then(done);
  // Both messages go out before `sendToChats` first waits, so the calls can be read at once.
  expect(send.mock.calls.map(([, , setting]) => setting?.receiptEnabled)).toEqual([false, true]);
  answers[0]();
  await Promise.resolve();
  expect(done).not.toHaveBeenCalled();
  answers[1]();
  await sent;

  const refused = sendToChats(() => [new MessageText('你好')], chats);
  answers[2](new SendRefused(11, '你已被禁言或全员禁言'));
  answers[3]();
  await expect(refused).rejects.toMatchObject({ msg: '你已被禁言或全员禁言' });

  // Taken back in one chat, accepted in the other: 1 refusal among 2 outcomes, so it resolves.
  const halfCleared = sendToChats(() => [new MessageText('你好')], chats);
  answers[4](new SendCancelled(0, ''));
  answers[5]();
  await halfCleared;

  // The cancellation comes first in order, yet the real refusal is what it rejects with.
  const clearedAndRefused = sendToChats(() => [new MessageText('你好')], chats);
  answers[6](new SendCancelled(0, ''));
  answers[7](new SendRefused(11, '你已被禁言或全员禁言'));
  await expect(clearedAndRefused).rejects.toMatchObject({ msg: '你已被禁言或全员禁言' });
});
