import { shellIPC } from '../base/Service/shellBridge';
import { DataSourceModule } from '../datasource/module';
import { LoginModule } from '../login/module';
import { AppRoot } from './AppRoot';
import { startUp } from './startUp';

/** Only what a login needs: the login page must be there at once, and a login loads the page again. */
const modules = [DataSourceModule, LoginModule];

export function start(): void {
  // The icon in the tray would go on telling of what waits for the last one.
  shellIPC()?.send('conversation-anager-unread-count', 0);
  startUp(modules, () => <AppRoot />);
}
