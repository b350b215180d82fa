/*
 * Keeps a timed note of one typist per channel key and builds a message from it on request.
 * addTyping() starts or prolongs the note, and its timer ends in removeTyping(), so expiry and
 * explicit removal reach the listeners by the same path.
 */
import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import { Listeners } from '../../im/Listeners';
import { Message } from '../../im/Message';
import { TypingContent } from './TypingContent';
import { ZRApp } from './ZRApp';

const typingMs = 8000;

export type TypingListener = (channel: Channel, typing: boolean) => void;

/** Someone is typing, until `timeout` runs or the next word of it comes. */
export class Typing {
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    readonly fromUID: string,
    readonly fromName: string,
    private readonly timeout: () => void,
  ) {}

  start(): void {
    this.timer = setTimeout(this.timeout, typingMs);
  }

  restart(): void {
    // Without the stop the older timer would still run and end the row early.
    this.stop();
    this.start();
  }

  stop(): void {
    clearTimeout(this.timer);
  }
}

/** Who types where: at most one person a channel. */
export class TypingManager {
  static readonly shared = new TypingManager();

  private readonly typingMap = new Map<string, Typing>();
  private readonly typingListeners = new Listeners<Parameters<TypingListener>>();

  addTyping(channel: Channel, uid: string, name: string): void {
    if (uid === ZRApp.loginInfo.uid) return;
    const running = this.getTyping(channel);
    // The first typist is kept: a word from u2 at 7 s only moves u1's end to 15 s, and listeners
    // hear nothing.
    if (running) {
      running.restart();
      return;
    }
    const typing = new Typing(uid, name, () => this.removeTyping(channel));
    this.typingMap.set(channel.getChannelKey(), typing);
    typing.start();
    this.notifyTypingListener(channel, true);
  }

  removeTyping(channel: Channel): void {
    // A timer left running would later remove the channel's next typist. Listeners are told false
    // even if nobody was typing.
    this.getTyping(channel)?.stop();
    this.typingMap.delete(channel.getChannelKey());
    this.notifyTypingListener(channel, false);
  }

  getTyping(channel: Channel): Typing | undefined {
    return this.typingMap.get(channel.getChannelKey());
  }

  hasTyping(channel: Channel): boolean {
    return this.typingMap.has(channel.getChannelKey());
  }

  /** The record behind the typing row of the message list. */
  getFakeTypingMessage(channel: Channel): Message | undefined {
    const typing = this.getTyping(channel);
    if (!typing) return undefined;
    const message = new Message();
    message.channel = channel;
    message.timestamp = im.connectManager.now() / 1000;
    message.fromUID = typing.fromUID;
    message.content = new TypingContent(typing.fromUID, typing.fromName);
    // With the typist's uid as its number, the row keeps one identity though each call makes a new
    // message.
    message.clientMsgNo = typing.fromUID;
    return message;
  }

  addTypingListener(listener: TypingListener): void {
    this.typingListeners.add(listener);
  }

  removeTypingListener(listener: TypingListener): void {
    this.typingListeners.remove(listener);
  }

  notifyTypingListener(channel: Channel, typing: boolean): void {
    this.typingListeners.tell(channel, typing);
  }
}
