/*
 * A feature module with an id and an empty set-up.
 */
import type { FeatureModule } from '../base/Service/Module';

/** The coin wallet. */
export class CYWalletModule implements FeatureModule {
  id(): string {
    return 'CYWalletModule';
  }

  init(): void {}
}
