import { FriendApplyState } from '../../base/Service/FriendApply';
import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { failureMessage, logFailure } from '../../base/Utils/Failure';
import { im } from '../../im';
import type { CMDContent } from '../../im/contents/CMDContent';
import type { Message } from '../../im/Message';
import { Turns } from '../../im/Turns';

/** A request as the service lists it; `to_*` is the other person. */
export interface ListedApply {
  to_uid: string;
  to_name: string;
  remark: string;
  status: FriendApplyState;
  token?: string;
}

const LOAD_FAILED = '好友申请加载失败，请重试';

/** The friend requests to this user. One is accepted at a time. */
export class NewFriendVM extends ProviderListener {
  friendApplys: ListedApply[] = [];
  readonly reading = new LatestRead(() => this.notifyListener());
  /** A request is being accepted, or its record cleaned up afterwards. */
  sureLoading = false;
  currentFriendApply?: ListedApply;
  actionError = '';
  /** Accepted, but its record is still on the service. */
  cleanupApply?: ListedApply;

  private active = false;
  private loadFailureMessage = LOAD_FAILED;
  /** Once at a time: others may ask without end. */
  private readonly news = new Turns(async () => {
    await this.reloadFriendApply(LOAD_FAILED);
    // New requests have been counted, but the user is looking at them.
    if (this.active && !this.reading.error) markAllRead();
  });

  override didMount(): void {
    this.active = true;
    im.chatManager.addCMDListener(this.onCommand);
    markAllRead();
    this.reloadFriendApply();
  }

  override didUnMount(): void {
    this.active = false;
    this.reading.drop();
    im.chatManager.removeCMDListener(this.onCommand);
  }

  /** `message` says what a failure means; without one it is that of the last reading. */
  async reloadFriendApply(message = this.loadFailureMessage): Promise<void> {
    if (!this.active) return;
    this.loadFailureMessage = message;
    const take = (applies?: ListedApply[]) => {
      this.friendApplys = applies || [];
    };
    await this.reading.run(
      () => this.getFriendApply(),
      take,
      () => message,
    );
  }

  async friendSure(apply: ListedApply): Promise<void> {
    const accepted = apply.status === FriendApplyState.accepted;
    if (!this.active || this.sureLoading || this.cleanupApply || accepted) return;
    this.sureLoading = true;
    this.currentFriendApply = apply;
    this.actionError = '';
    this.notifyListener();
    try {
      await ZRApp.dataSource.commonDataSource.friendSure(apply.token ?? '');
    } catch (failure) {
      this.endAction(failureMessage(failure, '好友确认失败，请重试'));
      return;
    }
    if (!this.active) return;
    // A reading under way may still hold the request as open.
    this.reading.drop();
    for (const listed of [apply, ...this.friendApplys]) {
      if (listed.to_uid === apply.to_uid) listed.status = FriendApplyState.accepted;
    }
    this.notifyListener();
    await this.delFriendApply(apply);
  }

  async retryCleanup(): Promise<void> {
    if (!this.active || this.sureLoading || !this.cleanupApply) return;
    this.sureLoading = true;
    this.actionError = '';
    this.notifyListener();
    await this.delFriendApply(this.cleanupApply);
  }

  getFriendApply(): Promise<ListedApply[] | undefined> {
    return ZRApp.apiClient.get('/friend/apply', { param: { page_index: 1, page_size: 999 } });
  }

  /** The second half of accepting: the friendship stands, its request may go. */
  async delFriendApply(apply: ListedApply): Promise<void> {
    try {
      await ZRApp.apiClient.delete(`/friend/apply/${encodeURIComponent(apply.to_uid)}`);
    } catch (failure) {
      logFailure('好友申请清理失败', failure);
      this.cleanupApply = apply;
      this.endAction('好友已添加，但申请记录清理失败，请重试');
      return;
    }
    if (!this.active) return;
    this.cleanupApply = undefined;
    await this.reloadFriendApply('好友已添加，申请列表刷新失败，请重试');
    this.endAction();
  }

  private endAction(error = ''): void {
    if (!this.active) return;
    this.actionError = error;
    this.sureLoading = false;
    this.notifyListener();
  }

  private readonly onCommand = ({ content }: Message) => {
    const command = content as CMDContent;
    // Accepted in another tab, or by the other person.
    const isAccepted = command.read('friendAccept') && !this.sureLoading;
    if (isAccepted || command.read('friendRequest')) this.news.run();
  };
}

function markAllRead(): void {
  ZRApp.shared.friendApplyMarkAllReaded().catch((failure) => logFailure('好友申请标记已读失败', failure));
}
