/*
 * Shows a form in place of a locked chat and asks for the chat password. The entry is checked on
 * submit, first for its form and then against the account's password. When it fits, the channel is
 * marked as unlocked and the owner is told; otherwise a message stays until the next edit.
 */
import { Button } from 'antd';
import { type FormEvent, useState } from 'react';
import type { Channel } from '../../../im/Channel';
import { isChatPwd, unlockChatPwd } from '../../Service/ChatPwdLock';
import { Icon } from '../Look/Icon';
import { CodeInput } from './CodeInput';
import { isCode } from './chatPwdRules';
import './chatPwd.css';

export interface ChatPwdUnlockProps {
  channel: Channel;
  onUnlocked: () => void;
}

/** Stands in the place of a chat until its password has been entered. */
export function ChatPwdUnlock({ channel, onUnlocked }: ChatPwdUnlockProps) {
  const [code, setCode] = useState('');
  const [error, setError] = useState('');

  const change = (changed: string) => {
    setCode(changed);
    setError('');
  };
  const unlock = (event: FormEvent) => {
    event.preventDefault();
    // An entry such as "123" gets the hint about six digits and is not called a wrong password.
    if (!isCode(code)) setError('请输入 6 位数字聊天密码');
    else if (!isChatPwd(code)) setError('聊天密码错误，请重试');
    else {
      // Unlocked before the owner is called, so an owner that asks for the lock state in
      // onUnlocked finds the chat open.
      unlockChatPwd(channel);
      onUnlocked();
    }
  };

  return (
    <section className="zr-chatpwd-unlock" aria-label="输入聊天密码">
      <form className="zr-chatpwd-unlock-form" onSubmit={unlock}>
        <span className="zr-chatpwd-unlock-icon">
          <Icon name="lock" size={22} />
        </span>
        <h2 className="zr-chatpwd-unlock-title">该会话已开启聊天密码</h2>
        <p className="zr-chatpwd-text">输入聊天密码后才能查看聊天内容，密码与手机端通用。</p>
        <CodeInput autoFocus value={code} placeholder="请输入 6 位数字聊天密码" onChange={change} />
        <p className="zr-chatpwd-error" role="alert">
          {error}
        </p>
        <Button type="primary" htmlType="submit" block>
          解锁
        </Button>
      </form>
    </section>
  );
}
