import { toast } from '../base/Components/Look/toast';
import { ProviderListener } from '../base/Service/Provider';
import { ZRApp } from '../base/Service/ZRApp';
import { failureMessage } from '../base/Utils/Failure';
import { isMainlandMobile, normalizePhone } from './accountRules';
import { CodeTimes } from './CodeTimes';
import { ForgetForm } from './ForgetForm';
import { LoginForm } from './LoginForm';
import type { LoginVM } from './LoginVM';
import { initialLoginState, type LoginState } from './loginConstants';
import { RegisterForm } from './RegisterForm';

export type FormName = 'login' | 'register' | 'forget';
type AccountForm = Exclude<FormName, 'login'>;
type NewPassword = `${AccountForm}${'Password' | 'PasswordConfirm'}`;

/** Whoever comes back to this page finds nothing of what was typed, passwords least of all. */
const emptyFields: Partial<LoginState> = Object.fromEntries(
  Object.entries(initialLoginState).filter(([, value]) => value === ''),
);

/**
 * What the three cards of the login page share: their fields, and the codes that are sent by SMS. Each form
 * has a revision, which changes with whatever makes a request under way speak of something else.
 */
export class LoginForms extends ProviderListener {
  state: LoginState;
  readonly login: LoginForm;
  readonly register: RegisterForm;
  readonly forget: ForgetForm;
  disposed = false;
  private readonly revisions = { login: 0, register: 0, forget: 0 };
  private readonly codeTimes = new CodeTimes(() => this.change({}));

  constructor(readonly vm: LoginVM) {
    super();
    this.state = { ...initialLoginState, rememberLogin: vm.rememberLogin };
    this.login = new LoginForm(this);
    this.register = new RegisterForm(this);
    this.forget = new ForgetForm(this);
  }

  override didMount(): void {
    this.disposed = false;
    ZRApp.endpoints.addOnLogin(this.forgetTyped);
  }

  override didUnMount(): void {
    this.disposed = true;
    ZRApp.endpoints.removeOnLogin(this.forgetTyped);
    this.codeTimes.stop();
  }

  private readonly forgetTyped = () => this.change(emptyFields);

  change(fields: Partial<LoginState>): void {
    const state = { ...this.state, ...fields };
    this.state = { ...state, ...this.codeState(state) };
    this.notifyListener();
  }

  /** What the field of a password that is being chosen shows and does. */
  passwordField(field: NewPassword) {
    const visible = this.state[`${field}Visible`];
    return {
      value: this.state[field],
      onText: (text: string) => this.change({ [field]: text }),
      visible,
      onToggle: () => this.change({ [`${field}Visible`]: !visible }),
    };
  }

  /** The same for the code of such a form. */
  codeField(form: AccountForm) {
    const { state } = this;
    return {
      value: state[`${form}Code`],
      onText: (text: string) => this.change({ [`${form}Code`]: text }),
      phone: state[`${form}Phone`],
      sending: state[`${form}CodeSending`],
      countdown: state[`${form}CodeCountdown`],
    };
  }

  /** Makes replies on their way to this form too late. */
  revise(form: FormName): void {
    this.revisions[form] += 1;
  }

  /** Whether the form still shows this phone, as it did at that revision. */
  isCurrentCodeForm(form: FormName, phone: string, revision: number): boolean {
    if (this.disposed || revision !== this.revisions[form]) return false;
    const { state } = this;
    if (state.registerOpen) return form === 'register' && state.registerPhone === phone;
    if (state.forgetOpen) return form === 'forget' && state.forgetPhone === phone;
    return form === 'login' && state.loginMode === 'sms' && normalizePhone(state.phone) === phone;
  }

  /** Tells later whether the form is still as it is now. */
  watch(form: FormName, phone: string): () => boolean {
    const revision = this.revisions[form];
    return () => this.isCurrentCodeForm(form, phone, revision);
  }

  isSendingCode(phone: string): boolean {
    return this.codeTimes.isSending(phone);
  }

  /** Has a code sent; `send` is told whether the form still waits for it. */
  async requestCode(
    form: FormName,
    phone: string,
    send: (isCurrent: () => boolean) => Promise<void>,
  ): Promise<void> {
    if (!isMainlandMobile(phone)) return toast.error('请输入正确的大陆手机号');
    if (!this.codeTimes.begin(phone)) return undefined;
    const isCurrent = this.watch(form, phone);
    try {
      await send(isCurrent);
    } catch (failure) {
      if (isCurrent()) toast.error(failureMessage(failure, '验证码发送失败，请稍后重试'));
    } finally {
      this.codeTimes.finish(phone);
    }
  }

  /** Starts the phone's countdown, and empties the code fields that the new code belongs in. */
  codeSent(phone: string, kind: FormName): void {
    if (this.disposed) return;
    const { state } = this;
    this.codeTimes.sent(phone);
    this.change({
      ...(kind !== 'forget' && normalizePhone(state.phone) === phone && { smsCode: '' }),
      ...(kind === 'register' && state.registerPhone === phone && { registerCode: '' }),
      ...(kind === 'forget' && state.forgetPhone === phone && { forgetCode: '' }),
    });
  }

  private codeState({ phone, registerPhone, forgetPhone }: LoginState): Partial<LoginState> {
    const { codeTimes } = this;
    const loginPhone = normalizePhone(phone);
    return {
      smsCodeCountdown: codeTimes.countdown(loginPhone),
      smsCodeSending: codeTimes.isSending(loginPhone),
      registerCodeCountdown: codeTimes.countdown(registerPhone),
      registerCodeSending: codeTimes.isSending(registerPhone),
      forgetCodeCountdown: codeTimes.countdown(forgetPhone),
      forgetCodeSending: codeTimes.isSending(forgetPhone),
    };
  }
}
