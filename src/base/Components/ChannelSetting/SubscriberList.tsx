import { memo, type UIEvent, useCallback, useState } from 'react';
import { im } from '../../../im';
import { Channel, type Subscriber } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { Provider } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { Search } from '../Form/Search';
import { PickRow } from '../List/PickRow';
import { Empty, Failed, Loading, Skeleton } from '../Look/States';
import { knownNameOf, roleTextOf } from './memberNames';
import { SubscriberListVM } from './SubscriberListVM';
import { showMember } from './showMember';
import './subscribers.css';

/** How far from its end the list asks for the next page, in px. */
const AHEAD = 200;

export interface SubscriberListProps {
  channel: Channel;
  /** Rows are chosen instead of opening a card. */
  canSelect?: boolean;
  /** Gets everybody chosen after each change, the newest first. */
  onSelect?: (members: Subscriber[]) => void;
}

/** All members of a group, to look through or to choose from. */
export function SubscriberList({ channel, canSelect = false, onSelect }: SubscriberListProps) {
  const [selected, setSelected] = useState<Subscriber[]>([]);
  const [contactRemarks] = useState(
    () => new Map(ZRApp.dataSource.contactsList.map(({ uid, remark }) => [uid, remark])),
  );

  const select = (member: Subscriber) => {
    const others = selected.filter(({ uid }) => uid !== member.uid);
    const next = others.length === selected.length ? [member, ...others] : others;
    setSelected(next);
    onSelect?.(next);
  };
  // A search hides rows, but not what was chosen of them.
  const strip = selected.toReversed().map((member) => ({
    key: member.uid,
    name: knownNameOf(member, contactRemarks.get(member.uid)),
    channel: new Channel(member.uid, ChannelTypePerson),
    onRemove: () => select(member),
  }));
  const show = useCallback((member: Subscriber) => showMember(channel, member), [channel]);

  return (
    <Provider
      create={() => new SubscriberListVM(channel)}
      render={(vm) => {
        const scroll = ({ currentTarget: list }: UIEvent) => {
          const left = list.scrollHeight - list.scrollTop - list.clientHeight;
          if (left <= AHEAD) vm.loadMoreSubscribersIfNeed();
        };
        return (
          <div className="zr-subscriberlist">
            <div className="zr-subscriberlist-search">
              <Search placeholder="搜索对话或公会" chosen={strip} onChange={(text) => vm.search(text)} />
            </div>
            <div className="zr-subscriberlist-rows" onScroll={scroll}>
              {vm.subscribers.map((member) => (
                <MemberRow
                  key={member.uid}
                  member={member}
                  contactRemark={contactRemarks.get(member.uid)}
                  checked={canSelect ? selected.some(({ uid }) => uid === member.uid) : undefined}
                  onPress={canSelect ? select : show}
                />
              ))}
              <ListEnd vm={vm} />
            </div>
          </div>
        );
      }}
    />
  );
}

/** What stands below the members that are there. */
function ListEnd({ vm }: { vm: SubscriberListVM }) {
  if (vm.hasLoaded) {
    if (vm.loading) return <Loading />;
    return vm.subscribers.length === 0 ? <Empty text="没有匹配的成员" /> : null;
  }
  if (vm.failed) return <Failed message="群成员加载失败" onRetry={() => vm.requestSubscribers()} />;
  return <Skeleton height={52} avatar={36} />;
}

interface MemberRowProps {
  member: Subscriber;
  /** As it was when the list opened. */
  contactRemark?: string;
  /** Absent when nothing can be chosen. */
  checked?: boolean;
  onPress: (member: Subscriber) => void;
}

/** Each page that arrives draws its own rows only. */
const MemberRow = memo(function MemberRow({ member, contactRemark, checked, onPress }: MemberRowProps) {
  const person = new Channel(member.uid, ChannelTypePerson);
  const remark = im.channelManager.getChannelInfo(person)?.orgData.remark ?? contactRemark;
  return (
    <PickRow
      channel={person}
      name={knownNameOf(member, remark)}
      note={roleTextOf(member)}
      checked={checked}
      onClick={() => onPress(member)}
    />
  );
});
