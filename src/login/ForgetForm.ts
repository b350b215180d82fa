/*
 * Runs the password reset: opening and closing its card, asking for a code and sending the new
 * password. All visible state lives in LoginForms; this class adds only a counter that makes
 * replies to outdated submissions harmless. A successful reset closes the card and hands the phone
 * to the login form.
 */
import { toast } from '../base/Components/Look/toast';
import { failureMessage } from '../base/Utils/Failure';
import { isMainlandMobile, isRegisterPasswordValid, normalizePhone, PASSWORD_REFUSAL } from './accountRules';
import type { LoginForms } from './LoginForms';
import { PHONE_ZONE } from './loginConstants';

/** The card that sets a new password with an SMS code. */
export class ForgetForm {
  /** Counts the submissions: only the latest one may change the page. */
  private resetRequests = 0;

  constructor(private readonly forms: LoginForms) {}

  openForgetPwd(): void {
    const { forms } = this;
    forms.revise('login');
    forms.revise('forget');
    // The account field may hold a country prefix, so 8613800138000 becomes 13800138000. Anything
    // that is still no mobile number, such as a user name, is not carried over, and a phone
    // already entered here wins.
    const typed = normalizePhone(forms.state.phone).replace(/^(\+86|0086|86)/, '');
    forms.change({
      forgetPhone: forms.state.forgetPhone || (isMainlandMobile(typed) ? typed : ''),
      forgetOpen: true,
      formError: '',
      unregisteredNoticeOpen: false,
    });
  }

  closeForgetPwd(): void {
    this.forms.revise('forget');
    // A reset still under way then finds a newer count and leaves the page alone. The phone is
    // kept for the next opening, unlike the code and passwords.
    this.resetRequests += 1;
    this.forms.change({
      forgetOpen: false,
      forgetCode: '',
      forgetPassword: '',
      forgetPasswordConfirm: '',
      forgetPasswordVisible: false,
      forgetPasswordConfirmVisible: false,
      forgetSubmitting: false,
    });
  }

  changeForgetPhone(forgetPhone: string): void {
    // An unchanged number must not cost the user the typed code.
    if (forgetPhone === this.forms.state.forgetPhone) return;
    this.forms.revise('forget');
    this.resetRequests += 1;
    this.forms.change({ forgetPhone, forgetCode: '', forgetSubmitting: false });
  }

  requestForgetPwdCode(): Promise<void> {
    const phone = this.forms.state.forgetPhone.trim();
    return this.forms.requestCode('forget', phone, async (isCurrent) => {
      await this.forms.vm.requestForgetPwdCode(PHONE_ZONE, phone);
      // Recorded before isCurrent is asked, because the phone has to wait even if the form has
      // moved on.
      this.forms.codeSent(phone, 'forget');
      if (isCurrent()) toast.success('验证码已发送');
    });
  }

  async submitForgetPwd(): Promise<void> {
    const { forms } = this;
    const { forgetPassword: pwd, forgetPasswordConfirm, forgetSubmitting } = forms.state;
    const phone = forms.state.forgetPhone.trim();
    const code = forms.state.forgetCode.trim();
    if (!isMainlandMobile(phone)) return toast.error('请输入正确的大陆手机号');
    if (!isRegisterPasswordValid(pwd)) return toast.error(PASSWORD_REFUSAL);
    if (forgetPasswordConfirm !== pwd) return toast.error('两次输入的密码不一致');
    if (!code) return toast.error('请输入验证码');
    if (forgetSubmitting || forms.isSendingCode(phone)) return undefined;
    this.resetRequests += 1;
    const request = this.resetRequests;
    const showsPhone = forms.watch('forget', phone);
    // Both must hold after the await: no later submission, closing or phone change, and the form
    // still showing this phone.
    const isCurrent = () => request === this.resetRequests && showsPhone();
    forms.change({ forgetSubmitting: true });
    try {
      await forms.vm.requestResetPwd({ zone: PHONE_ZONE, phone, code, pwd });
      if (!isCurrent()) return undefined;
      toast.success('密码已重置，请使用新密码登录');
      this.closeForgetPwd();
      forms.login.changeLoginPhone(phone);
      forms.login.changeLoginMode('password');
      // Whatever stood in the login's password field predates the reset.
      forms.change({ password: '' });
    } catch (failure) {
      if (!isCurrent()) return undefined;
      toast.error(failureMessage(failure, '重置密码失败，请稍后重试'));
      forms.change({ forgetSubmitting: false });
    }
  }
}
