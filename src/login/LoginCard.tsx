/*
 * Draws the main login card: the QR pane next to a form that takes either a phone with an SMS code
 * or an account with a password. Both modes read and write the shared state in LoginForms, and the
 * submission goes to its login form. The mode decides which fields appear and which of them must
 * be filled before the button works.
 */
import { Button, Checkbox } from 'antd';
import type { KeyboardEvent } from 'react';
import { AgreementRow } from './AgreementRow';
import { CodeField, PasswordField, PhoneField, TextField } from './LoginFields';
import type { LoginForms } from './LoginForms';
import type { LoginMode } from './loginConstants';
import { QRPane } from './QRPane';
import { useFirstEmptyField } from './useFirstEmptyField';

/**
 * The order here is the order on screen. The arrow key handling below counts on there being
 * exactly two.
 */
const modes: [LoginMode, string][] = [
  ['sms', '短信登录'],
  ['password', '密码登录'],
];

function ModeTabs({ mode, onChange }: { mode: LoginMode; onChange(mode: LoginMode): void }) {
  const onKeyDown = ({ key, currentTarget }: KeyboardEvent) => {
    if (key !== 'ArrowLeft' && key !== 'ArrowRight') return;
    // With two tabs, left and right both lead to the other one, wrapping around at the ends.
    onChange(mode === 'sms' ? 'password' : 'sms');
    // Relies on the DOM still showing the old selection at this moment: the tab marked false is
    // the one just chosen, and it takes the focus.
    currentTarget.querySelector<HTMLElement>('[aria-selected="false"]')?.focus();
  };
  // Only the selected tab can be reached with the Tab key; the arrows lead to the other.
  return (
    <div className="zr-login-tabs" role="tablist" aria-label="登录方式" tabIndex={-1} onKeyDown={onKeyDown}>
      {modes.map(([value, text]) => (
        <button
          key={value}
          type="button"
          role="tab"
          className={value === mode ? 'zr-login-tab is-selected' : 'zr-login-tab'}
          aria-selected={value === mode}
          tabIndex={value === mode ? 0 : -1}
          onClick={() => onChange(value)}
        >
          {text}
        </button>
      ))}
    </div>
  );
}

/** The main card: the QR code, and the form beside it. */
export function LoginCard({ forms }: { forms: LoginForms }) {
  const { state, vm, login } = forms;
  const isSMS = state.loginMode === 'sms';
  // A code being sent blocks the SMS login, as in submitLogin. A code of spaces counts as empty,
  // while a password is taken as typed, because spaces may belong to it.
  const isComplete = isSMS ? !state.smsCodeSending && !!state.smsCode.trim() : !!state.password;
  // Only asks that something is filled in. A phone such as 1380 enables the button, and
  // submitLogin then refuses it with a message.
  const canSubmit = !vm.loginLoading && state.agreementAccepted && !!state.phone.trim() && isComplete;

  // Both modes edit state.phone, so what was typed in one appears in the other. The phone field
  // here lets plus signs and spaces through, overriding PhoneField's digits-only filter, so a
  // pasted +86 138 0013 8000 stays readable and is normalized only when used. Editing the code or
  // password clears the error shown for the last attempt.
  return (
    <div className="zr-login-card">
      <QRPane vm={vm} />
      <form
        ref={useFirstEmptyField()}
        className="zr-login-form"
        aria-label="账号登录"
        noValidate
        onSubmit={(event) => {
          // Keeps the browser from reloading the page with a submission of its own.
          event.preventDefault();
          login.submitLogin();
        }}
      >
        <ModeTabs mode={state.loginMode} onChange={(mode) => login.changeLoginMode(mode)} />
        {isSMS ? (
          <>
            <PhoneField
              key="phone"
              label="手机号"
              name="phone"
              drop={/[^\d\s+]/g}
              value={state.phone}
              onText={(text) => login.changeLoginPhone(text)}
            />
            <CodeField
              key="code"
              label="验证码"
              name="code"
              aria-invalid={!!state.formError}
              value={state.smsCode}
              onText={(smsCode) => forms.change({ smsCode, formError: '' })}
              phone={state.phone}
              sending={state.smsCodeSending}
              countdown={state.smsCodeCountdown}
              onRequest={() => login.requestSMSLoginCode()}
            />
          </>
        ) : (
          <>
            <TextField
              key="account"
              label="账号"
              name="username"
              autoComplete="username"
              placeholder="请输入账号"
              value={state.phone}
              onText={(text) => login.changeLoginPhone(text)}
            />
            <PasswordField
              key="password"
              label="密码"
              name="password"
              aria-invalid={!!state.formError}
              autoComplete="current-password"
              placeholder="请输入密码"
              secret="密码"
              value={state.password}
              onText={(password) => forms.change({ password, formError: '' })}
              visible={state.passwordVisible}
              onToggle={() => forms.change({ passwordVisible: !state.passwordVisible })}
            />
          </>
        )}
        <div className="zr-login-between">
          <div className="zr-login-options">
            <Checkbox
              checked={state.rememberLogin}
              onChange={({ target }) => login.changeRememberLogin(target.checked)}
            >
              下次自动登录
            </Checkbox>
            {!isSMS && (
              <button type="button" className="zr-login-link" onClick={() => forms.forget.openForgetPwd()}>
                忘记密码？
              </button>
            )}
          </div>
          {state.formError && (
            <p className="zr-login-error" role="alert">
              {state.formError}
            </p>
          )}
        </div>
        <Button className="zr-login-submit" type="primary" htmlType="submit" block disabled={!canSubmit}>
          {vm.loginLoading ? '登录中...' : '登录'}
        </Button>
        <AgreementRow
          accepted={state.agreementAccepted}
          onChange={(agreementAccepted) => forms.change({ agreementAccepted })}
        />
      </form>
    </div>
  );
}
