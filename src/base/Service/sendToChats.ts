import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import type { MessageContent } from '../../im/MessageContent';
import { sendSetting } from './sendSetting';

/** Sends to each chat a content of its own. Rejects with the first refusal, once all have been answered. */
export async function sendToChats(make: () => MessageContent, channels: Channel[]): Promise<void> {
  const messages = channels.map((channel) => im.chatManager.send(make(), channel, sendSetting(channel)));
  const outcomes = await Promise.allSettled(messages.map(({ acknowledged }) => acknowledged));
  const refused = outcomes.find((outcome) => outcome.status === 'rejected');
  if (refused) throw refused.reason;
}
