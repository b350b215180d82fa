/*
 * Shows a searchable member list that loads further pages as it is scrolled. A SubscriberListVM
 * for the channel holds the keyword, the members and the loading state; MemberList splits its
 * members into managers and groups by initial on each render. Search text, scrolling and retries
 * go back to that view model, and a click on an entry opens the member.
 */
import type { UIEvent } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { SubscriberListVM } from '../../../base/Components/ChannelSetting/SubscriberListVM';
import { showMember } from '../../../base/Components/ChannelSetting/showMember';
import { Empty, Failed, Loading } from '../../../base/Components/Look/States';
import { Provider } from '../../../base/Service/Provider';
import { ZRApp } from '../../../base/Service/ZRApp';
import { im } from '../../../im';
import { Channel, type Subscriber } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { groupMembersByInitial, hallRoleLabel } from '../../core/runtime/members';
import { HallRoleChip } from '../../core/views/HallRoleChip';
import { HallSearchField } from '../../core/views/HallSearchField';
import { moveInEntries } from '../../core/views/moveInEntries';
import './hallMemberListPage.css';

/** How far from its end the list asks for the next page, in px. */
const AHEAD = 200;

/** What the user has noted down for somebody comes first, then the name in the group. */
export function hallSubscriberDisplayName({ uid, remark, name }: Subscriber): string {
  // The remark is looked up in the person's own channel, not in the group's; without that channel
  // info the next choices apply.
  const info = im.channelManager.getChannelInfo(new Channel(uid, ChannelTypePerson));
  const own: unknown = info?.orgData.remark;
  // A remark of blanks trims to an empty string and falls through. With own "  ", remark "" and
  // name "Li" the result is "Li".
  return (typeof own === 'string' && own.trim()) || remark?.trim() || name;
}

/** All members: those who run the hall first, the others by initial. */
export function HallMemberListPage({ channel }: { channel: Channel }) {
  // The key ties the view model to the channel: another channel remounts the Provider, so a new
  // list is created and the old keyword and members don't carry over.
  return (
    <Provider
      key={channel.getChannelKey()}
      create={() => new SubscriberListVM(channel)}
      render={(vm) => <MemberList vm={vm} />}
    />
  );
}

function MemberList({ vm }: { vm: SubscriberListVM }) {
  // Loading wins over failed, and a list that has neither loaded nor failed also shows the loader,
  // so the empty text can't flash before the first answer. Members already loaded stay visible
  // above a failure.
  const { subscribers, hasLoaded, loading, failed } = vm;
  const managers = subscribers.filter((member) => hallRoleLabel(member));
  // The grouping gets the same name function that the entries use, so a member stands under the
  // initial of the name actually shown.
  const others = groupMembersByInitial(
    subscribers.filter((member) => !hallRoleLabel(member)),
    hallSubscriberDisplayName,
  );
  // Without managers the group is left out, so that no bare heading appears.
  const groups = managers.length
    ? [{ key: 'managers', label: '厅主/管理员', items: managers }, ...others]
    : others;
  const scroll = ({ currentTarget: list }: UIEvent) => {
    // The distance still hidden below the visible part. With a scrollHeight of 2000, a scrollTop
    // of 1250 and a clientHeight of 600 it is 150, which is within AHEAD and asks for more.
    const left = list.scrollHeight - list.scrollTop - list.clientHeight;
    // This runs for each scroll event near the end, so it can be called many times in a row; the
    // view model decides whether a load is needed.
    if (left <= AHEAD) vm.loadMoreSubscribersIfNeed();
  };
  return (
    <div className="zr-hall-member-list">
      <HallSearchField
        value={vm.keyword}
        label="搜索群成员"
        placeholder="搜索群成员"
        onChange={(text) => vm.search(text)}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of its entries */}
      <div className="zr-hall-member-list-groups" onScroll={scroll} onKeyDown={moveInEntries}>
        {groups.map(({ key, label, items }) => (
          <section key={key} aria-label={label}>
            <h4>{label}</h4>
            <div>
              {items.map((member) => (
                <Member key={member.uid} member={member} channel={vm.channel} />
              ))}
            </div>
          </section>
        ))}
        {loading || (!hasLoaded && !failed) ? (
          <Loading />
        ) : failed ? (
          <Failed message="群成员加载失败" onRetry={() => vm.requestSubscribers()} />
        ) : (
          subscribers.length === 0 && <Empty text="没有匹配的成员" />
        )}
      </div>
    </div>
  );
}

function Member({ member, channel }: { member: Subscriber; channel: Channel }) {
  const name = hallSubscriberDisplayName(member);
  const role = hallRoleLabel(member);
  return (
    <button type="button" title={name} onClick={() => showMember(channel, member)}>
      <ZRAvatar channel={new Channel(member.uid, ChannelTypePerson)} className="zr-hall-member-list-avatar" />
      <span>{name}</span>
      {role && <HallRoleChip label={role} />}
      {member.uid === ZRApp.loginInfo.uid && <small>我</small>}
    </button>
  );
}
