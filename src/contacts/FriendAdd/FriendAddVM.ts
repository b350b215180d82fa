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
  /** Nobody has that number. */
  isUnknown = false;
  readonly search = new LatestRead(() => this.notifyListener());

  override didUnMount(): void {
    this.search.drop();
  }

  /** What was found belongs to another text. */
  setKeyword(keyword: string): void {
    this.search.drop();
    this.keyword = keyword;
    this.show();
    this.notifyListener();
  }

  async searchUser(): Promise<void> {
    const keyword = this.keyword.trim();
    if (!keyword || this.search.loading) return;
    this.show();
    await this.search.run(
      () => ZRApp.dataSource.commonDataSource.searchUser(keyword),
      ({ exist, data }) => {
        const isFound = exist === 1 && !!data?.uid;
        this.show(isFound ? data : undefined, !isFound);
      },
      '搜索失败，请重试',
    );
  }

  private show(result?: FoundUser, isUnknown = false): void {
    this.result = result;
    this.isUnknown = isUnknown;
  }
}
