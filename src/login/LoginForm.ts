/*
 * Handles the main card's input, its SMS code request and the login itself. It writes to the state
 * shared through LoginForms, calls the view model for requests, and turns failures into an error
 * text or the notice for unregistered numbers.
 */
import { toast } from '../base/Components/Look/toast';
import { failureMessage } from '../base/Utils/Failure';
import { isMainlandMobile, normalizeAccount, normalizePhone } from './accountRules';
import type { LoginForms } from './LoginForms';
import { type LoginMode, PHONE_ZONE, UNREGISTERED_ERROR_PATTERN } from './loginConstants';

/** The main card's form: login by SMS code or password. */
export class LoginForm {
  constructor(private readonly forms: LoginForms) {}

  changeLoginPhone(phone: string): void {
    const { state } = this.forms;
    this.forms.revise('login');
    // Compared in normalized form, so adding spaces to 13800138000 keeps the typed code, while
    // another number clears it.
    const isSamePhone = normalizePhone(phone) === normalizePhone(state.phone);
    this.forms.change({
      phone,
      smsCode: isSamePhone ? state.smsCode : '',
      formError: '',
      unregisteredNoticeOpen: false,
    });
  }

  changeLoginMode(loginMode: LoginMode): void {
    // Choosing the current mode again only clears the error; it doesn't count as a change of the
    // form.
    if (loginMode !== this.forms.state.loginMode) this.forms.revise('login');
    this.forms.change({ loginMode, formError: '' });
  }

  changeRememberLogin(rememberLogin: boolean): void {
    // Kept twice: on the view model, and in the state that the checkbox shows.
    this.forms.vm.rememberLogin = rememberLogin;
    this.forms.change({ rememberLogin });
  }

  async requestSMSLoginCode(): Promise<void> {
    const phone = normalizePhone(this.forms.state.phone);
    if (!phone) return toast.error('请输入手机号');
    return this.forms.requestCode('login', phone, async (isCurrent) => {
      this.forms.change({ formError: '' });
      const reply = await this.forms.vm.requestLoginCode(PHONE_ZONE, phone);
      // The service sends the code to an unknown number too, which can register with it.
      const isUnknown = reply?.exist === 0;
      // Comes before the isCurrent check, since the phone's wait applies whatever the form shows
      // by now. A reply without exist counts as a known number.
      this.forms.codeSent(phone, isUnknown ? 'register' : 'login');
      if (!isCurrent()) return;
      if (isUnknown) this.forms.change({ unregisteredNoticeOpen: true });
      else toast.success('验证码已发送');
    });
  }

  async submitLogin(): Promise<void> {
    const { forms } = this;
    const { agreementAccepted, loginMode, password } = forms.state;
    const phone = normalizePhone(forms.state.phone);
    const code = forms.state.smsCode.trim();
    if (!agreementAccepted) return toast.warning('请先阅读并同意用户协议和隐私协议');
    if (loginMode === 'sms') {
      if (!phone) return toast.error('请输入手机号');
      // Silent, because the button already shows that a code is being sent.
      if (forms.isSendingCode(phone)) return undefined;
      if (!isMainlandMobile(phone)) return toast.error('请输入正确的大陆手机号');
      if (!code) return toast.error('请输入验证码');
    } else {
      // An account may be a name, so the mobile number check applies only to SMS login.
      if (!forms.state.phone.trim()) return toast.error('请输入账号');
      if (!password) return toast.error('请输入密码');
    }
    forms.change({ formError: '' });
    try {
      // The account goes through its own normalization: 13800138000 is sent as 008613800138000,
      // whereas the SMS login passes the zone separately.
      if (loginMode === 'sms') await forms.vm.requestLoginWithSMSCode(PHONE_ZONE, phone, code);
      else await forms.vm.requestLoginWithUsernameAndPwd(normalizeAccount(forms.state.phone), password);
    } catch (failure) {
      this.handleLoginError(failure);
    }
  }

  handleLoginError(failure: unknown): void {
    // A failure may arrive after the page is gone.
    if (this.forms.disposed) return;
    const message = failureMessage(failure, '登录失败，请稍后重试');
    // An unknown account is recognized by the message text alone and gets the notice, with neither
    // error nor toast.
    if (UNREGISTERED_ERROR_PATTERN.test(message)) {
      this.forms.change({ formError: '', unregisteredNoticeOpen: true });
    } else {
      this.forms.change({ formError: message });
      toast.error(message);
    }
  }
}
