/*
 * Starts the application for a user who is logged in. The modules go to startUp together with a
 * callback that sets up what belongs to the whole page and returns its root element. The root gets
 * the main page as a function, wrapped in ZRBase, whose context is handed to ZRApp.shared for code
 * outside the component tree. The logged-out start uses the same root without a main page.
 */
import { AdvancedModule } from '../advanced/module';
import { ConversationVM } from '../base/Components/Conversation/ConversationVM';
import { ZRBase } from '../base/Components/GlobalModal/ZRBase';
import { placeToasts } from '../base/Components/Look/toast';
import { BaseModule } from '../base/module';
import { EndpointID } from '../base/Service/Const';
import type { GlobalModalHost } from '../base/Service/GlobalModalHost';
import { rtcP2PCallEnabled } from '../base/Service/RTCCapability';
import { ZRApp } from '../base/Service/ZRApp';
import { ContactsModule } from '../contacts/module';
import { CustomerserviceModule } from '../customerservice/module';
import { CYDecorationModule } from '../cydecoration/module';
import { CYMomentsModule } from '../cymoments/module';
import { CYWalletModule } from '../cywallet/module';
import { DataSourceModule } from '../datasource/module';
import { FavoriteModule } from '../favorite/module';
import { FileModule } from '../file/module';
import { GroupManagerModule } from '../groupmanager/module';
import { HallModule } from '../hall/module';
import { LoginModule } from '../login/module';
import { callFriend, RTCModule } from '../rtc/module';
import { AppRoot } from './AppRoot';
import { registerCoreMenus } from './coreMenus';
import { bringLostPictures } from './lostPictures';
import { MainPage } from './MainPage/MainPage';
import { askForNotifications } from './notificationWish';
import { holdSecondPresses } from './secondPresses';
import { startUp } from './startUp';
import { swallowFiles } from './swallowFiles';

/** Every feature, in the order in which they start. */
const modules = [
  BaseModule,
  DataSourceModule,
  LoginModule,
  ContactsModule,
  CustomerserviceModule,
  AdvancedModule,
  GroupManagerModule,
  HallModule,
  CYMomentsModule,
  CYWalletModule,
  CYDecorationModule,
  FileModule,
  FavoriteModule,
  RTCModule,
];

/**
 * Defined outside the component, so ZRBase gets the same function on each render.
 */
const takeHost = (host: GlobalModalHost) => {
  ZRApp.shared.baseContext = host;
};

const main = () => (
  <ZRBase onContext={takeHost}>
    <MainPage />
  </ZRBase>
);

export function start(): void {
  // Set before startUp is called. Where such calls aren't enabled, this method is not registered
  // here at all.
  if (rtcP2PCallEnabled()) ZRApp.endpointManager.setMethod(EndpointID.startP2PCall, callFriend);
  startUp(modules, () => {
    // The menus and routes must be registered before the root element is returned, as the main
    // page is drawn from it.
    registerCoreMenus();
    // This only waits for a first click, and just when the login before has left its mark in the
    // window's storage.
    askForNotifications();
    ConversationVM.sendQueue.start();
    swallowFiles();
    bringLostPictures();
    holdSecondPresses();
    // Below the name of the open chat.
    placeToasts(68);
    return <AppRoot main={main} />;
  });
}
