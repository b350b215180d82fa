/*
 * Exercises LoginForms and its login, register and forget forms against a stubbed view model,
 * without rendering anything. Toasts are collected in a list, time runs on a fake clock, and
 * requests can be held open to test what happens when the form changes before the reply. Each test
 * starts with fresh forms and stubs that answer as for a registered phone.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { LoginForms } from './LoginForms';
import type { LoginVM } from './LoginVM';

/**
 * Hoisted because vi.mock is moved above the imports, and its factory would otherwise reach this
 * list before it exists.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../base/Components/Look/toast', () => {
  // The four kinds of toast share one list, so the tests check texts and their order but not the
  // kind.
  const say = (text: string) => void said.push(text);
  return { toast: { success: say, error: say, info: say, warning: say } };
});

const phone = '13800138000';
/**
 * Meets the rules for new passwords at their shortest: eight characters, with letters, a digit and
 * punctuation.
 */
const password = 'secret-1';
const vm = {
  rememberLogin: true,
  requestLoginWithUsernameAndPwd: vi.fn(),
  requestLoginWithSMSCode: vi.fn(),
  requestRegister: vi.fn(),
  requestLoginCode: vi.fn(),
  requestRegisterCode: vi.fn(),
  requestForgetPwdCode: vi.fn(),
  requestResetPwd: vi.fn(),
};
let forms: LoginForms;

/** A request of the view model that stays open until told. */
function hold(request: keyof Omit<typeof vm, 'rememberLogin'>) {
  // Placeholders until the promise below is created. Its executor runs at once, so the functions
  // returned are the real ones.
  let end = { resolve: (_reply?: unknown) => {}, reject: (_failure: unknown) => {} };
  // Holds only the next call; later ones get the default reply again.
  vm[request].mockReturnValueOnce(
    new Promise((resolve, reject) => {
      end = { resolve, reject };
    }),
  );
  return end;
}

beforeEach(() => {
  // Must come before the forms are created, so that their deadlines and intervals use the fake
  // clock.
  vi.useFakeTimers();
  said.length = 0;
  for (const request of Object.values(vm)) {
    // Skips the rememberLogin flag. The reset also drops replies that an earlier test queued or
    // changed.
    if (typeof request === 'function') request.mockReset().mockResolvedValue({ exist: 1 });
  }
  forms = new LoginForms(vm as unknown as LoginVM);
});

afterEach(() => {
  // Ends the forms while the fake clock is still in place, so their timers are cleared on the
  // clock they were started on.
  forms.didUnMount();
  vi.useRealTimers();
});

describe('login', () => {
  test.each([
    [{ agreementAccepted: false }, '请先阅读并同意用户协议和隐私协议'],
    [{ phone: ' ' }, '请输入手机号'],
    [{ phone: '1380' }, '请输入正确的大陆手机号'],
    [{ smsCode: '' }, '请输入验证码'],
    [{ loginMode: 'password', phone: '' }, '请输入账号'],
    [{ loginMode: 'password', password: '' }, '请输入密码'],
  ] as const)('refuses %j', async (wrong, message) => {
    // The form is complete except for the one wrong value, which is spread last so that it wins.
    forms.change({ agreementAccepted: true, phone, smsCode: '1234', password, ...wrong });
    await forms.login.submitLogin();
    expect(said).toEqual([message]);
    expect(vm.requestLoginWithSMSCode).not.toHaveBeenCalled();
    expect(vm.requestLoginWithUsernameAndPwd).not.toHaveBeenCalled();
  });

  test('sends the bare phone with its code, and the account with its password', async () => {
    forms.change({ agreementAccepted: true, phone: '138 0013 8000', smsCode: '1234', password });
    await forms.login.submitLogin();
    forms.login.changeLoginMode('password');
    // The phone is still written with spaces here, so this also covers their removal from the
    // account.
    await forms.login.submitLogin();
    expect(vm.requestLoginWithSMSCode).toHaveBeenCalledWith('0086', phone, '1234');
    expect(vm.requestLoginWithUsernameAndPwd).toHaveBeenCalledWith(`0086${phone}`, password);
  });

  // The three outcomes: the service's own message, the fallback for an empty one, and the notice
  // for an unknown account.
  test.each([
    [{ msg: '密码不正确' }, '密码不正确', false],
    [{ msg: '' }, '登录失败，请稍后重试', false],
    [{ msg: '账号不存在' }, '', true],
  ])('after %j the form shows %j', async (failure, formError, unregisteredNoticeOpen) => {
    forms.change({ agreementAccepted: true, phone, smsCode: '1234' });
    vm.requestLoginWithSMSCode.mockRejectedValue(failure);
    await forms.login.submitLogin();
    // A failed login must keep what was typed, so that it can be corrected.
    expect(forms.state).toMatchObject({ formError, unregisteredNoticeOpen, phone, smsCode: '1234' });
    expect(said).toEqual(formError ? [formError] : []);
  });
});

