import type { APIClient } from '../base/Service/APIClient';
import { ProviderListener } from '../base/Service/Provider';
import { ZRApp } from '../base/Service/ZRApp';
import { failureMessage } from '../base/Utils/Failure';
import type { LoginDevice, Requests } from '../im/requests';
import { LoginStatus, LoginType } from './loginConstants';

interface StatusReply {
  status?: string;
  /** Who has scanned the code. */
  uid?: string;
  auth_code?: string;
}

export interface LoginReply {
  app_id?: string;
  uid: string;
  short_no?: string;
  token: string;
  name?: string;
  sex?: number;
  /** Digest of the chat password. */
  chat_pwd?: string;
}

/** `exist` says whether the phone has an account, 1 or 0. */
export interface CodeReply {
  exist?: number;
}

export interface RegisterFields {
  zone: string;
  phone: string;
  password: string;
  code: string;
}

export interface ResetFields {
  zone: string;
  phone: string;
  code: string;
  pwd: string;
}

const pollPause = 1000;
/** Failed status requests in a row that end the login by QR code. */
const pullErrorLimit = 10;
/** A request without an answer would block every login, so it counts as failed after this time. */
const patience = 20_000;

/**
 * Every exchange with the service before somebody is logged in. The login by QR code runs by itself while the
 * page is shown; its requests note the generation they belong to, and a late reply of an older one changes
 * nothing.
 */
export class LoginVM extends ProviderListener {
  loginStatus = LoginStatus.getUUID;
  qrcodeLoading = false;
  uuid?: string;
  /** What the QR code says. */
  qrcode?: string;
  qrcodeError = '';
  /** Who has scanned the code. */
  uid?: string;
  rememberLogin = ZRApp.loginInfo.rememberLogin;
  /** A login of any kind is under way. */
  loginLoading = false;

  /** New codes that are fetched by themselves after expiries in a row. */
  readonly expireMaxTryCount = 5;
  private expireCount = 0;
  private pullErrorCount = 0;
  private disposed = false;
  private qrGeneration = 0;
  private pollTimer?: ReturnType<typeof setTimeout>;
  private pollingGeneration?: number;
  private qrAuthenticating = false;
  private authenticationGeneration = 0;
  private autoRefreshing = true;
  private type = LoginType.qrcode;

  constructor(private readonly api: Pick<APIClient, 'get' | 'post'> = ZRApp.apiClient) {
    super();
  }

  /** False while the code waits for the user to refresh it. */
  get autoRefresh(): boolean {
    return this.autoRefreshing;
  }
  set autoRefresh(autoRefresh: boolean) {
    this.autoRefreshing = autoRefresh;
    this.notifyListener();
    if (autoRefresh) this.reStartAdvance();
  }

  get loginType(): LoginType {
    return this.type;
  }
  set loginType(type: LoginType) {
    if (type !== this.type) {
      this.invalidateQRCode();
      this.type = type;
      if (type === LoginType.qrcode) this.reStartAdvance();
    }
    this.notifyListener();
  }

  override didMount(): void {
    this.disposed = false;
    this.advance();
  }

  override didUnMount(): void {
    this.disposed = true;
    this.authenticationGeneration += 1;
    this.invalidateQRCode();
    this.loginLoading = false;
  }

  showAvatar(): boolean {
    return this.loginStatus === LoginStatus.scanned && !!this.uid;
  }

  getDevice() {
    const { deviceId, deviceName, deviceModel } = ZRApp.shared;
    return { device_id: deviceId, device_name: deviceName, device_model: deviceModel };
  }

  // Login by QR code

  /** Starts over with a fresh code. */
  reStartAdvance(): void {
    if (this.disposed) return;
    this.invalidateQRCode();
    this.expireCount = 0;
    this.pullErrorCount = 0;
    this.uuid = undefined;
    this.qrcode = undefined;
    this.uid = undefined;
    this.qrcodeError = '';
    this.loginStatus = LoginStatus.getUUID;
    this.autoRefreshing = true;
    this.notifyListener();
    this.advance();
  }

  /** One step, by the current status. */
  advance(reply?: StatusReply): void {
    if (this.disposed || this.type !== LoginType.qrcode) return;
    switch (this.loginStatus) {
      case LoginStatus.getUUID:
        this.requestUUID();
        break;
      case LoginStatus.waitScan:
        this.pullLoginStatus(this.uuid);
        break;
      case LoginStatus.scanned:
        this.uid = reply?.uid;
        this.notifyListener();
        this.pullLoginStatus(this.uuid);
        break;
      case LoginStatus.authed:
        this.expireCount = 0;
        this.pullErrorCount = 0;
        this.requestLogin(reply?.auth_code);
        break;
      case LoginStatus.expired:
        this.expireCount += 1;
        if (this.expireCount > this.expireMaxTryCount) {
          this.autoRefresh = false;
        } else {
          this.loginStatus = LoginStatus.getUUID;
          this.advance();
        }
    }
  }

