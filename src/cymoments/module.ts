import type { FeatureModule } from '../base/Service/Module';

/** Moments: pictures and words for one's contacts. */
export class CYMomentsModule implements FeatureModule {
  id(): string {
    return 'CYMomentsModule';
  }

  init(): void {}
}
