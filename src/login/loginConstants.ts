/** States of a login by QR code, as the service names them. */
export enum LoginStatus {
  /** A code is to be fetched. */
  getUUID = 'getUUID',
  waitScan = 'waitScan',
  /** A phone has read the code; who it belongs to is known. */
  scanned = 'scanned',
  /** The scan was confirmed. */
  authed = 'authed',
  /** The code is no longer valid, or the login by QR code has failed. */
  expired = 'expired',
}

export enum LoginType {
  qrcode = 0,
  phone = 1,
}

/** Messages of failures that mean: there is no such account. */
export const UNREGISTERED_ERROR_PATTERN = /(?:用户|账号|帐号)不存在|尚未注册|未注册/;

export const MAINLAND_MOBILE_PATTERN = /^1\d{10}$/;

/** Country code, sent with every phone number. */
export const PHONE_ZONE = '0086';

export type LoginMode = 'sms' | 'password';

/** What the three cards of the login page hold at first. */
export const initialLoginState = {
  loginMode: 'sms' as LoginMode,
  /** Phone number or account: one field serves both modes. */
  phone: '',
  password: '',
  smsCode: '',
  rememberLogin: true,
  agreementAccepted: false,
  passwordVisible: false,
  formError: '',
  smsCodeCountdown: 0,
  smsCodeSending: false,
  unregisteredNoticeOpen: false,

  registerOpen: false,
  registerPhone: '',
  registerPassword: '',
  registerPasswordConfirm: '',
  registerCode: '',
  registerPasswordVisible: false,
  registerPasswordConfirmVisible: false,
  registerAgreementAccepted: false,
  registerCodeCountdown: 0,
  registerCodeSending: false,

  forgetOpen: false,
  forgetPhone: '',
  forgetCode: '',
  forgetPassword: '',
  forgetPasswordConfirm: '',
  forgetPasswordVisible: false,
  forgetPasswordConfirmVisible: false,
  forgetCodeCountdown: 0,
  forgetCodeSending: false,
  forgetSubmitting: false,
};

export type LoginState = typeof initialLoginState;
