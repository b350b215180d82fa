import type { FeatureModule } from '../base/Service/Module';

/** What the user keeps of his chats. */
export class FavoriteModule implements FeatureModule {
  id(): string {
    return 'FavoriteModule';
  }

  init(): void {}
}