  async requestUUID(): Promise<void> {
    if (this.qrcodeLoading) return;
    const isCurrent = this.qrStep();
    this.qrcodeLoading = true;
    this.qrcodeError = '';
    this.notifyListener();
    try {
      const reply = await this.get<{ uuid?: string; qrcode?: string }>('user/loginuuid', this.getDevice());
      if (!isCurrent()) return;
      if (!reply?.uuid || !reply.qrcode) throw new Error('二维码响应无效，请点击刷新');
      this.uuid = reply.uuid;
      this.qrcode = reply.qrcode;
      this.loginStatus = LoginStatus.waitScan;
    } catch (failure) {
      if (!isCurrent()) return;
      this.failQRCode(failure, '二维码加载失败，请点击刷新');
    }
    this.qrcodeLoading = false;
    this.notifyListener();
    if (this.loginStatus === LoginStatus.waitScan) this.advance();
  }

  async pullLoginStatus(uuid?: string): Promise<void> {
    const generation = this.qrGeneration;
    if (!uuid || uuid !== this.uuid || this.pollingGeneration === generation) return;
    const isCurrent = this.qrStep();
    this.pollingGeneration = generation;
    let reply: StatusReply | undefined;
    let failure: unknown;
    try {
      reply = await this.get<StatusReply>('user/loginstatus', { uuid });
    } catch (error) {
      failure = error;
    }
    if (this.pollingGeneration === generation) this.pollingGeneration = undefined;
    if (!isCurrent() || uuid !== this.uuid) return;
    if (reply) this.takeStatus(reply);
    else this.pullFailed(failure);
  }

  /** Trades the scan's authorisation for a login. */
  async requestLogin(authCode?: string): Promise<void> {
    if (this.loginLoading) return;
    const isCurrent = this.qrStep();
    this.loginLoading = true;
    this.qrAuthenticating = true;
    this.notifyListener();
    try {
      if (!authCode) throw new Error('扫码授权已失效，请刷新二维码');
      const reply = await this.post<LoginReply>(`user/login_authcode/${encodeURIComponent(authCode)}`);
      if (!isCurrent()) return;
      if (!isLogin(reply)) throw new Error('扫码登录失败，请刷新二维码');
      this.loginSuccess(reply);
    } catch (failure) {
      if (!isCurrent()) return;
      this.failQRCode(failure, '扫码登录失败，请刷新二维码重试');
      this.qrAuthenticating = false;
      this.loginLoading = false;
      this.notifyListener();
    }
  }

  // Login by password or SMS code

  async requestLoginWithUsernameAndPwd(username: string, password: string): Promise<void> {
    await this.login('user/login', { username, password });
  }

  requestLoginWithSMSCode(zone: string, phone: string, code: string): Promise<LoginReply | undefined> {
    return this.login('user/login', { login_type: 'sms', zone, phone, code });
  }

  requestRegister(fields: RegisterFields): Promise<LoginReply | undefined> {
    return this.login('user/register', { ...fields, name: '', invite_code: '' });
  }

  requestLoginCode(zone: string, phone: string): Promise<CodeReply | undefined> {
    return this.post('user/sms/logincode', { zone, phone } satisfies Requests['user/sms/logincode']);
  }

  requestRegisterCode(zone: string, phone: string): Promise<CodeReply | undefined> {
    return this.post('user/sms/registercode', { zone, phone } satisfies Requests['user/sms/registercode']);
  }

  async requestForgetPwdCode(zone: string, phone: string): Promise<void> {
    await this.post('user/sms/forgetpwd', { zone, phone } satisfies Requests['user/sms/forgetpwd']);
  }

  async requestResetPwd(fields: ResetFields): Promise<void> {
    await this.post('user/pwdforget', fields satisfies Requests['user/pwdforget']);
  }

