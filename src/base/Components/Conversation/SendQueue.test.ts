// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { im } from '../../../im';
import type { MessageTask } from '../../../im/api';
import { Channel } from '../../../im/Channel';
import { Conversation } from '../../../im/Conversation';
import { MessageText } from '../../../im/contents/MessageText';
import { Message } from '../../../im/Message';
import { ImageContent } from '../../Messages/Contents/ImageContent';
import { MessageReasonCode } from '../../Service/Const';
import { clearChat } from '../../Service/clearChat';
import { ZRApp } from '../../Service/ZRApp';
import { KeptMessages } from './KeptMessages';
import { SendQueue } from './SendQueue';

it('sends what another window leaves behind, but not after hours in which that was frozen', () => {
  ZRApp.loginInfo.uid = 'me';
  const goOn = vi.spyOn(im.chatManager, 'goOn').mockImplementation(() => {});
  const queue = new SendQueue();
  // The queue has to listen before the event below: start() is what registers takeOver for
  // messages left behind.
  queue.start();
  const ann = new Channel('ann', 1);
  // Minutes since each message was ready: 1 leaves time to send it, 180 doesn't.
  for (const [clientMsgNo, minutes] of Object.entries({ new: 1, old: 180 })) {
    const message = Object.assign(new Message(), {
      clientMsgNo,
      channel: ann,
      content: new MessageText('a'),
    });
    message.readyAt = Date.now() - minutes * 60_000;
    // Stored through a separate KeptMessages, as another window would do it, so this queue's own
    // map doesn't hold them when takeOver reads the store.
    new KeptMessages().add({ message, reasonCode: MessageReasonCode.reasonUnknown });
  }
  // Browsers fire storage events only in other windows, so the test dispatches one itself. The key
  // begins with the uid set above.
  window.dispatchEvent(new StorageEvent('storage', { key: 'me-left-messages', newValue: 'new,old' }));
  // Since goOn is mocked, "new" never comes back through the message listener, and only "old" gets
  // a row.
  expect(goOn.mock.calls.map(([{ clientMsgNo }]) => clientMsgNo)).toEqual(['new']);
  // It shows as failed.
  expect(queue.rows(ann).map(({ clientMsgNo }) => clientMsgNo)).toEqual(['old']);
});

it('ends the uploads of a chat that is cleared, but not what was written since the user asked for that', async () => {
  const queue = new SendQueue();
  queue.start();
  const bob = new Channel('bob', 1);
  const cancel = vi.fn();
  // start() does nothing, so the uploads never end and both images are still waiting when the chat
  // is cleared.
  im.provider.messageUploadTaskCallback = () => ({ start() {}, cancel }) as object as MessageTask;
  let answer = () => {};
  // The request stays open until answer() is called, which leaves room to send another image in
  // between.
  const clearConversationMessages = () => new Promise<void>((resolve) => (answer = resolve));
  ZRApp.conversationProvider = { clearConversationMessages } as object as typeof ZRApp.conversationProvider;

  im.chatManager.send(new ImageContent(new Blob()), bob);
  const cleared = clearChat(bob);
  const later = im.chatManager.send(new ImageContent(new Blob()), bob);
  // Nothing may be cancelled before the service has answered, as the clearing could still fail.
  expect(cancel).not.toHaveBeenCalled();
  answer();
  await cleared;
  expect(cancel).toHaveBeenCalledOnce();
  // The queue drops only messages whose clientSeq is below the chat's clearedBefore, so the later
  // image keeps its row.
  expect(queue.rows(bob).map(({ message }) => message)).toEqual([later]);
  expect(im.conversationManager.findConversation(bob)?.lastMessage).toBe(later);
});

it('keeps what was taken while its chat was being cleared, also before a file that was not', async () => {
  const carol = new Channel('carol', 1);
  im.provider.messageUploadTaskCallback = () => ({ start() {}, cancel() {} }) as object as MessageTask;
  const text = im.chatManager.send(new MessageText('在吗'), carol);
  im.chatManager.send(new ImageContent(new Blob()), carol);
  const clearConversationMessages = async () => {
    const { clientMsgNo: client_msg_no } = text;
    // The acknowledgement for the text arrives within the clearing request, while the image sent
    // after it is still uploading.
    im.chatManager.answered({ client_msg_no, message_id: '1', message_seq: 1, timestamp: 1, reason: 1 });
  };
  ZRApp.conversationProvider = { clearConversationMessages } as object as typeof ZRApp.conversationProvider;
  // The service still lists the chat with the text as its last message, so the chat must end up
  // with that and not with the image.
  const listed = Object.assign(new Conversation(carol), { lastMessage: text, newestSeq: 1, timestamp: 1 });
  im.provider.syncConversationsCallback = async () => [listed];

  await clearChat(carol);
  expect(im.conversationManager.findConversation(carol)?.lastMessage?.clientMsgNo).toBe(text.clientMsgNo);
});
