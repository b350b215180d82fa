/*
 * Sets up the chat in a single call of `init` and then reacts to what arrives. Contents, cells,
 * menus and settings are handed to shared registries, and listeners are added to the chat and
 * channel managers. Each message runs through `receive`, which first brings the chat up to date
 * and then decides on notification and tone. Channel infos go to two functions that follow the
 * user's own profile and the blacklist. Nothing here takes a listener away again, so `init`
 * belongs at the start and should run once.
 */
import { im } from '../im';
import { Channel, type ChannelInfo } from '../im/Channel';
import type { Message } from '../im/Message';
import { ChannelTypePerson, ContentType } from '../im/wire';
import { registerGroupHistorySetting } from './Components/ChannelSetting/registerGroupHistorySetting';
import { UnknownCell } from './Messages/Cells/UnknownCell';
import { UnsupportCell } from './Messages/Cells/UnsupportCell';
import { registerContents } from './Messages/Contents/registerContents';
import { cellForType } from './Messages/cellForType';
import { registerChannelSettings } from './Registrations/ChannelSettings/registerChannelSettings';
import { registerChatMenus } from './Registrations/chatMenus';
import { registerChatToolbars } from './Registrations/chatToolbars';
import { registerMessageContextMenus } from './Registrations/messageContextMenus';
import { registerUserActions } from './Registrations/userActions';
import { registerUserInfo } from './Registrations/userInfo';
import { EndpointID, MessageContentTypeConst, UserRelation, unsupportMessageTypes } from './Service/Const';
import { obeyCommand } from './Service/commands';
import { ContactsStatus } from './Service/DataSource/Contacts';
import { renewChannelInfo } from './Service/inTurns';
import type { FeatureModule } from './Service/Module';
import { playMessageTone } from './Service/messageTone';
import { Notifications } from './Service/Notifications';
import { syncContacts } from './Service/syncContacts';
import { TypingManager } from './Service/TypingManager';
import { ZRApp } from './Service/ZRApp';

/** Lays the chat's foundations: its contents and cells, what follows from commands and messages, its menus. */
export class BaseModule implements FeatureModule {
  private readonly notifications = new Notifications();

  id(): string {
    return 'base';
  }

  init(): void {
    // Looks up `ZRApp.shared` only when the login has run out, not while the module is set up.
    ZRApp.apiClient.logoutCallback = () => ZRApp.shared.loginExpired();
    ZRApp.endpointManager.setMethod(EndpointID.emojiService, () => ZRApp.emojiService);

    registerContents();
    ZRApp.messageManager.registerMessageFactor(cellForType);
    ZRApp.messageManager.registerCell(ContentType.unknown, () => UnknownCell);
    for (const type of unsupportMessageTypes) ZRApp.messageManager.registerCell(type, () => UnsupportCell);

    im.chatManager.addCMDListener(obeyCommand);
    // The arrow keeps `this`; the bare method would lose `notifications`.
    im.chatManager.addMessageListener((message) => this.receive(message));
    // Both of these get the info of any channel and pick out for themselves what concerns them.
    im.channelManager.addListener(followOwnProfile);
    im.channelManager.addListener(followBlacklist);
    // What was deleted before it had left must not arrive all the same.
    ZRApp.shared.addMessageDeleteListener((message) => im.chatManager.cancel(message));

    registerChatMenus();
    registerChatToolbars();
    registerUserInfo();
    registerUserActions();
    registerChannelSettings();
    registerGroupHistorySetting(ZRApp.sectionManager);
    registerMessageContextMenus();
  }

  /**
   * The order matters: typing row, channel info and members come before the check for
   * notifications, because own messages and notices end there and still have to take effect.
   */
  private receive(message: Message): void {
    const { channel, contentType } = message;
    console.log('收到消息->', contentType, message.messageID);
    // The row belongs to the chat, so a message from anybody in it ends the row, not just one from
    // the person typing.
    if (TypingManager.shared.hasTyping(channel)) TypingManager.shared.removeTyping(channel);
    if (contentType === MessageContentTypeConst.channelUpdate) renewChannelInfo(channel);
    if (
      contentType === MessageContentTypeConst.addMembers ||
      contentType === MessageContentTypeConst.removeMembers
    ) {
      // Not awaited: the rest of the handling doesn't depend on the new members.
      im.channelManager.syncSubscribes(channel);
    }
    if (!this.notifications.allowNotify(message)) return;
    this.notifications.send(message, this.notifications.textOf(message));
    // Sounds whether or not `send` has put anything on the screen: a muted chat, or one without
    // permission, still gets its tone.
    playMessageTone();
  }
}

/** Keeps the stored name, number and sex in step with the user's own profile. */
function followOwnProfile({ channel, title, orgData }: ChannelInfo): void {
  // Read at each call, so that a login after `init` is followed as well.
  const { uid } = ZRApp.loginInfo;
  if (!channel.isEqual(new Channel(uid, ChannelTypePerson))) return;
  ZRApp.loginInfo.update({ name: title, shortNo: orgData.short_no, sex: orgData.sex });
}

/** Another device of the user has blocked somebody, or no longer does. */
function followBlacklist({ channel, orgData }: ChannelInfo): void {
  // Contacts are found by uid alone, so a group whose ID equals a uid has to be kept out here.
  if (channel.channelType !== ChannelTypePerson) return;
  const contact = ZRApp.dataSource.contactsList.find(({ uid }) => uid === channel.channelID);
  const isBlocked = orgData.status === UserRelation.blacklist;
  // Syncs only on a difference. Blocked here but a friend in the info gives false against true, so
  // the contacts are renewed; if both say blocked, nothing happens. Somebody who isn't among the
  // contacts never causes a sync.
  if (contact && isBlocked !== (contact.status === ContactsStatus.Blacklist)) syncContacts();
}
