/*
 * Finds the component that draws a content type. The table is asked first, then
 * isSystemContentType, and a type that neither knows gives undefined, which leaves the choice of a
 * fallback to the caller.
 */
import { isSystemContentType } from '../../im/contents/SystemContent';
import { ContentType } from '../../im/wire';
import { MessageContentTypeConst as Type } from '../Service/Const';
import type { MessageCellKind } from '../Service/MessageManager';
import { ApproveGroupMemberCell } from './Cells/ApproveGroupMemberCell';
import { CardCell } from './Cells/CardCell';
import { GifCell } from './Cells/GifCell';
import { HistorySplitCell } from './Cells/HistorySplitCell';
import { ImageCell } from './Cells/ImageCell';
import { JoinOrganizationCell } from './Cells/JoinOrganizationCell';
import { LocationCell } from './Cells/LocationCell';
import { LottieStickerCell } from './Cells/LottieStickerCell';
import { MergeforwardCell } from './Cells/MergeforwardCell';
import { ScreenshotCell } from './Cells/ScreenshotCell';
import { SignalMessageCell } from './Cells/SignalMessageCell';
import { SystemCell } from './Cells/SystemCell';
import { TextCell } from './Cells/TextCell';
import { TimeCell } from './Cells/TimeCell';
import { TypingCell } from './Cells/TypingCell';
import { VideoCell } from './Cells/VideoCell';
import { VoiceCell } from './Cells/VoiceCell';

/**
 * A type missing here falls through to the system check. Should two constants share a number, the
 * later entry would win, since a Map keeps one value for a key. Both lottie types are drawn by the
 * same cell.
 */
const cells = new Map<number, MessageCellKind>([
  [ContentType.text, TextCell],
  [ContentType.signal, SignalMessageCell],
  [Type.image, ImageCell],
  [Type.card, CardCell],
  [Type.gif, GifCell],
  [Type.voice, VoiceCell],
  [Type.mergeForward, MergeforwardCell],
  [Type.joinOrganization, JoinOrganizationCell],
  [Type.smallVideo, VideoCell],
  [Type.historySplit, HistorySplitCell],
  [Type.time, TimeCell],
  [Type.typing, TypingCell],
  [Type.lottieSticker, LottieStickerCell],
  [Type.lottieEmojiSticker, LottieStickerCell],
  [Type.location, LocationCell],
  [Type.screenshot, ScreenshotCell],
  [Type.approveGroupMember, ApproveGroupMemberCell],
]);

/** The cell of the chat's own content types; nothing for those of features and for unknown ones. */
export function cellForType(contentType: number): MessageCellKind | undefined {
  // The table comes before the system check, so a type listed there keeps its own cell even when
  // isSystemContentType would accept it too.
  return cells.get(contentType) ?? (isSystemContentType(contentType) ? SystemCell : undefined);
}
