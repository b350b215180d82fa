import type { FeatureModule } from '../base/Service/Module';
import { DataSourceModule } from '../datasource/module';
import { AppRoot } from './AppRoot';

/** Only what a login needs: the login page must be there at once, and a login loads the page again. */
export const modules: (new () => FeatureModule)[] = [DataSourceModule];

export function root() {
  return <AppRoot />;
}
