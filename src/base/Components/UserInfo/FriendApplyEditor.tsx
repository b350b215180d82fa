import { Input } from 'antd';
import { useId, useState } from 'react';
import { useUnsent } from '../../Service/unsent';
import './userInfo.css';

export interface FriendApplyEditorProps {
  /** The text that it starts with. */
  placeholder?: string;
  onMessage?: (text: string) => void;
}

/** What somebody writes to a person whom they ask for friendship. */
export function FriendApplyEditor({ placeholder = '', onMessage }: FriendApplyEditorProps) {
  const id = useId();
  const [text, setText] = useState(placeholder);
  useUnsent(text !== placeholder);
  return (
    <div className="zr-friendapply">
      <label htmlFor={id}>发送添加朋友申请</label>
      <Input.TextArea
        id={id}
        autoFocus
        autoSize={{ minRows: 4, maxRows: 10 }}
        value={text}
        onChange={({ target }) => {
          setText(target.value);
          onMessage?.(target.value);
        }}
      />
    </div>
  );
}
