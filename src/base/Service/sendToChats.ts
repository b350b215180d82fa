import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import type { MessageContent } from '../../im/MessageContent';
import { toast } from '../Components/Look/toast';
import { failureMessage } from '../Utils/Failure';
import { sendSetting } from './sendSetting';

/** Sends to each chat contents of its own. Rejects with the first refusal, once all have been answered. */
export async function sendToChats(make: () => MessageContent[], channels: Channel[]): Promise<void> {
  const messages = channels.flatMap((channel) =>
    make().map((content) => im.chatManager.send(content, channel, sendSetting(channel))),
  );
  const outcomes = await Promise.allSettled(messages.map(({ acknowledged }) => acknowledged));
  const refused = outcomes.find((outcome) => outcome.status === 'rejected');
  if (refused) throw refused.reason;
}

/** The same for what is forwarded: nobody sees in the open chat that another one didn't take it. */
export function forwardToChats(make: () => MessageContent[], channels: Channel[]): void {
  sendToChats(make, channels).catch((failure) => toast.error(failureMessage(failure, '转发失败，请重试')));
}
