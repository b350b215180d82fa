/*
 * Holds one moment for a screen and reads it again whenever the shared moments store asks for a
 * refresh. Each read goes through LatestRead, whose callbacks either replace the moment or turn
 * the failure into a message.
 */
import { LatestRead } from '../base/Service/LatestRead';
import { ProviderListener } from '../base/Service/Provider';
import { toMomentsApiError } from './api/MomentsApiError';
import { sharedMomentsRepository } from './api/MomentsRepository';
import type { MomentRecord } from './model/records';
import { momentsUIStore } from './state/uiStore';

/** One moment, read fresh from the service. */
export class MomentDetailVM extends ProviderListener {
  moment?: MomentRecord;
  readonly reading = new LatestRead(() => this.notifyListener());
  private stop?: () => void;

  constructor(private readonly momentNo: string) {
    super();
  }

  override didMount(): void {
    this.stop = momentsUIStore.onRefresh(() => this.load());
    this.load();
  }

  override didUnMount(): void {
    // Unsubscribes first, so that no refresh can start a new read after the current one is
    // dropped.
    this.stop?.();
    this.reading.drop();
  }

  /** What is shown stays until the answer. */
  load(): Promise<boolean> {
    return this.reading.run(
      () => sharedMomentsRepository.detail(this.momentNo),
      (moment) => this.replace(moment),
      (failure) => {
        const error = toMomentsApiError(failure);
        // Only a moment that is gone is cleared; after other failures the last one read stays.
        if (error.isGone) this.moment = undefined;
        return error.message || '动态加载失败';
      },
    );
  }

  readonly replace = (moment: MomentRecord): void => {
    this.moment = moment;
    this.notifyListener();
  };
}
