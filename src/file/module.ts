/*
 * Gives the feature its id; `init` is empty and registers nothing.
 */
import type { FeatureModule } from '../base/Service/Module';

/** File messages. */
export class FileModule implements FeatureModule {
  id(): string {
    return 'FileModule';
  }

  init(): void {}
}
