import type { IMProvider, SubscriberChangeListener } from './api';
import type { Channel, Subscriber } from './Channel';
import { Listeners } from './Listeners';
import { Turns } from './Turns';
import { warn } from './warn';

interface Group {
  channel: Channel;
  byUID: Map<string, Subscriber>;
  /** Owner, managers, others. Every message row reads it, so it is built once for each change. */
  list: Subscriber[];
  version: number;
  sync: Turns;
  /** The last sync failed, so the cache may be behind. */
  isBehind: boolean;
}

const ranks = new Map([
  [1, 0],
  [2, 1],
]);

/** The members of groups, by versions: a sync asks only for what has changed. */
export class Members {
  readonly listeners = new Listeners<Parameters<SubscriberChangeListener>>();
  private readonly groups = new Map<string, Group>();

  constructor(private readonly provider: IMProvider) {}

  list(channel: Channel): Subscriber[] {
    return this.group(channel).list;
  }

  find(channel: Channel, uid: string): Subscriber | undefined {
    return this.group(channel).byUID.get(uid);
  }

  set(channel: Channel, members: Subscriber[]): void {
    const group = this.group(channel);
    group.byUID.clear();
    this.merge(group, members);
  }

  sync(channel: Channel): Promise<void> {
    return this.group(channel).sync.run();
  }

  /** After a reconnect: those whose last sync failed, or all when events were lost. */
  catchUp(all: boolean): void {
    for (const group of this.groups.values()) {
      if (group.isBehind || (all && group.byUID.size > 0)) group.sync.run();
    }
  }

  private async request(group: Group): Promise<void> {
    const { channel, version } = group;
    try {
      const changes = (await this.provider.syncSubscribersCallback?.(channel, version)) ?? [];
      group.isBehind = false;
      if (changes.length === 0) return;
      this.merge(group, changes);
    } catch (error) {
      group.isBehind = true;
      warn('The members of a group could not be synced', error);
      throw error;
    }
    this.listeners.tell(channel);
  }

  private merge(group: Group, changes: Subscriber[]): void {
    for (const member of changes) {
      group.version = Math.max(group.version, Number(member.version) || 0);
      if (member.isDeleted === 1) group.byUID.delete(member.uid);
      else group.byUID.set(member.uid, member);
    }
    const rank = ({ role }: Subscriber) => ranks.get(role) ?? 2;
    group.list = [...group.byUID.values()].sort((one, other) => rank(one) - rank(other));
  }

  private group(channel: Channel): Group {
    const key = channel.getChannelKey();
    let group = this.groups.get(key);
    if (!group) {
      const sync = new Turns(() => this.request(made));
      const made: Group = { channel, byUID: new Map(), list: [], version: 0, sync, isBehind: false };
      group = made;
      this.groups.set(key, made);
    }
    return group;
  }
}
