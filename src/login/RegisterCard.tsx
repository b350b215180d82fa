/*
 * Lays out the form for a new account. Values come from the shared state in `forms`; phone, code
 * request, submit and closing go through its `register` part, while the agreement is written
 * straight into the state. Nothing is kept here, so what was typed outlives the card as long as
 * that state does.
 */
import { AccountCard } from './AccountCard';
import { AgreementRow } from './AgreementRow';
import { isRegisterPasswordValid } from './accountRules';
import { CodeField, NewPasswordField, PasswordField, PhoneField } from './LoginFields';
import type { LoginForms } from './LoginForms';

export function RegisterCard({ forms }: { forms: LoginForms }) {
  const { state, vm, register } = forms;
  // Only a first sieve: phone "123" or two different passwords still leave the button enabled, so
  // that submitRegister can say in a toast what is wrong. While a code is being sent the button
  // stays off, as submitRegister would return without a word then.
  const canSubmit =
    !vm.loginLoading &&
    !state.registerCodeSending &&
    state.registerAgreementAccepted &&
    !!state.registerPhone.trim() &&
    isRegisterPasswordValid(state.registerPassword) &&
    !!state.registerPasswordConfirm &&
    !!state.registerCode.trim();

  return (
    <AccountCard
      label="注册苍屿号"
      heading="欢迎注册苍屿号"
      submitText={vm.loginLoading ? '注册中...' : '注册'}
      canSubmit={canSubmit}
      onBack={() => register.closeRegister()}
      onSubmit={() => register.submitRegister()}
      foot={
        <AgreementRow
          accepted={state.registerAgreementAccepted}
          onChange={(registerAgreementAccepted) => forms.change({ registerAgreementAccepted })}
        />
      }
    >
      <PhoneField
        label="注册手机号"
        name="phone"
        autoComplete="username"
        value={state.registerPhone}
        onText={(text) => register.changeRegisterPhone(text)}
      />
      <NewPasswordField
        label="注册密码"
        name="new-password"
        placeholder="请输入密码"
        secret="注册密码"
        {...forms.passwordField('registerPassword')}
      />
      <PasswordField
        label="确认注册密码"
        name="confirm-password"
        autoComplete="new-password"
        placeholder="请再次输入密码"
        secret="确认密码"
        {...forms.passwordField('registerPasswordConfirm')}
      />
      <CodeField
        label="注册验证码"
        name="code"
        {...forms.codeField('register')}
        onRequest={() => register.requestRegisterCode()}
      />
    </AccountCard>
  );
}
