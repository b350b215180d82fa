import { StorageService } from '../Utils/StorageService';

/** Fields that may change while a login lasts. */
export type LoginProfile = Partial<
  Pick<LoginInfo, 'name' | 'shortNo' | 'sex' | 'chatPwd' | 'role' | 'isWork' | 'appID'>
>;

const profileKeys = {
  appID: 'app_id',
  shortNo: 'short_no',
  name: 'name',
  role: 'role',
  isWork: 'is_work',
  sex: 'sex',
  chatPwd: 'chat_pwd',
} as const;

/**
 * The account of this page, as stored. Several tabs share one stored login, and another tab may have
 * replaced or ended it since this page was loaded. So who writes what matters:
 * - `save` stores everything, token included. Only a login calls it.
 * - `update` changes single fields (name, number, sex, chat password). Everybody else uses it.
 * - `logout` ends the stored login because the user said so.
 * - `expire` ends it because the service no longer takes this page's token, and spares a newer login.
 */
export class LoginInfo {
  /** False keeps the login for this window only. */
  rememberLogin = true;
  appID = '';
  /** The public account number. */
  shortNo = '';
  uid = '';
  token = '';
  name = '';
  role = '';
  isWork = false;
  /** 1 male, 0 female. */
  sex = 0;
  /** Digest of the chat password; empty when none is set. */
  chatPwd = '';

  /** Tells the logins of several windows apart: the page address's "sid". */
  getSID(): string {
    return this.getQueryVariable('sid') || '';
  }

  /** The undecoded value of a query parameter of the page's address, or false when it has none. */
  getQueryVariable(name: string): string | false {
    for (const part of window.location.search.substring(1).split('&')) {
      const equals = part.indexOf('=');
      if (equals >= 0 && part.substring(0, equals) === name) return part.substring(equals + 1);
    }
    return false;
  }

  setStorageItemForSID(key: string, value: string): void {
    const storage = StorageService.shared;
    storage.setItem(key + this.getSID(), value, !this.rememberLogin);
    if (this.rememberLogin) storage.removeItem(key + this.getSID(), true);
    else this.removeSharedItem(key);
  }

  getStorageItemForSID(key: string): string | null {
    return StorageService.shared.getItem(key + this.getSID(), !this.rememberLogin);
  }

  removeStorageItemForSID(key: string): void {
    this.removeSharedItem(key);
    StorageService.shared.removeItem(key + this.getSID(), true);
  }

  /** What all windows share has room for one login, and holds somebody else's: that isn't ours to end. */
  get isPlaceTaken(): boolean {
    const uid = StorageService.shared.getItem(`uid${this.getSID()}`);
    return !!uid && uid !== this.uid && !!StorageService.shared.getItem(`token${this.getSID()}`);
  }

  /** Stores the whole login. Only for a login that has just succeeded. Throws when the browser refuses. */
  save(): void {
    const remember = this.rememberLogin ? '1' : '0';
    const rememberKey = `remember_login${this.getSID()}`;
    // "0" would hide somebody else's remembered login from new windows. Without it these look for one, and find none.
    if (this.rememberLogin || !this.isPlaceTaken) StorageService.shared.keep(rememberKey, remember);
    StorageService.shared.setItem(rememberKey, remember, true);
    this.storeField('appID');
    this.storeField('shortNo');
    this.setStorageItemForSID('uid', this.uid);
    this.setStorageItemForSID('token', this.token);
    this.storeField('name');
    this.storeField('role');
    this.storeField('isWork');
    this.storeField('sex');
    this.storeField('chatPwd');
  }

  /**
   * Changes these fields here, and in storage only while this page's login is the stored one. A field that is
   * undefined, since a reply may lack it, stays as it was.
   */
  update(fields: LoginProfile): void {
    const given = Object.entries(fields).filter(([, value]) => value !== undefined);
    Object.assign(this, Object.fromEntries(given));
    if (!this.isStored()) return;
    try {
      for (const [field] of given) this.storeField(field as keyof LoginProfile);
    } catch {
      // A full storage: the service tells them again after the next start.
    }
  }

  /** A chat password that was set in another tab locks and opens the chats of this one too. */
  readonly followChatPwd = () => {
    if (this.isStored()) this.chatPwd = this.getStorageItemForSID('chat_pwd') ?? '';
  };

  load(): void {
    const rememberKey = `remember_login${this.getSID()}`;
    const remember =
      StorageService.shared.getItem(rememberKey, true) ?? StorageService.shared.getItem(rememberKey, false);
    this.rememberLogin = remember !== '0';
    const read = (key: string) => this.getStorageItemForSID(key) ?? '';
    this.uid = read('uid');
    this.shortNo = read('short_no');
    this.token = read('token');
    this.name = read('name');
    this.appID = read('app_id');
    this.role = read('role');
    this.chatPwd = read('chat_pwd');
    this.isWork = read('is_work') === '1';
    this.sex = read('sex') === '1' ? 1 : 0;
  }

  isLogined(): boolean {
    return this.token !== '';
  }

  /** Empty once logged out, when `uid` still names the last account. What belongs to one account is keyed by it. */
  get activeUID(): string {
    return this.isLogined() ? this.uid : '';
  }

  /** Whether the stored login is still the one that this page runs with. */
  isStored(): boolean {
    return this.isLogined() && this.getStorageItemForSID('token') === this.token;
  }

  /** Another tab with the same login has just ended it. One that was replaced by a newer one may still be good. */
  isEndedBy({ key, oldValue, newValue }: StorageEvent): boolean {
    const isToken = key === `token${this.getSID()}` && newValue === null;
    return isToken && this.isLogined() && oldValue === this.token;
  }

  /** Somebody has logged in in another tab, and this page would be theirs after its next reload. */
  isBegunBy({ key, newValue }: StorageEvent): boolean {
    if (key !== `token${this.getSID()}` || !newValue || this.isLogined()) return false;
    const next = new LoginInfo();
    next.load();
    return next.isLogined();
  }

  /** Ends the login. Name, number, sex and the remember flag stay for the next one. */
  logout(): void {
    this.end((key) => this.removeStorageItemForSID(key));
  }

  /**
   * Ends the login that the service refused, but spares the stored one when another tab has replaced it, and one that
   * all windows share when this one was kept for its window only.
   */
  expire(): void {
    if (this.isStored()) {
      this.end((key) => StorageService.shared.removeItem(key + this.getSID(), !this.rememberLogin));
    } else this.token = '';
  }

  /** Plain storage shared by all windows, for features' own keys (which name the uid themselves). */
  setStorageItem(key: string, value: string): void {
    StorageService.shared.setItem(key, value);
  }

  getStorageItem(key: string): string | null {
    return StorageService.shared.getItem(key);
  }

  removeStorageItem(key: string): void {
    StorageService.shared.removeItem(key);
  }

  private end(remove: (key: string) => void): void {
    this.token = '';
    this.chatPwd = '';
    this.appID = '';
    this.role = '';
    for (const key of ['token', 'app_id', 'role', 'is_work', 'chat_pwd']) remove(key);
  }

  private removeSharedItem(key: string): void {
    if (!this.isPlaceTaken) StorageService.shared.removeItem(key + this.getSID());
  }

  private storeField(field: keyof LoginProfile): void {
    const value = this[field];
    const text = typeof value === 'string' ? value : value === true || value === 1 ? '1' : '0';
    this.setStorageItemForSID(profileKeys[field], text);
  }
}
