import { toast } from '../../base/Components/Look/toast';
import { UserInfoVM } from '../../base/Components/UserInfo/UserInfoVM';

/** A friend's profile. */
export class ContactProfileVM extends UserInfoVM {
  protected override refreshFailed(): void {
    toast.error('好友资料读取失败，请重试');
  }
}
