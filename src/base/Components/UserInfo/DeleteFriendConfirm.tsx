/*
 * Asks whether a friend should really be deleted and whether the chat history should go too. The
 * component deletes nothing itself: it keeps the state of the checkbox and hands it to the caller
 * when the delete button is pressed, while cancelling passes nothing on.
 */
import { Button, Checkbox } from 'antd';
import { useState } from 'react';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { describesDialog } from '../Look/dialogTexts';
import './userInfo.css';

export interface DeleteFriendConfirmProps {
  name: string;
  avatarURL: string;
  onCancel: () => void;
  onDelete: (clearMessages: boolean) => void;
}

export function DeleteFriendConfirm({ name, avatarURL, onCancel, onDelete }: DeleteFriendConfirmProps) {
  // Starts checked, so confirming without touching the box calls onDelete(true).
  const [clear, setClear] = useState(true);
  return (
    <div className="zr-deletefriend" role="alertdialog" aria-label="解除好友关系">
      <h2 ref={describesDialog} className="zr-deletefriend-title">
        {`删除“${name}”？`}
      </h2>
      <div className="zr-deletefriend-person">
        <ZRAvatar src={avatarURL} />
        <span>{name}</span>
      </div>
      <Checkbox checked={clear} onChange={({ target }) => setClear(target.checked)}>
        清空聊天记录
      </Checkbox>
      <div className="zr-deletefriend-buttons">
        <Button autoFocus onClick={onCancel}>
          取消
        </Button>
        <Button type="primary" danger onClick={() => onDelete(clear)}>
          删除
        </Button>
      </div>
    </div>
  );
}
