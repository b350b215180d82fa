import { type RouteContext, RouteContextConfig } from '../../Service/Route';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage } from '../../Utils/Failure';
import { toast } from '../Look/toast';
import { FriendApplyEditor } from './FriendApplyEditor';

export interface FriendApplyTarget {
  uid: string;
  vercode: string;
  /** Name of the group that both are in, if the person was found there. */
  groupName?: string;
}

/** Opens the page that asks somebody for friendship. It stays open, with its text, until that has succeeded. */
export function friendApplyPush(context: RouteContext, target: FriendApplyTarget, onSent: () => void): void {
  const { uid, vercode, groupName } = target;
  let remark = `我是${groupName ? `群聊"${groupName}"的` : ''}${ZRApp.loginInfo.name}`;
  let sending = false;
  const change = (text: string) => {
    remark = text;
    context.disable(!text);
  };
  const send = async () => {
    if (sending || !remark.trim()) return;
    sending = true;
    context.loading(true);
    let sent = false;
    try {
      await ZRApp.dataSource.commonDataSource.friendApply({ uid, remark, vercode });
      sent = true;
    } catch (failure) {
      toast.error(failureMessage(failure, '好友申请发送失败，请重试'));
    }
    sending = false;
    context.loading(false);
    if (sent) onSent();
  };
  context.push(
    <FriendApplyEditor placeholder={remark} onMessage={change} />,
    new RouteContextConfig({
      title: '申请添加朋友',
      showFinishButton: true,
      onFinishContext: (button) => button.disable(false),
      onFinish: send,
      canPop: () => !sending,
    }),
  );
}
