/*
 * Checks how a consumer's subscription behaves while providers come, go, answer late or throw. The
 * tests install providers through the module's one slot. A fake provider keeps the listeners it
 * was given and logs what it is asked, so that both sides can be compared: what the consumer heard
 * and what the provider was told. The slot is shared by the tests, so it is emptied after each.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import {
  type AppearanceListener,
  type DecorationAppearance,
  registerDecorationAppearanceProvider,
  subscribeAccountBackground,
  subscribeMessageAppearance,
} from './DecorationAppearance';

const proof = { channelID: 'g1', channelType: 2, deviceUUID: 'd', messageID: '9', messageSeq: 3 };
const skin = (url = 'blob:skin'): DecorationAppearance => ({ url });

/** A provider that keeps what it was given, so that a test can answer at any time. */
function provider(answer?: DecorationAppearance) {
  const listeners: AppearanceListener[] = [];
  const log: string[] = [];
  return {
    listeners,
    log,
    subscribeMessageAppearance(_proof: unknown, listener: AppearanceListener, visible: boolean) {
      log.push(`message ${visible}`);
      listeners.push(listener);
      // Answers before the stop function is returned, so the subscription must pass on a value
      // while it has nothing to release yet.
      if (answer) listener(answer);
      return Object.assign(() => void log.push('stop'), {
        setActive: (active: boolean) => void log.push(`active ${active}`),
      });
    },
    subscribeAccountBackground(listener: AppearanceListener) {
      log.push('background');
      listeners.push(listener);
      return () => void log.push('stop background');
    },
  };
}

afterEach(() => registerDecorationAppearanceProvider(null));

describe('appearance slot', () => {
  it('answers nothing while no provider is installed', () => {
    const listener = vi.fn();
    subscribeMessageAppearance(proof, listener)();
    // One null comes from `bind` itself, which clears the earlier value, the other from the
    // provider that stands in when none is installed.
    expect(listener.mock.calls).toEqual([[null], [null]]);
  });

  it('moves live subscriptions to a new provider and drops what the old one says later', () => {
    const seen: string[] = [];
    const stopMessage = subscribeMessageAppearance(proof, (value) => seen.push(`m ${value?.url}`));
    const stopBackground = subscribeAccountBackground((value) => seen.push(`b ${value?.url}`));
    const first = provider(skin('blob:1'));
    const second = provider(skin('blob:2'));
    // Drops the nulls heard without a provider, so that the list begins with the first one.
    seen.length = 0;
    registerDecorationAppearanceProvider(first);
    registerDecorationAppearanceProvider(second);
    // This listener belongs to generation 2 of the subscription, and binding to the second
    // provider made it 3, so the value is dropped.
    first.listeners[0](skin('blob:late'));
    expect(seen).toEqual([
      'm undefined',
      'm blob:1',
      'b undefined',
      'm undefined',
      'm blob:2',
      'b undefined',
    ]);
    expect(first.log).toEqual(['message true', 'background', 'stop', 'stop background']);
    stopMessage();
    stopMessage();
    stopBackground();
    second.listeners[0](skin());
    expect(seen).toHaveLength(6);
    expect(second.log).toEqual(['message true', 'background', 'stop', 'stop background']);
  });

  it.each([
    ['data:image/png;base64,AA', null],
    ['pictures/skin.png', null],
    ['HTTPS://example.com/skin.png', 'HTTPS://example.com/skin.png'],
    ['blob:x', 'blob:x'],
  ])('passes %s as %s', (url, expected) => {
    registerDecorationAppearanceProvider(provider(skin(url)));
    let last: string | null = '';
    subscribeMessageAppearance(proof, (value) => {
      last = value ? value.url : null;
    })();
    expect(last).toBe(expected);
  });

  it('tells the provider of changes of visibility only, and remembers them for the next one', () => {
    const first = provider();
    registerDecorationAppearanceProvider(first);
    const stop = subscribeMessageAppearance(proof, () => {}, false);
    // Already hidden, so the provider hears nothing of this.
    stop.setActive(false);
    stop.setActive(true);
    stop.setActive(true);
    const second = provider();
    registerDecorationAppearanceProvider(second);
    stop();
    stop.setActive(false);
    expect(first.log).toEqual(['message false', 'active true', 'stop']);
    // The second provider starts with true, the last value set, and not with the false that the
    // subscription began with.
    expect(second.log).toEqual(['message true', 'stop']);
  });

  it("keeps a provider's faults away from the chat", () => {
    const fail = () => {
      throw new Error('broken');
    };
    registerDecorationAppearanceProvider({
      subscribeMessageAppearance: fail,
      subscribeAccountBackground: fail,
    });
    const listener = vi.fn();
    subscribeMessageAppearance(proof, listener)();
    // The second null comes from the catch in `bind`.
    expect(listener.mock.calls).toEqual([[null], [null]]);

    registerDecorationAppearanceProvider({
      // Here subscribing works, but the returned handle throws both when called to stop and in
      // `setActive`.
      subscribeMessageAppearance: () => Object.assign(fail, { setActive: fail }),
      subscribeAccountBackground: () => fail,
    });
    const stop = subscribeMessageAppearance(proof, listener);
    stop.setActive(false);
    stop();
  });

  it('leaves nothing behind when a consumer stops on its first value', () => {
    const source = provider(skin());
    registerDecorationAppearanceProvider(source);
    let stop: (() => void) | undefined;
    let values = 0;
    // `stop` is still unset for the first two values, null and the skin, as both arrive before the
    // subscribe call returns. The next provider brings the third, a null, and stopping on it ends
    // `bind` before that provider is asked.
    stop = subscribeMessageAppearance(proof, () => {
      values++;
      stop?.();
    });
    registerDecorationAppearanceProvider(provider(skin()));
    expect(values).toBe(3);
    expect(source.log).toEqual(['message true', 'stop']);
  });
});
