/** The names of this folder that others may build on. Within this project everybody imports them by file. */

export { ChannelTypeCustomerService } from '../im/wire';
export { ChannelNotifySettingPage } from './Components/ChannelSetting/ChannelNotifySettingPage';
export { ChatPwdDialog } from './Components/ChatPwd/ChatPwdDialog';
export { ChatPwdUnlock } from './Components/ChatPwd/ChatPwdUnlock';
export { ContextMenus, type ContextMenusData } from './Components/ContextMenus/ContextMenus';
export { IconClick } from './Components/Form/IconClick';
export { IconListItem } from './Components/Form/IconListItem';
export { Search } from './Components/Form/Search';
export { ZRBase } from './Components/GlobalModal/ZRBase';
export { ContactsSelect } from './Components/IndexTable/ContactsSelect';
export type { IndexTableProps, IndexTableState } from './Components/IndexTable/IndexTable';
export { IndexTableItem } from './Components/IndexTable/itemIndex';
export { ScreenSize, ZRLayout } from './Components/Layout/ZRLayout';
export { ListItem } from './Components/List/ListItem';
export { ListItemButton, ListItemButtonType } from './Components/List/ListItemButton';
export { ListItemIcon } from './Components/List/ListItemIcon';
export { ListItemMuliteLine } from './Components/List/ListItemMuliteLine';
export { ListItemSwitch } from './Components/List/ListItemSwitch';
export { ListItemTip } from './Components/List/ListItemTip';
export type { SmallTableEditItem } from './Components/List/SmallTableEdit';
export { MeInfo } from './Components/MeInfo/MeInfo';
export { QRCodeMy } from './Components/MeInfo/QRCodeMy';
export { ZRNavMainHeader } from './Components/ViewQueue/ZRNavMainHeader';
export { ZRViewQueueHeader } from './Components/ViewQueue/ZRViewQueueHeader';
export { dispatchHallBatchAction, HALL_BATCH_ACTION_EVENT } from './Hall/HallEvents';
export { ImageCell } from './Messages/Cells/ImageCell';
export { ImageContent } from './Messages/Contents/ImageContent';
export { MessageBase } from './Messages/MessageBase';
export { MessageBaseCell, MessageCell } from './Messages/MessageCell';
export { BaseModule } from './module';
export { ChatPage } from './Pages/Chat/ChatPage';
export { APIClientConfig, type RequestConfig } from './Service/APIClient';
export {
  channelNotifyKeys,
  channelNotifyTitles,
  getChannelNotify,
  getChannelSidebarNotifyKeys,
  setChannelNotify,
  subscribeChannelNotify,
} from './Service/ChannelNotify';
export {
  ensureNewChatBackground,
  fetchChatBgList,
  getChatBg,
  getChatBgMode,
  migrateExistingChatBackgrounds,
  setChatBg,
  setChatBgMode,
  subscribeChatBg,
} from './Service/ChatBg';
export {
  channelNeedsChatPwdUnlock,
  isChatPwdUnlocked,
  resetChatPwdUnlocks,
  unlockChatPwd,
} from './Service/ChatPwdLock';
export {
  CHAT_TOOLBAR_SORT,
  EndpointCategory,
  EndpointID,
  GroupRole,
  MessageContentTypeConst,
  MessageReasonCode,
  OrderFactor,
  SubscriberStatus,
  UserRelation,
  unsupportMessageTypes,
} from './Service/Const';
export type * from './Service/ConversationContext';
export { Convert } from './Service/Convert';
export { SyncMessageOptions } from './Service/DataSource/DataProvider';
export {
  ChannelField,
  ChannelQrcodeResp,
  Contacts,
  ContactsStatus,
  DataSource,
} from './Service/DataSource/DataSource';
export {
  registerDecorationAppearanceProvider,
  subscribeAccountBackground,
  subscribeMessageAppearance,
} from './Service/DecorationAppearance';
export { Endpoint, EndpointManager } from './Service/Endpoint';
export type { ChatMenus } from './Service/EndpointCommon';
export { FriendApply, FriendApplyState } from './Service/FriendApply';
export { dispatchFavoriteSearchOpen, FAVORITE_SEARCH_OPEN_EVENT } from './Service/favoriteSearch';
export type { GlobalModalOptions } from './Service/GlobalModalHost';
export { LoginInfo } from './Service/LoginInfo';
export { Menus } from './Service/Menus';
export { ModuleManager } from './Service/Module';
export { Provider, ProviderListener } from './Service/Provider';
export { ContextRouteManager, RouteContextConfig } from './Service/Route';
export type { ChannelSettingRouteData } from './Service/RouteData';
export { rtcCallUnavailableTitle, rtcP2PCallEnabled } from './Service/RTCCapability';
export { Row, Section } from './Service/Section';
export { ZRApp } from './Service/ZRApp';
export { ThemeMode, ZRConfig } from './Service/ZRConfig';
export { ZRRemoteConfig } from './Service/ZRRemoteConfig';
export { chatPwdDigest } from './Utils/chatPwdDigest';
export { toSimplized, toTraditionalized } from './Utils/chineseForms';
export { FileHelper, FileType } from './Utils/FileHelper';
export { getPinyin } from './Utils/pinyin';
export { StorageService } from './Utils/StorageService';
