/*
 * Plugs decorations into the app: `init` installs the appearance service, then registers the 装扮中心
 * page, whose opener hands the centre to `routeRight.replaceToRoot`.
 */
import { registerPage } from '../base/Components/Layout/registerPage';
import { lateView } from '../base/Components/Look/lateView';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';
import { installAppearanceService } from './appearance/install';

/**
 * The dynamic `import` keeps the centre's code out of this module's static imports.
 */
const DecorationCentrePage = lateView(() =>
  import('./centre/DecorationCentrePage').then((file) => file.DecorationCentrePage),
);

const openCentre = () => ZRApp.routeRight.replaceToRoot(<DecorationCentrePage />);

/** Decorations of bubbles, chats and halls. */
export class CYDecorationModule implements FeatureModule {
  id(): string {
    return 'CYDecorationModule';
  }

  init(): void {
    installAppearanceService();
    registerPage('decoration', '装扮中心', 'decoration', 6100, openCentre);
  }
}
