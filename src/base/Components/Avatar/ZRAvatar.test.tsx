// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { im } from '../../../im';
import { Channel, ChannelInfo } from '../../../im/Channel';
import { avatarCacheSession } from '../../Service/AvatarCache';
import { ZRApp } from '../../Service/ZRApp';
import { ZRAvatar, type ZRAvatarProps } from './ZRAvatar';

const channel = new Channel('g1', 2);
/**
 * Raising it stands for a changed avatar, as the mocked address below carries it.
 */
let version = 1;
let root: Root;
let frame: HTMLElement;

beforeEach(() => {
  // React warns at `act` unless the environment sets this flag.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.spyOn(ZRApp.shared, 'avatarChannel').mockImplementation((one) => `/${one!.channelID}?v=${version}`);
  frame = document.body.appendChild(document.createElement('div'));
  root = createRoot(frame);
});

afterEach(() => {
  // Unmounting also ends the avatar's subscription, so later tests don't reach an old one.
  act(() => root.unmount());
  frame.remove();
});

const image = () => frame.querySelector('img')!;
const source = () => image().getAttribute('src');
const draw = (props: ZRAvatarProps) => act(() => root.render(<ZRAvatar {...props} />));
/**
 * The avatar ignores an error while its element is still loading, so `complete` is forced to true
 * before the event is sent.
 */
const fails = () =>
  act(() => {
    Object.defineProperty(image(), 'complete', { value: true, configurable: true });
    image().dispatchEvent(new Event('error'));
  });

/**
 * Tells the manager's listeners as an arriving info would. Avatars are found by channel key, so a
 * new `Channel` with the same id and type reaches them.
 */
function infoArrives(of: Channel): void {
  const info = new ChannelInfo();
  info.channel = of;
  act(() => im.channelManager.notifyListeners(info));
}

// An address of blanks counts as none, and `random` is added as a fragment: `/own.png` with `7`
// gives `/own.png#7`.
test.each<[string, ZRAvatarProps, RegExp]>([
  ['nothing', {}, /^data:image\/svg/],
  ['a blank address and a channel', { src: '  ', channel }, /^\/g1\?v=/],
  ['an address and a channel', { src: '/own.png', channel }, /^\/own\.png$/],
  ['a forced new picture', { src: '/own.png', random: '7' }, /^\/own\.png#7$/],
])('%s', (_, props, expected) => {
  draw(props);
  expect(source()).toMatch(expected);
});

// A failure is remembered by address. News of `g2` leaves the address of `g1` as it was, so the
// placeholder stays; only the raised version gives an address that hasn't failed yet.
test('a picture that failed is tried again when the avatar has changed', () => {
  draw({ channel });
  fails();
  expect(source()).toMatch(/^data:/);
  infoArrives(new Channel('g2', 2));
  expect(source()).toMatch(/^data:/);
  version += 1;
  infoArrives(new Channel('g1', 2));
  expect(source()).toBe(`/g1?v=${version}`);
});

test('a reconnect renews the avatars of channels, not fixed addresses', () => {
  draw({ channel });
  const reconnect = () =>
    act(() => {
      // The steps contain a loss of the connection and its return, which together make the
      // reconnect.
      for (const connected of [true, false, true]) avatarCacheSession.connectionChanged(connected);
    });
  version += 1;
  reconnect();
  expect(source()).toBe(`/g1?v=${version}`);
  // With a fixed address the avatar no longer follows the channel, so the reconnect leaves it
  // alone.
  draw({ channel, src: '/own.png' });
  reconnect();
  expect(source()).toBe('/own.png');
});
