/*
 * Fills the client's table from type number to content class. Each entry is a function that makes
 * a blank content, which decoding then fills from the payload. It has to run before the first
 * payload is decoded, and a new kind of content needs an entry here besides its class.
 */
import { im } from '../../../im';
import { MessageContentTypeConst as Type, unsupportMessageTypes } from '../../Service/Const';
import { Card } from './Card';
import { GifContent } from './GifContent';
import { HistorySplitContent } from './HistorySplitContent';
import { ImageContent } from './ImageContent';
import { JoinOrganizationContent } from './JoinOrganizationContent';
import { LocationContent } from './LocationContent';
import { LottieSticker } from './LottieSticker';
import { MergeforwardContent } from './MergeforwardContent';
import { ScreenshotContent } from './ScreenshotContent';
import { UnsupportContent } from './UnsupportContent';
import { VideoContent } from './VideoContent';
import { VoiceContent } from './VoiceContent';

/** Makes the connection client decode the chat's payloads into the contents that its cells read. */
export function registerContents(): void {
  // A function and not a finished object, because a content holds the values of one message and
  // can't be shared by several.
  im.registerMessageContent(Type.image, () => new ImageContent());
  im.registerMessageContent(Type.card, () => new Card());
  im.registerMessageContent(Type.gif, () => new GifContent());
  im.registerMessageContent(Type.voice, () => new VoiceContent());
  im.registerMessageContent(Type.smallVideo, () => new VideoContent());
  im.registerMessageContent(Type.historySplit, () => new HistorySplitContent());
  im.registerMessageContent(Type.location, () => new LocationContent());
  im.registerMessageContent(Type.lottieSticker, () => new LottieSticker());
  // Both sticker types share one class, which sends itself as the plain type: an emoji sticker
  // that is encoded again goes out as 12.
  im.registerMessageContent(Type.lottieEmojiSticker, () => new LottieSticker());
  im.registerMessageContent(Type.mergeForward, () => new MergeforwardContent());
  im.registerMessageContent(Type.screenshot, () => new ScreenshotContent());
  im.registerMessageContent(Type.joinOrganization, () => new JoinOrganizationContent());
  // Gives every type on the list the same substitute content. With an empty list nothing happens.
  for (const type of unsupportMessageTypes) im.registerMessageContent(type, () => new UnsupportContent());
}
