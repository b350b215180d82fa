import { im } from '../../../im';
import { MessageStatus } from '../../../im/Message';
import { ChannelTypePerson } from '../../../im/wire';
import type { ConversationWrap } from '../../Service/Model';
import { TypingManager } from '../../Service/TypingManager';
import { everyMinute } from '../../Utils/everyMinute';
import { getTimeStringAutoShort2 } from '../../Utils/timeText';
import { subscribeAvatar } from '../Avatar/avatarSignals';
import { conversationDigestText, peopleInDigest } from './conversationDigestText';
import { onlineTip } from './onlineTip';

/** What a row shows, in plain values. */
export interface RowView {
  name: string;
  /** A sign beside the name. */
  identityIcon?: string;
  identitySize?: { width: string; height: string };
  isTop: boolean;
  isMuted: boolean;
  /** Empty while somebody is online; absent without a mark. */
  online?: string;
  time: string;
  /** Who is writing; empty in a chat with one person. */
  typing?: string;
  hasDraft: boolean;
  /** The message that is shown wasn't sent. */
  hasFailed: boolean;
  reminders: string[];
  digest: string;
  unread: number;
}

export function rowView(conversation: ConversationWrap): RowView {
  const { channel, channelInfo: info, lastMessage, timestamp, remoteExtra, simpleReminders } = conversation;
  if (!info) im.channelManager.needChannelInfo(channel);
  const typing = TypingManager.shared.getTyping(channel);
  return {
    name: info?.orgData.displayName ?? '',
    identityIcon: info?.orgData.identityIcon,
    identitySize: info?.orgData.identitySize,
    isTop: !!info?.top,
    isMuted: !!info?.mute,
    online: info && onlineTip(info),
    time: lastMessage ? getTimeStringAutoShort2(timestamp * 1000, true) : '',
    typing: typing && (channel.channelType === ChannelTypePerson ? '' : typing.fromName),
    hasDraft: !!remoteExtra?.draft,
    hasFailed: !remoteExtra?.draft && lastMessage?.status === MessageStatus.Fail,
    reminders: simpleReminders.map(({ text }) => text),
    // One line of it shows.
    digest: conversationDigestText(conversation).slice(0, 300),
    unread: conversation.unread,
  };
}

/**
 * Follows what a row shows beside its conversation's own record: names, marks, who is writing, the time. Long
 * lists live on this: a row is drawn again only when one of its values has really changed.
 */
export class RowState {
  private view?: RowView;
  private values = '';
  private outdated = true;

  constructor(private readonly conversation: ConversationWrap) {}

  /** The same record until a value changes. */
  readonly read = (): RowView => {
    if (!this.view || this.outdated) {
      this.outdated = false;
      const view = rowView(this.conversation);
      const values = JSON.stringify(view);
      if (values !== this.values) this.view = view;
      this.values = values;
    }
    return this.view!;
  };

  readonly subscribe = (changed: () => void): (() => void) => {
    const { channel } = this.conversation;
    const look = () => {
      this.outdated = true;
      changed();
    };
    const typing = TypingManager.shared;
    const onTyping = (where: typeof channel) => {
      if (where.isEqual(channel)) look();
    };
    typing.addTypingListener(onTyping);
    const stops = [
      everyMinute(look),
      ...[channel, ...peopleInDigest(this.conversation)].map((one) => subscribeAvatar(one, look)),
    ];
    // Something may have changed since the first drawing.
    this.outdated = true;
    return () => {
      typing.removeTypingListener(onTyping);
      for (const stop of stops) stop();
    };
  };
}
