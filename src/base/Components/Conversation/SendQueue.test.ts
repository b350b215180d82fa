// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { MessageText } from '../../../im/contents/MessageText';
import { Message } from '../../../im/Message';
import { MessageReasonCode } from '../../Service/Const';
import { ZRApp } from '../../Service/ZRApp';
import { KeptMessages } from './KeptMessages';
import { SendQueue } from './SendQueue';

it('sends what another window leaves behind, but not after hours in which that was frozen', () => {
  ZRApp.loginInfo.uid = 'me';
  const goOn = vi.spyOn(im.chatManager, 'goOn').mockImplementation(() => {});
  const queue = new SendQueue();
  queue.start();
  const ann = new Channel('ann', 1);
  for (const [clientMsgNo, minutes] of Object.entries({ new: 1, old: 180 })) {
    const message = Object.assign(new Message(), {
      clientMsgNo,
      channel: ann,
      content: new MessageText('a'),
    });
    message.readyAt = Date.now() - minutes * 60_000;
    new KeptMessages().add({ message, reasonCode: MessageReasonCode.reasonUnknown });
  }
  window.dispatchEvent(new StorageEvent('storage', { key: 'me-left-messages', newValue: 'new,old' }));
  expect(goOn.mock.calls.map(([{ clientMsgNo }]) => clientMsgNo)).toEqual(['new']);
  // It shows as failed.
  expect(queue.rows(ann).map(({ clientMsgNo }) => clientMsgNo)).toEqual(['old']);
});