  /** Stores the login and tells the application, which then loads the page again. */
  loginSuccess(reply: LoginReply): void {
    const login = ZRApp.loginInfo;
    login.appID = reply.app_id ?? '';
    login.uid = reply.uid;
    login.shortNo = reply.short_no ?? '';
    login.token = reply.token;
    login.name = reply.name ?? '';
    login.sex = reply.sex ?? 0;
    login.chatPwd = reply.chat_pwd ?? '';
    // Somebody else may be remembered here, and would be logged out.
    this.store(this.rememberLogin && !login.isPlaceTaken);
    this.invalidateQRCode();
    // Busy until the next page is there: another login would end this one.
    this.loginLoading = true;
    this.notifyListener();
    ZRApp.endpoints.callOnLogin();
  }

  /** Where it can't be remembered it is kept for this window: the storage that all windows share may be full. */
  private store(remember: boolean): void {
    const login = ZRApp.loginInfo;
    login.rememberLogin = remember;
    try {
      login.save();
    } catch {
      if (!remember) {
        login.logout();
        throw new Error('浏览器无法保存登录，请检查存储空间和网站权限');
      }
      this.store(false);
    }
  }

  private async login<Path extends 'user/login' | 'user/register'>(
    path: Path,
    fields: Requests[Path],
  ): Promise<LoginReply | undefined> {
    if (this.disposed || this.loginLoading) return undefined;
    this.authenticationGeneration += 1;
    const generation = this.authenticationGeneration;
    const isCurrent = () => !this.disposed && generation === this.authenticationGeneration;
    this.loginLoading = true;
    this.notifyListener();
    try {
      const from: LoginDevice = { flag: 1, device: this.getDevice() };
      const reply = await this.post<LoginReply>(path, { ...fields, ...from });
      if (!isLogin(reply)) throw new Error();
      if (isCurrent()) this.loginSuccess(reply);
      return reply;
    } catch (failure) {
      if (isCurrent()) {
        this.loginLoading = false;
        this.notifyListener();
        // A scan confirmed meanwhile found this login in its way, and its code can't be used any more.
        if (this.loginStatus === LoginStatus.authed) this.reStartAdvance();
      }
      throw failure;
    }
  }

  private takeStatus(reply: StatusReply): void {
    this.pullErrorCount = 0;
    switch (reply.status) {
      case LoginStatus.waitScan:
      case LoginStatus.scanned:
        this.loginStatus = reply.status;
        if (reply.status === LoginStatus.scanned) this.uid = reply.uid;
        this.notifyListener();
        this.schedule(reply);
        break;
      case LoginStatus.authed:
      case LoginStatus.expired:
        this.loginStatus = reply.status;
        this.advance(reply);
        break;
      default:
        this.failQRCode(new Error('扫码状态无效，请刷新二维码'));
        this.notifyListener();
    }
  }

  private pullFailed(failure: unknown): void {
    this.pullErrorCount += 1;
    if (this.pullErrorCount < pullErrorLimit) {
      this.schedule({ uid: this.uid });
    } else {
      this.failQRCode(failure, '获取扫码状态失败，请点击刷新');
      this.notifyListener();
    }
  }

  private schedule(reply: StatusReply): void {
    const isCurrent = this.qrStep();
    clearTimeout(this.pollTimer);
    this.pollTimer = setTimeout(() => {
      this.pollTimer = undefined;
      if (isCurrent()) this.advance(reply);
    }, pollPause);
  }

  /** Rests until the user refreshes the code. */
  private failQRCode(failure: unknown, fallback?: string): void {
    this.qrcodeError = failureMessage(failure, fallback);
    this.autoRefreshing = false;
    this.loginStatus = LoginStatus.expired;
  }

  /** Whether the step that starts now still counts when its reply arrives. */
  private qrStep(): () => boolean {
    const generation = this.qrGeneration;
    return () => !this.disposed && generation === this.qrGeneration && this.type === LoginType.qrcode;
  }

  private invalidateQRCode(): void {
    this.qrGeneration += 1;
    clearTimeout(this.pollTimer);
    this.pollTimer = undefined;
    this.pollingGeneration = undefined;
    this.qrcodeLoading = false;
    if (this.qrAuthenticating) this.loginLoading = false;
    this.qrAuthenticating = false;
  }

  private get<T>(path: string, param: Record<string, unknown>): Promise<T | undefined> {
    return this.api.get(path, { param, signal: AbortSignal.timeout(patience) });
  }

  private post<T>(path: string, data?: object): Promise<T | undefined> {
    return this.api.post(path, data, { signal: AbortSignal.timeout(patience) });
  }
}

/** Whatever stands between page and service may answer in its place, with a page of its own. */
function isLogin(reply: LoginReply | undefined): reply is LoginReply {
  return !!reply?.uid && !!reply.token;
}
