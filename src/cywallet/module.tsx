/*
 * Puts the wallet into the app's pages when the module is set up. The page's own code is imported
 * dynamically, and opening it makes it the root of the right-hand route.
 */
import { registerPage } from '../base/Components/Layout/registerPage';
import { lateView } from '../base/Components/Look/lateView';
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
    registerPage('wallet', '我的钱包', 'wallet', 6000, openWalletPage);
  }
}
