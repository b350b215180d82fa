import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { failureMessage } from '../../base/Utils/Failure';

export interface FoundUser {
  uid: string;
  /** Lets this user ask the other for friendship. */
  vercode: string;
}

/** Finds one person by their public number or phone. */
export class FriendAddVM extends ProviderListener {
  keyword = '';
  spinning = false;
  result?: FoundUser;
  error = '';
  /** Number of the latest search or change of the text; an older search's reply is out of date. */
  private searchSequence = 0;

  override didUnMount(): void {
    this.searchSequence += 1;
  }

  setKeyword(keyword: string): void {
    this.searchSequence += 1;
    this.keyword = keyword;
    this.show({});
  }

  async searchUser(): Promise<void> {
    const keyword = this.keyword.trim();
    if (!keyword || this.spinning) return;
    this.searchSequence += 1;
    const sequence = this.searchSequence;
    this.show({ spinning: true });
    let outcome: Outcome;
    try {
      const { exist, data } = await ZRApp.dataSource.commonDataSource.searchUser(keyword);
      outcome = exist === 1 && data?.uid ? { result: data } : { error: '用户不存在！' };
    } catch (failure) {
      outcome = { error: failureMessage(failure, '搜索失败，请重试') };
    }
    if (sequence === this.searchSequence) this.show(outcome);
  }

  private show({ spinning = false, result, error = '' }: Outcome): void {
    Object.assign(this, { spinning, result, error });
    this.notifyListener();
  }
}

type Outcome = Partial<Pick<FriendAddVM, 'spinning' | 'result' | 'error'>>;
