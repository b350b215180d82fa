/*
 * Holds the steps of a registration: opening the card, editing the phone, asking for a code and
 * submitting. It has no state of its own but reads and changes that of `forms`, which also guards
 * code requests against answers that come too late. Failures end as toasts here and don't reach
 * the card.
 */
import { toast } from '../base/Components/Look/toast';
import { failureMessage } from '../base/Utils/Failure';
import { isMainlandMobile, isRegisterPasswordValid, normalizePhone, PASSWORD_REFUSAL } from './accountRules';
import type { LoginForms } from './LoginForms';
import { PHONE_ZONE } from './loginConstants';

/** The card that makes a new account and logs in with it. */
export class RegisterForm {
  constructor(private readonly forms: LoginForms) {}

  /** Takes the phone along from the login form, and the code that came for it. */
  openRegister(): void {
    const { forms } = this;
    const { state } = forms;
    forms.revise('login');
    forms.revise('register');
    // "+86 138-0013-8000" is first joined to "+8613800138000" and then cut to "13800138000". An
    // account name fails the test after it and leaves the phone empty.
    const typed = normalizePhone(state.phone).replace(/^(\+86|0086)/, '');
    const registerPhone = isMainlandMobile(typed) ? typed : '';
    // A code typed here earlier survives reopening with the same phone; otherwise the one from the
    // SMS login is taken over.
    const keepsCode = state.registerPhone === registerPhone && state.registerCode;
    const loginCode = state.loginMode === 'sms' ? state.smsCode.trim() : '';
    forms.change({
      registerPhone,
      registerCode: keepsCode ? state.registerCode : loginCode,
      registerOpen: true,
      formError: '',
      unregisteredNoticeOpen: false,
    });
  }

  closeRegister(): void {
    this.forms.revise('register');
    this.forms.change({ registerOpen: false });
  }

  changeRegisterPhone(registerPhone: string): void {
    const { state } = this.forms;
    this.forms.revise('register');
    // A code belongs to the phone it was sent to, so another phone empties the field.
    const registerCode = registerPhone === state.registerPhone ? state.registerCode : '';
    this.forms.change({ registerPhone, registerCode });
  }

  requestRegisterCode(): Promise<void> {
    const phone = this.forms.state.registerPhone.trim();
    return this.forms.requestCode('register', phone, async (isCurrent) => {
      const reply = await this.forms.vm.requestRegisterCode(PHONE_ZONE, phone);
      if (reply?.exist === 1) {
        if (isCurrent()) toast.warning('该手机号已经注册，请直接登录');
        return;
      }
      // Noted even when the request is no longer current, since the code has gone out; only the
      // toast depends on that.
      this.forms.codeSent(phone, 'register');
      if (isCurrent()) toast.success('验证码已发送');
    });
  }

  async submitRegister(): Promise<void> {
    const { forms } = this;
    const { registerPassword: password, registerPasswordConfirm, registerAgreementAccepted } = forms.state;
    const phone = forms.state.registerPhone.trim();
    const code = forms.state.registerCode.trim();
    // Silent, because the button is already disabled in this state.
    if (forms.isSendingCode(phone)) return undefined;
    if (!isMainlandMobile(phone)) return toast.error('请输入正确的大陆手机号');
    if (!isRegisterPasswordValid(password)) return toast.error(PASSWORD_REFUSAL);
    if (registerPasswordConfirm !== password) return toast.error('两次输入的密码不一致');
    if (!code) return toast.error('请输入验证码');
    if (!registerAgreementAccepted) return toast.warning('请先阅读并同意用户协议和隐私协议');
    try {
      await forms.vm.requestRegister({ zone: PHONE_ZONE, phone, password, code });
    } catch (failure) {
      // After disposal nobody is left to read the toast, so the failure is dropped.
      if (!forms.disposed) toast.error(failureMessage(failure, '注册失败，请稍后重试'));
    }
  }
}
