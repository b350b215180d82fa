import type { MouseEvent } from 'react';
import type { Channel } from '../../im/Channel';
import type { Message } from '../../im/Message';
import type { MessageContent } from '../../im/MessageContent';

/** The composer of an open conversation. */
export interface MessageInputContext {
  /** The raw text, with the markup of picked mentions. */
  text(): string;
  focus(): void;
  /** Fills the empty box with a text that was kept, mentions included. */
  restore(text: string): void;
  /** Appends the text and moves the focus into the box. */
  insertText(text: string): void;
  /** Appends a mention; nothing for an empty name. */
  addMention(uid: string, name: string): void;
}

/** The record that context-menu entries get: the message itself, which also says whether it is the user's own. */
export type MenuMessage = Message & { readonly send: boolean };

/** What the message gets done to it when the composer sends next; 1 is a reply. */
export type MessageHandlerType = 1;

/** The open conversation, as message cells, menus, toolbars and floating layers act on it. */
export interface ConversationContext {
  channel(): Channel;
  messageInputContext(): MessageInputContext;

  /**
   * Sends to the open channel, or to another. The row appears at once; the promise settles with the
   * acknowledgement, and rejects with the reason when the service refused.
   */
  sendMessage(content: MessageContent, channel?: Channel): Promise<Message>;
  /** Sends to the open channel and gives the record at once, for who must know when its file has arrived. */
  startSending(content: MessageContent): Message;
  /** Takes the message out of the list and sends its content again. */
  resendMessage(message: Message): Promise<Message>;
  /** Lets the user pick conversations and sends the content to each. */
  fowardMessageUI(message: Message): void;
  revokeMessage(message: Message): Promise<unknown>;
  reply(message: Message, handlerType: MessageHandlerType): void;

  /** Appends to the composer. */
  insertText(text: string): void;
  /** Takes a file dropped on the message list; the last callback wins. */
  /** `more` were dropped together with the file. */
  setDragFileCallback(callback: (file: File, more: File[]) => void): void;

  /** Whether messages are being selected. */
  editOn(): boolean;
  setEditOn(editOn: boolean): void;
  checkeMessage(message: Message, checked: boolean): void;

  /** Opens the avatar's menu at the pointer. */
  onTapAvatar(uid: string, event: MouseEvent): void;
  /** Opens the message's menu at the pointer. */
  showContextMenus(message: Message, event: MouseEvent): void;
  /** Scrolls to the message, loading its page when needed, and marks it. */
  locateMessage(messageSeq: number): void;
  /** Opens the user's card. */
  showUser(uid: string): void;
}
