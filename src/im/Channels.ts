/*
 * Keeps the infos of chats by channel key and passes everything about members on to a separate
 * store. Infos come from the provider, either on demand or when a view lacks one, and both ways
 * run through the same private request. That request numbers itself, drops overtaken answers, then
 * caches the info and tells the listeners.
 */
import type { ChannelInfoListener, ChannelManager, IMProvider, SubscriberChangeListener } from './api';
import type { Channel, ChannelInfo, Subscriber } from './Channel';
import { Listeners } from './Listeners';
import { Members } from './Members';
import { looseEnd } from './warn';

const PAUSE_AFTER_FAILURE_MS = 30_000;

/** What is known of chats: their infos and their members. */
export class Channels implements ChannelManager {
  readonly members: Members;
  private readonly infos = new Map<string, ChannelInfo>();
  private readonly infoListeners = new Listeners<Parameters<ChannelInfoListener>>();
  private requests = 0;
  /** Number of the request that the cached info came with. */
  private readonly answered = new Map<string, number>();
  /** Channels that views lack the info of and that needn't be asked for (again) now. */
  private readonly asked = new Set<string>();

  constructor(private readonly provider: IMProvider) {
    this.members = new Members(provider);
  }

  getChannelInfo(channel: Channel): ChannelInfo | undefined {
    return this.infos.get(channel.getChannelKey());
  }

  fetchChannelInfo(channel: Channel): Promise<ChannelInfo> {
    return looseEnd(this.request(channel));
  }

  /**
   * Meant to be called on every drawing. It does nothing for an empty id, a cached info or a key
   * that was asked for already. After success the cached info prevents another request; after a
   * failure the key stays blocked for the pause. The failure itself isn't passed to the caller.
   */
  needChannelInfo(channel: Channel): void {
    const key = channel.getChannelKey();
    if (!channel.channelID || this.infos.has(key) || this.asked.has(key)) return;
    this.asked.add(key);
    this.request(channel).then(
      () => this.asked.delete(key),
      () => setTimeout(() => this.asked.delete(key), PAUSE_AFTER_FAILURE_MS),
    );
  }

  /**
   * Stores the given object itself and tells nobody; callers who want views to follow must call
   * notifyListeners afterwards.
   */
  setChannleInfoForCache(info: ChannelInfo): void {
    this.infos.set(info.channel.getChannelKey(), info);
  }

  notifyListeners(info: ChannelInfo): void {
    this.infoListeners.tell(info);
  }

  addListener(listener: ChannelInfoListener): void {
    this.infoListeners.add(listener);
  }

  removeListener(listener: ChannelInfoListener): void {
    this.infoListeners.remove(listener);
  }

  getSubscribes(channel: Channel): Subscriber[] {
    return this.members.list(channel);
  }

  getSubscribe(channel: Channel, uid: string): Subscriber | undefined {
    return this.members.find(channel, uid);
  }

  setSubscribesForCache(channel: Channel, members: Subscriber[]): void {
    this.members.set(channel, members);
  }

  syncSubscribes(channel: Channel): Promise<void> {
    return this.members.sync(channel);
  }

  notifySubscriberChangeListeners(channel: Channel): void {
    this.members.listeners.tell(channel);
  }

  addSubscriberChangeListener(listener: SubscriberChangeListener): void {
    this.members.listeners.add(listener);
  }

  removeSubscriberChangeListener(listener: SubscriberChangeListener): void {
    this.members.listeners.remove(listener);
  }

  private async request(channel: Channel): Promise<ChannelInfo> {
    const key = channel.getChannelKey();
    // The number is taken before waiting, so it reflects the order of asking and not that of
    // answering.
    this.requests += 1;
    const request = this.requests;
    // A provider without this callback gives undefined and ends in the same error as a missing
    // info.
    const info = await this.provider.channelInfoCallback?.(channel);
    if (!info) throw new Error('There is no info of this channel');
    // An answer that was overtaken by that of a later request holds what was true before.
    if ((this.answered.get(key) ?? 0) > request) return this.infos.get(key) ?? info;
    // If request 2 was answered first, 2 is noted here, and the late answer to request 1 fails the
    // test above because 2 > 1.
    this.answered.set(key, request);
    this.setChannleInfoForCache(info);
    // Told after caching, so that a listener who looks up the channel finds the new info.
    this.notifyListeners(info);
    return info;
  }
}
