/*
 * Gives the profile card its data and saves changes to it. The getters read the login on every
 * access, so a save writes to the service first, then to the login, and then notifies the
 * listeners. While mounted, the model also listens for channel info and notifies when it concerns
 * this user. Failed saves come back as false rather than as exceptions.
 */
import { im } from '../../../im';
import { Channel, type ChannelInfo } from '../../../im/Channel';
import type { Requests } from '../../../im/requests';
import { ChannelTypePerson } from '../../../im/wire';
import { refreshUserAvatar } from '../../Service/AvatarUpdate';
import { ProviderListener } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage, logFailure } from '../../Utils/Failure';
import { Sex } from '../Form/Sex';
import { toast } from '../Look/toast';

/** The user's own profile. The login holds it; nothing is kept here. */
export class MeInfoVM extends ProviderListener {
  get uid(): string {
    return ZRApp.loginInfo.uid;
  }
  get name(): string {
    return ZRApp.loginInfo.name;
  }
  get shortNo(): string {
    return ZRApp.loginInfo.shortNo;
  }
  /**
   * Whatever isn't `Sex.Female`, an unset value included, reads as male.
   */
  get sex(): Sex {
    return ZRApp.loginInfo.sex === Sex.Female ? Sex.Female : Sex.Male;
  }

  avatar(): string {
    return ZRApp.shared.avatarUser(this.uid);
  }

  override didMount(): void {
    im.channelManager.addListener(this.onChannelInfo);
  }

  override didUnMount(): void {
    im.channelManager.removeListener(this.onChannelInfo);
  }

  /** Whether the picture has arrived. */
  async uploadAvatar(file: File): Promise<boolean> {
    const form = new FormData();
    form.append('file', file);
    try {
      await ZRApp.apiClient.post(`users/${encodeURIComponent(this.uid)}/avatar`, form);
      return true;
    } catch (failure) {
      logFailure('文件上传失败！->', failure);
      return false;
    }
  }

  /**
   * Reports a failed upload to the user, which `uploadAvatar` only logs.
   */
  async saveAvatar(file: File): Promise<boolean> {
    if (!(await this.uploadAvatar(file))) {
      toast.error('头像上传失败');
      return false;
    }
    // Not awaited: the picture is already uploaded, so a refresh that rejects is logged and the
    // save still counts as successful.
    refreshUserAvatar(this.uid).catch((failure) => logFailure('刷新用户头像的频道资料失败', failure));
    this.notifyListener();
    return true;
  }

  async saveName(name: string): Promise<boolean> {
    const trimmed = name.trim();
    if (!trimmed) {
      toast.error('名字不能为空！');
      return false;
    }
    // Compares the trimmed name, so added blanks alone cause no request.
    if (trimmed === this.name) return true;
    if (!(await this.updateMyInfo('name', trimmed))) return false;
    ZRApp.loginInfo.update({ name: trimmed });
    this.notifyListener();
    return true;
  }

  async saveSex(sex: Sex): Promise<boolean> {
    if (sex === this.sex) return true;
    if (!(await this.updateMyInfo('sex', String(sex)))) return false;
    ZRApp.loginInfo.update({ sex });
    this.notifyListener();
    return true;
  }

  /**
   * Sends a single field, such as `{ name: '阿夏' }`. It shows the error itself, so callers just
   * return false and must leave the login untouched.
   */
  async updateMyInfo(field: keyof Requests['user/current'], value: string): Promise<boolean> {
    try {
      await ZRApp.apiClient.put('user/current', { [field]: value });
      return true;
    } catch (failure) {
      toast.error(failureMessage(failure, '资料保存失败，请重试'));
      return false;
    }
  }

  /** The login has taken the new facts over by now. */
  private readonly onChannelInfo = ({ channel }: ChannelInfo) => {
    // An arrow function in a field, so adding and removing the listener pass the same reference
    // with `this` bound.
    if (channel.isEqual(new Channel(this.uid, ChannelTypePerson))) this.notifyListener();
  };
}
