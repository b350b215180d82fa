/*
 * Makes a friend's card and sends it to the chats that the user picks. The chooser hands the
 * picked channels to shareCard, which sends and reports the outcome in a toast.
 */
import { toast } from '../../base/Components/Look/toast';
import { Card } from '../../base/Messages/Contents/Card';
import type { Contacts } from '../../base/Service/DataSource/Contacts';
import { sendToChats } from '../../base/Service/sendToChats';
import { tellNotSent } from '../../base/Service/tellNotSent';
import { ZRApp } from '../../base/Service/ZRApp';
import type { Channel } from '../../im/Channel';

/**
 * Takes three fields and no more, so the remark isn't copied from the contact.
 */
export function cardOf({ uid, name, vercode }: Contacts): Card {
  return Object.assign(new Card(), { uid, name, vercode });
}

/** Asks to whom the friend's card shall go, and sends it. */
export function askToShareCard(contact: Contacts): void {
  ZRApp.shared.baseContext?.showConversationSelect((channels) => shareCard(contact, channels), '分享名片');
}

async function shareCard(contact: Contacts, channels: Channel[]): Promise<void> {
  // Without a chat there is nothing to send, and no success to report.
  if (!channels.length) return;
  try {
    await sendToChats(() => [cardOf(contact)], channels);
    toast.success('分享成功！');
  } catch (failure) {
    tellNotSent(failure, '分享失败，请重试');
  }
}
