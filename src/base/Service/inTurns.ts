import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import { Turns } from '../../im/Turns';
import { logFailure, wasUnheard } from '../Utils/Failure';

const all = new Map<string, Turns>();

/**
 * For requests that others cause. They may cause thousands, and a press of the user would wait behind them: of those
 * with the same key one runs at a time, and the last begins after the last call.
 */
export function inTurns(key: string, ask: () => Promise<unknown>, failed: string): void {
  let turns = all.get(key);
  if (!turns) {
    turns = new Turns(async () => {
      try {
        await ask();
      } catch (failure) {
        logFailure(failed, failure);
        // Asked again, it would be refused again.
        if (wasUnheard(failure)) throw failure;
      }
    });
    all.set(key, turns);
  }
  turns.run();
}

/** Somebody has changed something about the chat. */
export function renewChannelInfo(channel: Channel): void {
  const ask = () => im.channelManager.fetchChannelInfo(channel);
  inTurns(`info ${channel.getChannelKey()}`, ask, '频道资料同步失败');
}
