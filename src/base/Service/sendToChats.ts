import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import { SendCancelled } from '../../im/Message';
import type { MessageContent } from '../../im/MessageContent';
import { sendSetting } from './sendSetting';
import { tellNotSent } from './tellNotSent';

/** Sends to each chat contents of its own. Rejects with the first refusal, once all have been answered. */
export async function sendToChats(make: () => MessageContent[], channels: Channel[]): Promise<void> {
  const messages = channels.flatMap((channel) =>
    make().map((content) => im.chatManager.send(content, channel, sendSetting(channel))),
  );
  const outcomes = await Promise.allSettled(messages.map(({ acknowledged }) => acknowledged));
  const refusals = outcomes.flatMap((outcome) => (outcome.status === 'rejected' ? [outcome.reason] : []));
  const isSent = refusals.length < outcomes.length;
  // One that was taken back doesn't make a failure of the others.
  const refusal =
    refusals.find((one) => !(one instanceof SendCancelled)) ?? (isSent ? undefined : refusals[0]);
  if (refusal) throw refusal;
}

/** The same for what is forwarded: nobody sees in the open chat that another one didn't take it. */
export function forwardToChats(make: () => MessageContent[], channels: Channel[]): void {
  sendToChats(make, channels).catch((failure) => tellNotSent(failure, '转发失败，请重试'));
}
