import type { FeatureModule } from '../base/Service/Module';

/** Decorations of bubbles, chats and halls. */
export class CYDecorationModule implements FeatureModule {
  id(): string {
    return 'CYDecorationModule';
  }

  init(): void {}
}
