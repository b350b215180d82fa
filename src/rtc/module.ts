import type { FeatureModule } from '../base/Service/Module';

/** Audio and video calls. */
export class RTCModule implements FeatureModule {
  id(): string {
    return 'RTCModule';
  }

  init(): void {}
}
