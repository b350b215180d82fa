import { type KeyboardEvent, memo, type ReactNode, useEffect, useRef } from 'react';
import type { Subscriber } from '../../../im/Channel';
import type { Mention } from '../../../im/MessageContent';
import type { MessageInputContext } from '../../Service/ConversationContext';
import './messageInput.css';

export interface MessageInputProps {
  /** Who can be mentioned; empty in a chat of two. */
  members: Subscriber[];
  /** Shown above the text. */
  toolbar?: ReactNode;
  /** Called once, with the ways to change the text from outside. */
  onContext: (input: MessageInputContext) => void;
  onSend: (text: string, mention: Mention | undefined) => void;
}

/** The composer. Draws again only when its properties change. */
export const MessageInput = memo(function MessageInput({ toolbar, onContext, onSend }: MessageInputProps) {
  const box = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    const insertText = (text: string) => {
      const { current } = box;
      if (!current) return;
      current.value += text;
      current.focus();
    };
    onContext({
      text: () => box.current?.value ?? '',
      insertText,
      addMention: (_uid, name) => name && insertText(`@[${name}] `),
    });
  }, [onContext]);
  const send = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.key !== 'Enter' || event.ctrlKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    const text = event.currentTarget.value;
    event.currentTarget.value = '';
    if (text.trim()) onSend(text, undefined);
  };
  return (
    <div className="zr-message-input">
      {toolbar}
      <textarea
        ref={box}
        className="zr-message-input-text"
        placeholder="请输入消息..."
        title="按 Enter 发送，按 Ctrl + Enter 换行"
        onKeyDown={send}
      />
    </div>
  );
});
