/*
 * Builds the frame of the main page around a MainVM made through Provider, which the sidebar, the
 * left pane and the settings dialog share. ZRLayout hands over a view queue for each pane, and
 * each queue is bound to ZRApp.routeLeft or ZRApp.routeRight, so that code elsewhere can push and
 * pop views without holding the queue.
 */
import { ZRLayout } from '../../base/Components/Layout/ZRLayout';
import { Island } from '../../base/Components/Look/Island';
import type { ZRViewQueue } from '../../base/Components/ViewQueue/ZRViewQueue';
import { Provider } from '../../base/Service/Provider';
import type { ContextRouteManager } from '../../base/Service/Route';
import { ZRApp } from '../../base/Service/ZRApp';
import { AppSettingsDialog } from '../Settings/AppSettingsDialog';
import { MainContentPane } from './MainContentPane';
import { MainSider } from './MainSider';
import { MainVM } from './MainVM';
import './mainPage.css';

/**
 * Binds the four operations of a route to one pane's queue. A later call with another queue
 * replaces the handlers.
 */
function install(queue: ZRViewQueue, route: ContextRouteManager): void {
  route.setPush = (view) => queue.push(view);
  route.setReplaceToRoot = (view) => queue.replaceToRoot(view);
  route.setPop = () => queue.pop();
  route.setPopToRoot = () => queue.popToRoot();
}

/**
 * Defined once outside MainFrame, so that ZRLayout gets the same function at each render.
 */
const installLeft = (queue: ZRViewQueue) => install(queue, ZRApp.routeLeft);
const installRight = (queue: ZRViewQueue) => install(queue, ZRApp.routeRight);

const emptyChat = (
  <div className="zr-chat-empty" role="img" aria-label="暂无选中的会话">
    <Island form="chat" className="zr-chat-empty-mark" />
  </div>
);

/** What a logged-in user sees. */
export function MainPage() {
  return <Provider create={() => new MainVM()} render={(vm) => <MainFrame vm={vm} />} />;
}

function MainFrame({ vm }: { vm: MainVM }) {
  return (
    <div className={`zr-main-page${vm.currentMenus?.isWide ? ' is-data-center' : ''}`}>
      <ZRLayout
        onRenderTab={() => <MainSider vm={vm} />}
        contentLeft={<MainContentPane vm={vm} />}
        contentRight={emptyChat}
        onLeftContext={installLeft}
        onRightContext={installRight}
      />
      {vm.settingSelected ? (
        <AppSettingsDialog
          hasNewVersion={vm.hasNewVersion}
          onClose={() => {
            // The setter in MainVM notifies its listeners, and the redraw then leaves the dialog
            // out.
            vm.settingSelected = false;
          }}
          onOpenProfile={() => vm.openMeInfo()}
          onCheckVersion={() => vm.checkVersion()}
        />
      ) : null}
    </div>
  );
}
