import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { Listeners } from '../../../im/Listeners';
import { ChannelTypeGroup } from '../../../im/wire';
import type { NamedMember } from '../../core/records/common';
import { hallRoleLabel } from '../../core/runtime/members';
import { getHallCycleRuntimeContextStore } from '../../core/stores/HallCycleRuntimeContextStore';
import { getHallRuntimeOverviewStore } from '../../core/stores/HallRuntimeOverviewStore';
import { hallAccountKey, storeCache } from '../../core/stores/HallStore';
import { stopAll } from '../../core/stores/live';

/**
 * What the senders of a group's messages are in the hall. A chat draws hundreds of them, so they share one
 * subscription, and the roles are worked out once for each change.
 */
class SenderRoles {
  private readonly channel: Channel;
  private readonly context;
  private readonly overview;
  private readonly followers = new Listeners<[]>();
  private stops: (() => void)[] = [];
  private from: unknown[] = [];
  private labels = new Map<string, string>();

  constructor(groupNo: string, account: string) {
    this.channel = new Channel(groupNo, ChannelTypeGroup);
    this.context = getHallCycleRuntimeContextStore(groupNo, account);
    this.overview = getHallRuntimeOverviewStore(groupNo, account);
  }

  readonly subscribe = (changed: () => void): (() => void) => {
    if (this.followers.isEmpty) this.listen();
    const stop = this.followers.add(changed);
    return () => {
      stop();
      if (this.followers.isEmpty) stopAll(this.stops);
    };
  };

  /** Empty for ordinary members, and as long as nothing is known. */
  labelOf(uid: string): string {
    const members = im.channelManager.getSubscribes(this.channel);
    const { context } = this.context.getState();
    const { overview } = this.overview.getState();
    const from = [members, context, overview];
    if (from.some((part, index) => part !== this.from[index])) {
      this.from = from;
      const hosts = new Set(this.hosts());
      const ranked = members.map(({ uid: member, role }) => [member, hallRoleLabel({ role })] as const);
      this.labels = new Map([...hosts].map((host) => [host, hallRoleLabel({ role: 0, isHost: true })]));
      for (const [member, label] of ranked) if (label) this.labels.set(member, label);
    }
    return this.labels.get(uid) ?? '';
  }

  /** Of the hours that run or come next. */
  hosts(): string[] {
    const { context } = this.context.getState();
    const { overview } = this.overview.getState();
    const lists: (NamedMember[] | undefined)[] = [
      context?.serving_binding?.occurrence?.hosts,
      context?.booking_binding?.occurrence?.hosts,
      context?.occurrence?.hosts,
      overview?.current_gear?.hosts,
      overview?.next_gear?.hosts,
    ];
    return lists.flatMap((hosts) => hosts ?? []).map(({ uid }) => uid);
  }

  private listen(): void {
    const tell = () => this.followers.tell();
    const heard = (channel: Channel) => {
      if (channel.isEqual(this.channel)) tell();
    };
    im.channelManager.addSubscriberChangeListener(heard);
    this.stops = [
      () => im.channelManager.removeSubscriberChangeListener(heard),
      this.context.subscribe(tell),
      this.overview.subscribe(tell),
    ];
  }
}

const senderRoles = storeCache((groupNo, account: string) => new SenderRoles(groupNo, account));

export function senderRolesOf(groupNo: string): SenderRoles {
  const account = hallAccountKey();
  return senderRoles(groupNo, account, account);
}

/** Whether somebody hosts now or next, as far as other views of the chat have loaded it. */
export const isHallSenderHost = (groupNo: string, uid: string) =>
  senderRolesOf(groupNo).hosts().includes(uid);
