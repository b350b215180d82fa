import { im } from '../../im';
import { Channel } from '../../im/Channel';
import { isSystemContentType } from '../../im/contents/SystemContent';
import type { Message } from '../../im/Message';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { formatConversationDigest } from '../Utils/conversationDigest';
import { hidesContent } from './ChatPwdLock';
import { ProhibitwordsService } from './ProhibitwordsService';
import { showWindow } from './shellBridge';
import { hasUnsent } from './unsent';
import { ZRApp } from './ZRApp';

const SHOWN_MS = 5000;

/** Desktop notifications of new messages, one at a time. */
export class Notifications {
  private shown?: Notification;
  private timer?: ReturnType<typeof setTimeout>;
  /** Follows the user's answer by itself. */
  private permission?: PermissionStatus;

  constructor() {
    navigator.permissions?.query({ name: 'notifications' }).then(
      (permission) => {
        this.permission = permission;
      },
      () => {
        // Then the browser is asked each time.
      },
    );
  }

  /** Whether the message may call for the user's attention at all, by sound or notification. */
  allowNotify({ contentType, fromUID }: Message): boolean {
    return (
      !ZRApp.shared.notificationIsClose &&
      !isSystemContentType(contentType) &&
      fromUID !== ZRApp.loginInfo.uid
    );
  }

  /** Who wrote, in a group, and what. */
  textOf({ channel, content, fromUID }: Message): string {
    if (hidesContent(channel)) return '收到一条新消息';
    const inGroup = channel.channelType === ChannelTypeGroup;
    const sender = inGroup ? displayName(new Channel(fromUID, ChannelTypePerson)) : '';
    // The chat masks its texts only when it shows them, which is later.
    return ProhibitwordsService.shared.filter(formatConversationDigest(content, sender));
  }

  /** Shows the text in place of the notification before it, unless the chat or the message asks for silence. */
  send({ channel, header }: Message, text: string): void {
    const isMuted = im.channelManager.getChannelInfo(channel)?.mute;
    if (isMuted || !header.reddot || header.noPersist || !text || !this.isPermitted()) return;

    this.close();
    const notification = new Notification(displayName(channel) || '通知', {
      body: text,
      icon: ZRApp.shared.avatarChannel(channel),
      lang: 'zh-CN',
      tag: 'message',
    });
    notification.onshow = () => console.log('显示通知');
    notification.onclose = () => console.log('通知关闭');
    notification.onclick = () => {
      notification.close();
      showWindow(true);
      // Another page would close the dialog in which somebody is writing; the message stays unread in the list.
      if (!hasUnsent()) ZRApp.endpoints.showConversation(channel);
    };
    this.shown = notification;
    this.timer = setTimeout(() => this.close(), SHOWN_MS);
  }

  /** `Notification.permission` makes the page wait for the browser, which many messages a second would feel. */
  private isPermitted(): boolean {
    if (this.permission) return this.permission.state === 'granted';
    return 'Notification' in window && Notification.permission === 'granted';
  }

  private close(): void {
    clearTimeout(this.timer);
    this.shown?.close();
    this.shown = undefined;
  }
}

function displayName(channel: Channel): string {
  return im.channelManager.getChannelInfo(channel)?.orgData.displayName ?? '';
}
