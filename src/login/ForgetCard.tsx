/*
 * Draws the form for setting a new password inside AccountCard. Values come from the shared state
 * of LoginForms, and edits and the submission go back to it or to its forget form, so nothing is
 * kept here.
 */
import { AccountCard } from './AccountCard';
import { isMainlandMobile, isRegisterPasswordValid } from './accountRules';
import { CodeField, NewPasswordField, PasswordField, PhoneField } from './LoginFields';
import type { LoginForms } from './LoginForms';

export function ForgetCard({ forms }: { forms: LoginForms }) {
  const { state, forget } = forms;
  // Decides only whether the button can be pressed. Two different passwords still enable it,
  // because their equality is checked in submitForgetPwd, which can then say what is wrong. A code
  // on its way blocks it too, since that code may replace the one typed.
  const canSubmit =
    !state.forgetSubmitting &&
    !state.forgetCodeSending &&
    isMainlandMobile(state.forgetPhone.trim()) &&
    isRegisterPasswordValid(state.forgetPassword) &&
    !!state.forgetPasswordConfirm &&
    !!state.forgetCode.trim();

  return (
    <AccountCard
      label="重置登录密码"
      heading="重置登录密码"
      submitText={state.forgetSubmitting ? '重置中...' : '重置密码'}
      canSubmit={canSubmit}
      onBack={() => forget.closeForgetPwd()}
      onSubmit={() => forget.submitForgetPwd()}
    >
      <PhoneField
        label="重置手机号"
        name="phone"
        autoComplete="username"
        value={state.forgetPhone}
        onText={(text) => forget.changeForgetPhone(text)}
      />
      <CodeField
        label="重置验证码"
        name="code"
        {...forms.codeField('forget')}
        onRequest={() => forget.requestForgetPwdCode()}
      />
      <NewPasswordField
        label="新密码"
        name="new-password"
        placeholder="请输入新密码"
        secret="新密码"
        {...forms.passwordField('forgetPassword')}
      />
      <PasswordField
        label="确认新密码"
        name="confirm-password"
        autoComplete="new-password"
        placeholder="请再次输入新密码"
        secret="确认新密码"
        {...forms.passwordField('forgetPasswordConfirm')}
      />
    </AccountCard>
  );
}
