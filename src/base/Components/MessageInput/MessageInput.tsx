import { memo, type ReactNode, useEffect, useRef } from 'react';
import type { Subscriber } from '../../../im/Channel';
import type { Mention } from '../../../im/MessageContent';
import type { MessageInputContext } from '../../Service/ConversationContext';
import { isComposing } from '../../Utils/isComposing';
import { toast } from '../Look/toast';
import { MentionBox, type MentionBoxHandle } from './MentionBox';
import './messageInput.css';

/** With the brackets that drafts keep around mentioned names. */
const MAX_LENGTH = 1000;

export interface MessageInputProps {
  /** Who can be mentioned; empty in a chat of two. */
  members: Subscriber[];
  /** Shown above the text. */
  toolbar?: ReactNode;
  /** Called once, with the ways to change the text from outside. */
  onContext: (input: MessageInputContext) => void;
  onSend: (text: string, mention: Mention) => void;
  /** The user has deleted all of the text. */
  onEmptied?: () => void;
}

/** The composer. Draws again only when its properties change. */
export const MessageInput = memo(function MessageInput(props: MessageInputProps) {
  const { members, toolbar, onContext, onSend, onEmptied } = props;
  const box = useRef<MentionBoxHandle>(null);

  useEffect(() => {
    onContext({
      text: () => box.current?.draft.markup() ?? '',
      focus: () => box.current?.focus(),
      restore: (text) => box.current?.restore(text),
      insertText: (text) => box.current?.append(text),
      addMention: (uid, name) => name && box.current?.append(`@[${name}] `, uid),
    });
  }, [onContext]);

  // A chat is opened to write in it.
  useEffect(() => box.current?.focus(), []);

  // Breaks the line wherever the focus is.
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Enter' && event.ctrlKey && !isComposing(event)) box.current?.breakLine();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);

  const send = () => {
    if (!box.current) return;
    const { draft } = box.current;
    if (draft.markup().length > MAX_LENGTH) {
      toast.error(`输入内容长度不能大于${MAX_LENGTH}字符！`);
      return;
    }
    const { text } = draft;
    const mention = draft.mentioned(members);
    box.current.clear();
    if (text.trim()) onSend(text, mention);
  };

  return (
    <div className="zr-message-input">
      {toolbar}
      <MentionBox ref={box} members={members} onEnter={send} onEmptied={onEmptied} />
    </div>
  );
});
