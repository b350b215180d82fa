import { RouteAnchor } from '../base/Components/Layout/RouteAnchor';
import { Icon } from '../base/Components/Look/Icon';
import { lateView } from '../base/Components/Look/lateView';
import { Menus } from '../base/Service/Menus';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';

const WalletPage = lateView(() => import('./views/WalletPage').then((file) => file.WalletPage));

const openWalletPage = () => ZRApp.routeRight.replaceToRoot(<WalletPage />);

/** The coin wallet. */
export class CYWalletModule implements FeatureModule {
  id(): string {
    return 'CYWalletModule';
  }

  init(): void {
    const icon = (selected: boolean) => <Icon name="wallet" selected={selected} />;
    const menu = () => new Menus('wallet', '/wallet', '我的钱包', icon(false), icon(true), openWalletPage);
    ZRApp.menus.register('wallet', menu, 6000);
    ZRApp.route.register('/wallet', () => <RouteAnchor open={openWalletPage} />);
  }
}
