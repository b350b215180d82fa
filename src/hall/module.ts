import type { FeatureModule } from '../base/Service/Module';

/** Voice-chat halls: what groups get beyond chatting. */
export class HallModule implements FeatureModule {
  id(): string {
    return 'HallModule';
  }

  init(): void {}
}
