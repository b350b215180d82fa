import { getChannelNotify, subscribeChannelNotify } from '../../../base/Service/ChannelNotify';
import { ProviderListener } from '../../../base/Service/Provider';
import { ZRApp } from '../../../base/Service/ZRApp';
import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { onGroupCommand } from '../../core/commands';
import type { EffectQueue, HallEffect } from './EffectQueue';

export interface EffectRules<Effect extends HallEffect> {
  queue: (scope: string) => EffectQueue<Effect>;
  read: (cmd: string, param: unknown, groupNo: string, now: number) => Effect | undefined;
  /** How long one may stand, whatever its end. */
  longestMs: number;
  /** Nothing of it can be seen while the group's effects are off. */
  needsEffects: boolean;
}

/**
 * Shows the effects of one group to one account, one after the other. Nothing that happened before the chat was
 * opened, while the page was hidden or while the connection was lost is shown later.
 */
export class EffectStage<Effect extends HallEffect> extends ProviderListener {
  /** `deadline` is in local time. */
  shown?: { effect: Effect; deadline: number };
  effectsOn = false;
  visible = true;
  /** The service's clock minus the local one. */
  offset = 0;

  private readonly queue: EffectQueue<Effect>;
  private readonly channel: Channel;
  private timer?: ReturnType<typeof setTimeout>;
  private since = 0;
  /** Until when the one on show may stand, once it is known that it has begun. */
  private ends = 0;

  constructor(
    private readonly groupNo: string,
    private readonly uid: string,
    private readonly rules: EffectRules<Effect>,
  ) {
    super();
    this.queue = rules.queue(JSON.stringify([uid, groupNo]));
    this.channel = new Channel(groupNo, ChannelTypeGroup);
  }

  /** Returns the way to stop. */
  start(): () => void {
    const motion = window.matchMedia?.('(prefers-reduced-motion: reduce)');
    const reset = () => {
      this.effectsOn = getChannelNotify(this.channel, 'effect') && !motion?.matches;
      this.visible = !document.hidden;
      this.since = Date.now();
      this.queue.clear();
      this.show();
      this.notifyListener();
    };
    const stops = [
      onGroupCommand(this.groupNo, (cmd, param) => this.hear(cmd, param)),
      subscribeChannelNotify((channel, key) => {
        if (key === 'effect' && channel.isEqual(this.channel)) reset();
      }),
    ];
    motion?.addEventListener('change', reset);
    document.addEventListener('visibilitychange', reset);
    im.connectManager.addConnectStatusListener(reset);
    reset();
    return () => {
      for (const stop of stops) stop();
      motion?.removeEventListener('change', reset);
      document.removeEventListener('visibilitychange', reset);
      im.connectManager.removeConnectStatusListener(reset);
      clearTimeout(this.timer);
      this.queue.clear();
    };
  }

  /** The one on show has begun to play, and has this long from now. */
  began(effect: Effect, lastsMs: number): void {
    if (this.shown?.effect !== effect || this.ends !== this.shown.deadline) return;
    // Not into `deadline`: the player would take it for another playback and begin anew.
    this.ends = Date.now() + lastsMs;
    this.wait();
  }

  finished(effect: Effect): void {
    if (this.shown?.effect !== effect) return;
    this.queue.finish(this.now);
    this.show();
  }

  private get now(): number {
    return Date.now() + this.offset;
  }

  private hear(cmd: string, param: unknown): void {
    if (ZRApp.loginInfo.activeUID !== this.uid) return;
    const effect = this.rules.read(cmd, param, this.groupNo, this.now);
    const seen = this.visible && (this.effectsOn || !this.rules.needsEffects);
    if (effect && this.queue.receive(effect, this.now, this.since + this.offset, seen)) this.show();
  }

  private readonly show = () => {
    let effect = this.queue.advance(this.now);
    if (effect && effect === this.shown?.effect) {
      if (Date.now() < this.ends) {
        this.wait();
        return;
      }
      effect = this.queue.finish(this.now);
    }
    clearTimeout(this.timer);
    const changed = effect !== this.shown?.effect;
    this.shown = undefined;
    if (effect) {
      const deadline = Math.min(Date.now() + this.rules.longestMs, effect.endsAt - this.offset);
      this.shown = { effect, deadline };
      this.ends = deadline;
      this.wait();
    }
    if (changed) this.notifyListener();
  };

  private wait(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(this.show, Math.max(0, this.ends - Date.now()));
  }
}
