import { Listeners } from '../../im/Listeners';
import type { WalletApiClient } from '../api/WalletApiClient';
import type { WalletOverview } from '../model/records';

/** Balance and recharge switch of the account, one for all screens. Reads only when asked to. */
export class WalletAccountStore {
  private readonly listeners = new Listeners<[]>();
  private snapshot?: WalletOverview;
  /** Raised whenever what is on its way has become out of date. */
  private generation = 0;
  private accountUID: string;

  constructor(
    private readonly repository: Pick<WalletApiClient, 'getOverview'>,
    private readonly getAccountUID: () => string,
  ) {
    this.accountUID = getAccountUID();
  }

  getSnapshot(): WalletOverview | undefined {
    this.followAccount();
    return this.snapshot;
  }

  readonly subscribe = (listener: () => void): (() => void) => this.listeners.add(listener);

  /** Gives the reply also when something newer has overtaken it, and then doesn't keep it. */
  async refresh(): Promise<WalletOverview> {
    this.followAccount();
    this.generation += 1;
    const { accountUID, generation } = this;
    const overview = await this.repository.getOverview();
    this.followAccount();
    if (accountUID === this.accountUID && generation === this.generation) {
      this.snapshot = overview;
      this.listeners.tell();
    }
    return overview;
  }

  /** Coins were spent or bought: whatever is on its way may still tell the old balance. */
  invalidate(): void {
    this.followAccount();
    this.generation += 1;
    this.listeners.tell();
  }

  private followAccount(): void {
    const uid = this.getAccountUID();
    if (uid === this.accountUID) return;
    this.accountUID = uid;
    this.snapshot = undefined;
    this.generation += 1;
    this.listeners.tell();
  }
}