describe('codes', () => {
  test('a phone waits 60 seconds for its next code, on every card that shows it', async () => {
    forms.change({ phone, smsCode: '1' });
    await forms.login.requestSMSLoginCode();
    expect(said).toEqual(['验证码已发送']);
    // Asking for a new code also empties the field, as the old 1 is of no more use.
    expect(forms.state).toMatchObject({ smsCodeCountdown: 60, smsCodeSending: false, smsCode: '' });
    vi.advanceTimersByTime(2000);
    forms.register.openRegister();
    // The register card takes over the phone and its wait with it: 60 seconds less the 2 that
    // passed.
    expect(forms.state.registerCodeCountdown).toBe(58);
    await forms.register.requestRegisterCode();
    expect(vm.requestRegisterCode).not.toHaveBeenCalled();
    vi.advanceTimersByTime(58_000);
    expect(forms.state.registerCodeCountdown).toBe(0);
    // The interval has to stop itself when the last deadline passes, not only when the page
    // closes.
    expect(vi.getTimerCount()).toBe(0);
  });

  test('an unknown phone gets its code too, and the notice instead of a toast', async () => {
    vm.requestLoginCode.mockResolvedValue({ exist: 0 });
    forms.change({ phone });
    await forms.login.requestSMSLoginCode();
    expect(forms.state).toMatchObject({ unregisteredNoticeOpen: true, smsCodeCountdown: 60 });
    // The wait starts as usual; only the announcement differs.
    expect(said).toEqual([]);
  });

  // The default reply says that the phone exists, which is a refusal here. No wait follows, so the
  // countdown stays at 0.
  test('a phone that has an account gets no code to register', async () => {
    forms.change({ registerOpen: true, registerPhone: phone });
    await forms.register.requestRegisterCode();
    expect(said).toEqual(['该手机号已经注册，请直接登录']);
    expect(forms.state).toMatchObject({ registerCodeCountdown: 0, registerCodeSending: false });
  });

  test('a form that has changed meanwhile hears nothing, but the phone still waits', async () => {
    const { resolve } = hold('requestLoginCode');
    forms.change({ phone, agreementAccepted: true, smsCode: '1234' });
    const request = forms.login.requestSMSLoginCode();
    // The form is complete, so only the code still on its way holds this login back.
    await forms.login.submitLogin();
    expect(vm.requestLoginWithSMSCode).not.toHaveBeenCalled();
    forms.login.changeLoginPhone('13900139000');
    // This reply would open the notice if the form still showed the first phone.
    resolve({ exist: 0 });
    await request;
    expect(said).toEqual([]);
    expect(forms.state).toMatchObject({ smsCodeCountdown: 0, unregisteredNoticeOpen: false });
    forms.login.changeLoginPhone(phone);
    // Still the full 60, since the fake clock hasn't moved since the code was sent.
    expect(forms.state.smsCodeCountdown).toBe(60);
  });

  test('a code that could not be sent says why and can be asked for again', async () => {
    vm.requestForgetPwdCode.mockRejectedValue({ msg: '该手机号未注册' });
    forms.change({ forgetOpen: true, forgetPhone: phone });
    await forms.forget.requestForgetPwdCode();
    expect(said).toEqual(['该手机号未注册']);
    expect(forms.state).toMatchObject({ forgetCodeCountdown: 0, forgetCodeSending: false });
  });
});

