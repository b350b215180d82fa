import { ProviderListener } from '../../base/Service/Provider';

export type MomentsSection = 'feed' | 'mine';

/** What the moments' screens tell each other. */
class MomentsUIStore extends ProviderListener {
  section: MomentsSection = 'feed';
  publishOpen = false;
  /** The moment to scroll to and to mark for a while. */
  focusedMomentNo = '';
  private refreshes = 0;

  set(changes: Partial<Pick<this, 'section' | 'publishOpen' | 'focusedMomentNo'>>): void {
    Object.assign(this, changes);
    this.notifyListener();
  }

  /** Something has changed on the service: whatever is shown reads again. */
  requestRefresh(): void {
    this.refreshes += 1;
    this.notifyListener();
  }

  /** Returns the way to stop. */
  onRefresh(refresh: () => void): () => void {
    let seen = this.refreshes;
    return this.subscribe(() => {
      if (seen === this.refreshes) return;
      seen = this.refreshes;
      refresh();
    });
  }
}

export const momentsUIStore = new MomentsUIStore();
