import { toast } from '../../base/Components/Look/toast';
import { UserInfoVM } from '../../base/Components/UserInfo/UserInfoVM';
import type { RouteContext } from '../../base/Service/Route';
import type { Row } from '../../base/Service/Section';
import { ZRApp } from '../../base/Service/ZRApp';
import { failureMessage } from '../../base/Utils/Failure';
import { im } from '../../im';

interface RemarkReadback {
  remark: string;
  message: string;
}

/** A friend's profile, with the remark that can be changed in place. */
export class ContactProfileVM extends UserInfoVM {
  editingRemark = false;
  remarkDraft = '';
  savingRemark = false;
  /** A remark that was saved, but that no profile read since has shown. It blocks further changes. */
  remarkReadback?: RemarkReadback;
  /** What the registered rows and actions ask for the profile. The page has no sub-pages. */
  readonly routeContext = contextWithoutPages();

  editRemark(): void {
    if (this.remarkReadback) return;
    this.remarkDraft = this.remark;
    this.editingRemark = true;
    this.notifyListener();
  }

  changeDraft(text: string): void {
    this.remarkDraft = text;
    this.notifyListener();
  }

  async saveRemark(): Promise<void> {
    if (!this.mounted || !this.editingRemark || this.savingRemark) return;
    const remark = this.remarkDraft.trim();
    if (remark === this.remark) {
      this.editingRemark = false;
      this.notifyListener();
      return;
    }
    this.setSaving(true);
    try {
      await ZRApp.dataSource.commonDataSource.userRemark(this.uid, remark);
      this.editingRemark = false;
      await this.readSavedRemark(remark);
    } catch (failure) {
      const told = failureMessage(failure, '设置备注失败');
      // Whoever has gone on to somebody else would take it for that one's.
      toast.error(this.mounted ? told : `${this.displayName()}的备注：${told}`);
    }
    this.setSaving(false);
  }

  async retryRemarkReadback(): Promise<void> {
    if (!this.remarkReadback || this.savingRemark) return;
    this.setSaving(true);
    await this.readSavedRemark(this.remarkReadback.remark);
    this.setSaving(false);
  }

  override async reloadChannelInfo(): Promise<void> {
    await super.reloadChannelInfo();
    if (this.remarkReadback?.remark !== this.remark) return;
    this.remarkReadback = undefined;
    this.notifyListener();
  }

  /** The rows of a registered section. */
  rowsOf(sectionID: string): Row[] {
    this.giveRouteData(this.routeContext);
    return ZRApp.sectionManager.section(sectionID, this.routeContext)?.rows ?? [];
  }

  protected override refreshFailed(): void {
    // Beside a remark that is being confirmed stands its own message.
    if (!this.savingRemark) toast.error('好友资料读取失败，请重试');
  }

  private async readSavedRemark(remark: string): Promise<void> {
    const say = (message: string) => {
      this.remarkReadback = { remark, message };
      this.notifyListener();
    };
    say('备注已保存，正在确认最新资料');
    try {
      await im.channelManager.fetchChannelInfo(this.channel);
      await this.refreshProfileInfo();
      if (this.remarkReadback) say('备注已保存，最新资料暂未确认，请重新读取');
    } catch {
      say('备注已保存，但最新资料读取失败，请重新读取');
    }
  }

  private setSaving(saving: boolean): void {
    this.savingRemark = saving;
    this.notifyListener();
  }
}

function contextWithoutPages(): RouteContext {
  let data: unknown;
  const nothing = () => {};
  return {
    push: nothing,
    pop: nothing,
    popToRoot: nothing,
    loading: nothing,
    disable: nothing,
    routeData: <T>() => data as T,
    setRouteData(given) {
      data = given;
    },
  };
}
