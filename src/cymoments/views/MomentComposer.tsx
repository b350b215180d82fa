/*
 * Draws the box for a comment but keeps none of the text itself: each change goes out through
 * onChange and returns as a new draft. Button and keyboard share one send, which checks the text
 * before onSend hands over to the owner. Taking back an answer drops answers from the draft and
 * keeps the text.
 */
import { Button, Input } from 'antd';
import type { KeyboardEvent } from 'react';
import { Icon, type IconName } from '../../base/Components/Look/Icon';
import { toast } from '../../base/Components/Look/toast';
import { isComposing } from '../../base/Utils/isComposing';
import { MOST_COMMENT_BYTES, utf8ByteLength } from '../model/publishRules';
import type { MomentComment } from '../model/records';
import './momentComposer.css';

/** A comment that is being written. Each change makes another record. */
export interface CommentDraft {
  text: string;
  answers?: MomentComment;
}

const tools: { icon: IconName; label: string }[] = [
  { icon: 'mic', label: '语音评论' },
  { icon: 'image', label: '图片评论' },
  { icon: 'emoji', label: '表情评论' },
];

interface MomentComposerProps {
  draft: CommentDraft;
  /** Another action runs. */
  busy: boolean;
  onChange: (draft: CommentDraft) => void;
  onSend: () => void;
}

export function MomentComposer({ draft, busy, onChange, onSend }: MomentComposerProps) {
  const { text, answers } = draft;
  const name = answers && (answers.name || answers.uid);
  const canSend = !busy && !!text.trim();
  const send = () => {
    // Needed beside the button's own state: while busy the button is only aria-disabled, and the
    // keys get here in any case.
    if (!canSend) return;
    // Counted in bytes, and trimmed as the card sends it: 34 Chinese characters make 102 bytes,
    // too many although maxLength lets 100 characters in.
    if (utf8ByteLength(text.trim()) <= MOST_COMMENT_BYTES) onSend();
    else toast.warning('评论内容过长（中文最多约 33 个字）');
  };
  const typed = (event: KeyboardEvent) => {
    // Enter alone starts a new line, and while an input method is composing it confirms the word,
    // so neither sends.
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey) && !isComposing(event)) send();
  };
  return (
    <div className="zr-moment-composer">
      {answers && (
        <div className="zr-moment-composer-answer">
          <span>回复 {name}</span>
          <button type="button" onClick={() => onChange({ text })}>
            取消回复
          </button>
        </div>
      )}
      <Input.TextArea
        // For another answer the focus comes back here.
        key={answers?.id}
        variant="borderless"
        autoFocus
        autoSize={{ minRows: 1, maxRows: 5 }}
        maxLength={100}
        placeholder={name ? `回复 ${name}` : '说点什么吧...'}
        value={text}
        onChange={(event) => onChange({ ...draft, text: event.target.value })}
        onKeyDown={typed}
      />
      <div className="zr-moment-composer-tools">
        {tools.map(({ icon, label }) => (
          <button key={label} type="button" disabled aria-label={label} title={`${label}暂未开放`}>
            <Icon name={icon} size={18} />
          </button>
        ))}
        <Button type="primary" size="small" disabled={!text.trim()} aria-disabled={busy} onClick={send}>
          {busy ? '发送中…' : '发送'}
        </Button>
      </div>
    </div>
  );
}
