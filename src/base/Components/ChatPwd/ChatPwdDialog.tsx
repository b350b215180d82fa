/*
 * Shows a form that takes the login password and a new six-digit code twice, and saves the code's
 * digest to the account. On submit the entries are checked here first; then the digest is posted,
 * written to ZRApp.loginInfo and handed to onSaved. A refusal or a failed request ends up in the
 * one error line, and the fields keep their text for another try. While a request runs, saving
 * blocks a second submit and the ways to close the dialog.
 */
import { Input, type InputRef, Modal } from 'antd';
import { type FormEvent, type ReactNode, useId, useRef, useState } from 'react';
import { ZRApp } from '../../Service/ZRApp';
import { chatPwdDigest } from '../../Utils/chatPwdDigest';
import { failureMessage } from '../../Utils/Failure';
import { heardSoon } from '../../Utils/heardSoon';
import { useFocusReturn } from '../../Utils/useFocusReturn';
import { toast } from '../Look/toast';
import { CodeInput } from './CodeInput';
import { newCodeError } from './chatPwdRules';
import './chatPwd.css';
import type { Requests } from '../../../im/requests';

/**
 * The flag existing changes the wording of the title and the toast; the checks and the request are
 * the same either way.
 */
export interface ChatPwdDialogProps {
  /** The account already has a chat password. */
  existing?: boolean;
  onCancel: () => void;
  /** Gets the new digest. Closing the dialog is up to its owner, here too. */
  onSaved: (digest: string) => void;
}

/** Sets or changes the account's chat password. */
export function ChatPwdDialog({ existing, onCancel, onSaved }: ChatPwdDialogProps) {
  const [loginPwd, setLoginPwd] = useState('');
  const [code, setCode] = useState('');
  const [repeated, setRepeated] = useState('');
  const [error, setError] = useState('');
  const [saving, setSaving] = useState(false);
  const firstField = useRef<InputRef>(null);
  const formID = useId();
  useFocusReturn();

  // Wraps a setter so that typing in a field also removes the error about the former entries.
  const edit = (set: (text: string) => void) => (text: string) => {
    set(text);
    setError('');
  };

  const save = async (event: FormEvent) => {
    event.preventDefault();
    // Submit events can still arrive while the first request runs; this keeps them from posting
    // again.
    if (saving) return;
    const refusal = newCodeError(loginPwd, code, repeated);
    // Set even when it is empty, which clears the message of an earlier try.
    setError(refusal);
    if (refusal) return;

    // The digest depends on the uid as well as the code. The same value is posted, stored and
    // passed on, so later comparisons match.
    const digest = chatPwdDigest(code, ZRApp.loginInfo.uid);
    setSaving(true);
    // The button that was pressed can't hold the focus while it is disabled.
    if (!(document.activeElement instanceof HTMLInputElement)) firstField.current?.focus();
    try {
      const change: Requests['user/chatpwd'] = { login_pwd: loginPwd, chat_pwd: digest };
      const changed = ZRApp.apiClient.post('user/chatpwd', change);
      // Also when the dialog no longer waits for it.
      await heardSoon(changed.then(() => ZRApp.loginInfo.update({ chatPwd: digest })));
      toast.success(existing ? '聊天密码已修改' : '聊天密码已设置');
      onSaved(digest);
    } catch (failure) {
      setError(failureMessage(failure, '聊天密码设置失败，请稍后重试'));
    } finally {
      // Needed after success too: the owner decides about closing, and a dialog left open must be
      // usable again.
      setSaving(false);
    }
  };

  // The confirm button is drawn in the modal's footer, outside the form, so the form's id connects
  // the two and makes Enter and the button take the same path through save.
  return (
    <Modal
      open
      centered
      width={400}
      closable={false}
      keyboard={!saving}
      mask={{ closable: !saving }}
      title={existing ? '修改聊天密码' : '设置聊天密码'}
      okText={saving ? '保存中...' : '确认'}
      okButtonProps={{ disabled: saving, htmlType: 'submit', form: formID }}
      cancelButtonProps={{ disabled: saving }}
      onCancel={onCancel}
    >
      <form id={formID} onSubmit={save}>
        <p className="zr-chatpwd-text">
          验证登录密码后设定 6 位数字聊天密码，用于打开已开启聊天密码的会话，与手机端通用。
        </p>
        <Field label="登录密码">
          <Input
            ref={firstField}
            autoFocus
            type="password"
            autoComplete="current-password"
            placeholder="请输入登录密码"
            value={loginPwd}
            onChange={(event) => edit(setLoginPwd)(event.target.value)}
          />
        </Field>
        <Field label="聊天密码">
          <CodeInput value={code} placeholder="请输入 6 位数字聊天密码" onChange={edit(setCode)} />
        </Field>
        <Field label="确认聊天密码">
          <CodeInput value={repeated} placeholder="请再次输入聊天密码" onChange={edit(setRepeated)} />
        </Field>
        <p className="zr-chatpwd-error" role="alert">
          {error}
        </p>
      </form>
    </Modal>
  );
}

function Field({ label, children }: { label: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the field is its child
    <label className="zr-chatpwd-field">
      <span>{label}</span>
      {children}
    </label>
  );
}
