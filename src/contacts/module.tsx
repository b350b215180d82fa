/*
 * Connects the contacts feature to the rest of the app by registering callbacks under string keys.
 * `init` does no contact work itself: pages, icons, the unread count and the member pickers come
 * into being only when a registered callback runs. Clicks on the contact headers, and on the entry
 * for adding a friend, all lead through `openPage` to the left-hand route. The label section is
 * the one entry that decides from its context whether it applies at all.
 */
import type { ReactNode } from 'react';
import { Icon } from '../base/Components/Look/Icon';
import { CHAT_TOOLBAR_SORT, EndpointCategory, EndpointID, UserRelation } from '../base/Service/Const';
import type { FeatureModule } from '../base/Service/Module';
import type { RouteContext } from '../base/Service/Route';
import type { UserInfoRouteData } from '../base/Service/RouteData';
import { Row, Section } from '../base/Service/Section';
import { ZRApp } from '../base/Service/ZRApp';
import { Blacklist } from './Blacklist/Blacklist';
import { ContactCardSendToolbar } from './Contacts/ContactCardSendToolbar';
import { FriendAdd } from './FriendAdd/FriendAdd';
import { GroupSave } from './GroupSave/GroupSave';
import { UserLabelsRow } from './Labels/UserLabelsRow';
import { NewFriend } from './NewFriend/NewFriend';
import { OrganizationalGroupNewAction } from './Organizational/MemberPickerVM';
import { OrganizationalGroupNew } from './Organizational/OrganizationalGroupNew';
import { openMemberPicker } from './Organizational/openMemberPicker';
import { ContactsListManager } from './Service/ContactsListManager';

/** Friends, their requests and labels, and the pickers that offer them. */
export class ContactsModule implements FeatureModule {
  id(): string {
    return 'ContactsModule';
  }

  init(): void {
    console.log('【ContactsModule】初始化');
    ZRApp.endpoints.registerChatToolbar(
      'chattoolbar.card',
      (context) => <ContactCardSendToolbar conversationContext={context} />,
      CHAT_TOOLBAR_SORT.card,
    );
    // `shared` is read inside the callback, so the manager is looked up when friend requests
    // change and not during `init`.
    ZRApp.endpointManager.setMethod(
      'contacts.friendapply.change',
      () => ContactsListManager.shared.refreshList(),
      { category: EndpointCategory.friendApplyDataChange },
    );
    registerHeaders();
    ZRApp.shared.userInfoRegister('userinfo.labels', labelsSection, 200);
    ZRApp.shared.chatMenusRegister(EndpointID.addFriend, () => ({
      title: '添加朋友',
      icon: <Icon name="userplus" />,
      // `onBack` pops the same route that `openPage` pushed to; the two must stay on one route, or
      // going back would close something else.
      onClick: () => openPage(<FriendAdd onBack={() => ZRApp.routeLeft.pop()} />),
    }));
    ZRApp.endpoints.registerOrganizationalTool('contacts.organizational.group.add', ({ channel, render }) => (
      <OrganizationalGroupNew
        channel={channel}
        action={OrganizationalGroupNewAction.AddMember}
        render={render}
      />
    ));
    ZRApp.endpoints.registerOrganizationalLayer('contacts.organizational.layer', ({ channel }) =>
      openMemberPicker(channel),
    );
  }
}

/** Only friends can be labelled. */
function labelsSection(context: RouteContext): Section | undefined {
  const { uid, isSelf, channelInfo } = context.routeData<UserInfoRouteData>();
  // Without `channelInfo` the optional chain gives undefined, which is not `friend`, so the
  // section stays away then too. Past this line `uid` is a non-empty text, as the row needs it.
  if (isSelf || !uid || channelInfo?.orgData.follow !== UserRelation.friend) return undefined;
  return new Section({ rows: [new Row({ cell: UserLabelsRow, properties: { uid } })] });
}

const openPage = (page: ReactNode) => ZRApp.routeLeft.push(page);

/** The ways from the contacts to their pages. */
function registerHeaders(): void {
  // The badge count is read on each call of this callback, so a new number shows only once the
  // header is asked for again.
  ZRApp.endpoints.registerContactsHeader('friends.new', () => ({
    title: '新的朋友',
    icon: <Icon name="userplus" />,
    badge: ZRApp.shared.getFriendApplysUnreadCount(),
    onClick: () => openPage(<NewFriend />),
  }));
  ZRApp.endpoints.registerContactsHeader('groups.save', () => ({
    title: '保存的群聊',
    icon: <Icon name="contacts" />,
    onClick: () => openPage(<GroupSave />),
  }));
  ZRApp.endpoints.registerContactsHeader('contacts.blacklist', () => ({
    title: '黑名单',
    icon: <Icon name="userminus" />,
    onClick: () => openPage(<Blacklist />),
  }));
}
