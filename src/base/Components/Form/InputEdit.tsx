import { Input } from 'antd';
import { useState } from 'react';
import { useUnsent } from '../../Service/unsent';
import { isComposing } from '../../Utils/isComposing';
import { clearMark } from '../Look/clearMark';
import './form.css';

export interface InputEditProps {
  /** Gets the text and whether it is longer than allowed. */
  onChange?: (text: string, overLimit: boolean) => void;
  /** What the text is. */
  subject: string;
  defaultValue?: string;
  /** A hint below the field. */
  placeholder?: string;
  maxCount?: number;
  /** Without it no line break can be typed. */
  allowWrap?: boolean;
}

/** A page for editing one text. */
export function InputEdit({
  onChange,
  subject,
  defaultValue = '',
  placeholder,
  maxCount,
  allowWrap,
}: InputEditProps) {
  const [text, setText] = useState(defaultValue);
  useUnsent(text !== defaultValue);
  const change = (given: string) => {
    // Pasted ones, too.
    const value = allowWrap ? given : given.replace(/\s*[\r\n]+\s*/g, ' ');
    setText(value);
    onChange?.(value, !!maxCount && value.length > maxCount);
  };
  return (
    <div className="zr-inputedit">
      <Input.TextArea
        autoFocus
        onFocus={({ target }) => target.setSelectionRange(target.value.length, target.value.length)}
        allowClear={clearMark}
        autoSize={{ minRows: 2 }}
        placeholder={`请设置${subject}`}
        value={text}
        count={maxCount ? { show: true, max: maxCount } : undefined}
        onChange={(event) => change(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && !allowWrap && !isComposing(event)) event.preventDefault();
        }}
      />
      {placeholder ? <div className="zr-inputedit-hint">{placeholder}</div> : null}
    </div>
  );
}
