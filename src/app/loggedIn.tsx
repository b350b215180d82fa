import { ZRBase } from '../base/Components/GlobalModal/ZRBase';
import type { GlobalModalHost } from '../base/Service/GlobalModalHost';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';
import { DataSourceModule } from '../datasource/module';
import { AppRoot } from './AppRoot';
import { registerCoreMenus } from './coreMenus';
import { MainPage } from './MainPage/MainPage';
import { askForNotifications } from './notificationWish';

/** Everything, in the order in which it starts. */
export const modules: (new () => FeatureModule)[] = [DataSourceModule];

const takeHost = (host: GlobalModalHost) => {
  ZRApp.shared.baseContext = host;
};

const main = () => (
  <ZRBase onContext={takeHost}>
    <MainPage />
  </ZRBase>
);

export function root() {
  registerCoreMenus();
  askForNotifications();
  return <AppRoot main={main} />;
}
