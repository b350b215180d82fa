// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { EndpointCategory, UserRelation } from '../base/Service/Const';
import type { RouteContext } from '../base/Service/Route';
import type { UserInfoRouteData } from '../base/Service/RouteData';
import { ZRApp } from '../base/Service/ZRApp';
import { ChannelInfo } from '../im/Channel';
import { ContactsModule } from './module';
import { ContactsListManager } from './Service/ContactsListManager';

// Registers the module's handlers and sections once on the shared ZRApp; both tests below rely on
// it.
new ContactsModule().init();

test('a change of the friend requests reaches the contacts page while there is one', () => {
  const tell = () => ZRApp.endpointManager.invokes(EndpointCategory.friendApplyDataChange);
  let drawn = 0;
  // Told before, during and after the page's presence, the change draws only the second time. The
  // other two calls must pass without an error although no callback is set.
  tell();
  ContactsListManager.shared.setRefreshList = () => {
    drawn += 1;
  };
  tell();
  ContactsListManager.shared.setRefreshList = undefined;
  tell();
  expect(drawn).toBe(1);
});

// The third row has the relation of a friend too, so only isSelf can keep the labels off the
// user's own card.
test.each([
  ['a friend', { uid: 'a', isSelf: false }, UserRelation.friend, ['userinfo.labels']],
  ['a stranger', { uid: 'a', isSelf: false }, UserRelation.stranger, []],
  ['the user', { uid: 'me', isSelf: true }, UserRelation.friend, []],
])('the card of %s offers labels to friends only', (_, card, follow, sections) => {
  const channelInfo = Object.assign(new ChannelInfo(), { orgData: { follow } });
  const data: Partial<UserInfoRouteData> = { ...card, channelInfo };
  // The sections get nothing but routeData(), so they have to decide from the card's data alone.
  const context = { routeData: () => data } as Partial<RouteContext> as RouteContext;
  expect(ZRApp.shared.userInfos(context).map(({ id }) => id)).toEqual(sections);
});
