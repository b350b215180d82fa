/*
 * Connects the appearance service to the page: it supplies the drawing functions and passes on the
 * events that make earlier lookups stale. Login, a regained chat connection and a return online
 * invalidate the service, while page visibility switches it active or inactive. Drawing code is
 * loaded only once a bubble or animation calls for it.
 */
import { lateView } from '../../base/Components/Look/lateView';
import {
  type DecorationAppearance,
  registerDecorationAppearanceProvider,
} from '../../base/Service/DecorationAppearance';
import { ZRApp } from '../../base/Service/ZRApp';
import { type CMDContent, im } from '../../im';
import { ConnectStatus } from '../../im/api';
import { DecorationApiClient } from '../api/DecorationApiClient';
import { bubbleLayoutStyle } from '../bubble/layoutStyle';
import { decodePicture } from '../files/pictures';
import type { DecorationRelease } from '../release/types';
import { validateBubbleLayout } from '../release/validate';
import { DecorationAppearanceService } from './AppearanceService';
import {
  DECORATION_PUBLIC_REVISION,
  notifyDecorationStateChanged,
  setCurrentAppearanceService,
} from './current';

// Many chats have no decorated bubble, and then need nothing that draws one.
const BubbleArt = lateView(
  () => import('../bubble/ConfiguredBubbleArt').then((file) => file.ConfiguredBubbleArt),
  null,
);
const Animation = lateView(
  () => import('../playback/SpriteAnimation').then((file) => file.SpriteAnimation),
  null,
);

/** A worn bubble around the text of a message. */
export async function renderBubble(
  release: DecorationRelease,
  poster: string,
  playbackKey: string,
  signal: AbortSignal,
): Promise<Pick<DecorationAppearance, 'render' | 'layout'>> {
  // Waits for both the component and the decoded poster, so the returned `render` has them ready.
  // If either fails, the whole call rejects.
  await Promise.all([BubbleArt.load(), decodePicture(poster, signal)]);
  const { bubble } = release.manifest;
  return {
    render: ({ mirrored }) => (
      <BubbleArt release={release} poster={poster} playbackKey={playbackKey} outgoing={mirrored} />
    ),
    // The layout is checked before use; one that fails gives no styles at all.
    layout: (outgoing) => (validateBubbleLayout(bubble) ? bubbleLayoutStyle(bubble, outgoing) : {}),
  };
}

/**
 * Takes what belongs to the release first and returns a renderer that takes class name and
 * mirroring for each place.
 */
const renderSprite =
  (release: DecorationRelease, atlas: string, poster: string, playbackKey: string) =>
  ({ className, mirrored }: { className: string; mirrored: boolean }) => (
    <Animation
      presentation="bubble"
      release={release}
      atlasURL={atlas}
      poster={poster}
      playbackKey={playbackKey}
      className={className}
      mirrored={mirrored}
    />
  );

/** Lets the chat show what people wear. There is one service for the page, for as long as it lives. */
export function installAppearanceService(): void {
  const service = new DecorationAppearanceService({
    client: new DecorationApiClient(),
    // Read at each call, so a change of account is noticed without a new service.
    getAccountUID: () => ZRApp.loginInfo.activeUID,
    // Only a head start: a failure is swallowed here, and `renderBubble` awaits the load itself.
    expectBubble: () => void BubbleArt.load().catch(() => {}),
    renderBubble,
    renderSprite,
    onPublicRevision: () => window.dispatchEvent(new Event(DECORATION_PUBLIC_REVISION)),
  });
  const refresh = () => service.invalidate();
  const followPage = () => service.setPageActive(!document.hidden);
  // Visibility events tell only of changes, so the present state is set once by hand.
  followPage();
  setCurrentAppearanceService(service);
  registerDecorationAppearanceProvider(service);
  ZRApp.endpoints.addOnLogin(refresh);
  im.chatManager.addCMDListener(({ content }) => {
    // Goes further than `refresh`: besides invalidating the service, it dispatches the window
    // event for other listeners.
    if ((content as CMDContent).cmd === 'decorationStateChanged') notifyDecorationStateChanged();
  });
  im.connectManager.addConnectStatusListener((status) => {
    if (status === ConnectStatus.Connected) refresh();
  });
  document.addEventListener('visibilitychange', followPage);
  window.addEventListener('pageshow', followPage);
  window.addEventListener('pagehide', () => service.setPageActive(false));
  window.addEventListener('online', () => {
    // A hidden page skips this lookup.
    if (!document.hidden) refresh();
  });
}
