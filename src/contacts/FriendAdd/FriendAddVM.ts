import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';

export interface FoundUser {
  uid: string;
  /** Lets this user ask the other for friendship. */
  vercode: string;
}

/** Finds one person by their public number or phone. */
export class FriendAddVM extends ProviderListener {
  keyword = '';
  result?: FoundUser;
  readonly search = new LatestRead(() => this.notifyListener());

  override didUnMount(): void {
    this.search.drop();
  }

  /** What was found belongs to another text. */
  setKeyword(keyword: string): void {
    this.search.drop();
    this.keyword = keyword;
    this.result = undefined;
    this.notifyListener();
  }

  async searchUser(): Promise<void> {
    const keyword = this.keyword.trim();
    if (!keyword || this.search.loading) return;
    this.result = undefined;
    const ask = async () => {
      const { exist, data } = await ZRApp.dataSource.commonDataSource.searchUser(keyword);
      if (exist !== 1 || !data?.uid) throw new Error('用户不存在！');
      return data;
    };
    const take = (found: FoundUser) => {
      this.result = found;
    };
    await this.search.run(ask, take, '搜索失败，请重试');
  }
}
