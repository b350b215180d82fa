import { RouteAnchor } from '../base/Components/Layout/RouteAnchor';
import { Icon } from '../base/Components/Look/Icon';
import { lateView } from '../base/Components/Look/lateView';
import { Menus } from '../base/Service/Menus';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';
import { installAppearanceService } from './appearance/install';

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
    const icon = (selected: boolean) => <Icon name="decoration" selected={selected} />;
    const menu = () =>
      new Menus('decoration', '/decoration', '装扮中心', icon(false), icon(true), openCentre);
    ZRApp.menus.register('decoration', menu, 6100);
    ZRApp.route.register('/decoration', () => <RouteAnchor open={openCentre} />);
  }
}