describe('a new account', () => {
  // A bare 86 in front is the case where the cards differ: the forget card strips it, the register
  // card leaves its phone empty. Text that is no number is taken by neither.
  test.each([
    [phone, phone, phone],
    [`+86${phone}`, phone, phone],
    [`0086${phone}`, phone, phone],
    [`86${phone}`, '', phone],
    ['知夏', '', ''],
  ])('takes the phone of %s along', (typed, registerPhone, forgetPhone) => {
    forms.change({ phone: typed, smsCode: '1234' });
    forms.register.openRegister();
    forms.register.closeRegister();
    forms.forget.openForgetPwd();
    // The code typed at login comes along too, and survives closing the register card.
    expect(forms.state).toMatchObject({ registerPhone, registerCode: '1234', forgetPhone });
  });

  test.each([
    [{ registerPhone: '138' }, '请输入正确的大陆手机号'],
    [
      { registerPassword: 'short' },
      '密码需为 8～14 位，且字母、数字、标点符号至少包含 2 种，不允许空格或中文',
    ],
    [{ registerPasswordConfirm: 'other' }, '两次输入的密码不一致'],
    [{ registerCode: '' }, '请输入验证码'],
    [{ registerAgreementAccepted: false }, '请先阅读并同意用户协议和隐私协议'],
    [{}, '该手机号已注册，请直接登录'],
  ])('registering with %j says %s', async (wrong, message) => {
    // Only the last case, with nothing wrong in the form, gets as far as this refusal. The others
    // are stopped by the form's own checks.
    vm.requestRegister.mockRejectedValue({ msg: '该手机号已注册，请直接登录' });
    forms.change({
      registerOpen: true,
      registerPhone: phone,
      registerPassword: password,
      registerPasswordConfirm: password,
      registerCode: '1234',
      registerAgreementAccepted: true,
      ...wrong,
    });
    await forms.register.submitRegister();
    expect(said).toEqual([message]);
    // A failure to register must not show up on the login card behind it.
    expect(forms.state).toMatchObject({ unregisteredNoticeOpen: false, formError: '' });
  });
});

describe('a new password', () => {
  // Runs after the outer beforeEach, so the forms already exist.
  beforeEach(() => {
    forms.change({
      forgetOpen: true,
      forgetPhone: phone,
      forgetCode: '1234',
      forgetPassword: password,
      forgetPasswordConfirm: password,
    });
  });

  test('leads back to the login with that phone', async () => {
    await forms.forget.submitForgetPwd();
    expect(vm.requestResetPwd).toHaveBeenCalledWith({ zone: '0086', phone, code: '1234', pwd: password });
    expect(said).toEqual(['密码已重置，请使用新密码登录']);
    expect(forms.state).toMatchObject({ loginMode: 'password', phone, password: '', forgetOpen: false });
    forms.forget.openForgetPwd();
    // Reopening remembers the phone, but neither the used code nor the password.
    expect(forms.state).toMatchObject({ forgetPhone: phone, forgetCode: '', forgetPassword: '' });
  });

  test('says nothing more once the phone has been changed', async () => {
    const { resolve } = hold('requestResetPwd');
    const request = forms.forget.submitForgetPwd();
    // The flag is set before the first await, so it can be seen without waiting.
    expect(forms.state.forgetSubmitting).toBe(true);
    forms.forget.changeForgetPhone('13900139000');
    resolve();
    await request;
    expect(said).toEqual([]);
    // The phone change itself ended the submitting state. The late success neither closes the card
    // nor switches the login mode.
    expect(forms.state).toMatchObject({ forgetOpen: true, forgetSubmitting: false, loginMode: 'sms' });
  });
});
