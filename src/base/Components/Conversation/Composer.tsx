/*
 * Keeps the typed text in the DOM element alone, so typing doesn't draw anything again. After
 * mounting, onContext receives an object that reads and extends this text through the ref, and
 * Enter hands the text to onSend.
 */
import { type KeyboardEvent, memo, useEffect, useRef } from 'react';
import type { Subscriber } from '../../../im/Channel';
import type { Mention } from '../../../im/MessageContent';
import type { ConversationContext, MessageInputContext } from '../../Service/ConversationContext';
import { ChatToolbar } from './ChatToolbar';

interface ComposerProps {
  context: ConversationContext;
  members: Subscriber[];
  onContext: (input: MessageInputContext) => void;
  onSend: (text: string, mention?: Mention) => void;
}

/** The text box with its tools. Draws again only when the members change. */
export const Composer = memo(function Composer({ context, onContext, onSend }: ComposerProps) {
  const box = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    const insertText = (text: string) => {
      const { current } = box;
      // The object handed out may outlive the text box; then inserting does nothing and text()
      // gives an empty string.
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
    // While an input method is composing, Enter confirms its candidate and must not send.
    if (event.key !== 'Enter' || event.ctrlKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    const text = event.currentTarget.value;
    event.currentTarget.value = '';
    // Blank text is cleared but not sent; other text goes out untrimmed.
    if (text.trim()) onSend(text);
  };
  return (
    <>
      <ChatToolbar context={context} />
      <textarea ref={box} placeholder="请输入消息..." onKeyDown={send} />
    </>
  );
});
