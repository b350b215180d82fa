import { Guard } from '../../base/Components/Look/Guard';
import { ZRApp } from '../../base/Service/ZRApp';
import type { MainVM } from './MainVM';

/** The pages of all menus opened so far; only the selected one's is displayed, the others keep their state. */
export function MainContentPane({ vm }: { vm: MainVM }) {
  return vm.historyRoutePaths.map((path) => (
    <div key={path} className="zr-main-content" hidden={path !== vm.currentMenus?.routePath}>
      <Guard>{ZRApp.route.get(path)}</Guard>
    </div>
  ));
}
