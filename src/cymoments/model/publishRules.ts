/*
 * Checks what a user wants to publish or comment and builds the request body from it. Input is
 * first brought into one form, trimmed and with lists cleaned, and the checks run on that form, so
 * what was checked is what gets sent. The first broken rule throws, with a code that leads to its
 * message and the field it concerns. The order of checks therefore decides what the user reads.
 * Text and path checks are exported for use outside of publishing too.
 */
import { hasChosenRange, isPrivacyType } from './privacy';
import { idList, MOST_IMAGES, textValue } from './records';
import type { MomentCommentBody, MomentPublishBody } from './wire';

/** What a publisher hands over, before anything is known to be right with it. */
export interface MomentPublishInput {
  text?: string;
  imagePaths?: string[];
  videoPath?: string;
  /**
   * Goes with a video and is refused without one.
   */
  videoCoverPath?: string;
  /** "public" when absent. */
  privacyType?: string;
  /**
   * Whom the moment is for, or with "prohibit" whom it is kept from; ignored for the other two
   * types.
   */
  privacyUIDs?: string[];
  remindUIDs?: string[];
  address?: string;
  /**
   * Degrees as text, sent as written once trimmed; both coordinates or neither.
   */
  longitude?: string;
  latitude?: string;
}

export interface MomentCommentInput {
  content: string;
  replyCommentID?: string;
  replyUID?: string;
  replyName?: string;
}

/** Message and field of each refusal. */
const refusals = {
  MOMENTS_PRIVACY_TYPE_INVALID: ['请选择有效的可见范围', 'privacyType'],
  MOMENTS_CONTENT_REQUIRED: ['发布内容不能为空', 'content'],
  MOMENTS_TEXT_TOO_LONG: ['动态正文最多2000字、6000字节，表情可能更早达到上限', 'text'],
  MOMENTS_TEXT_INVALID: ['动态正文包含不支持的控制字符', 'text'],
  MOMENTS_TOO_MANY_IMAGES: ['朋友圈图片不能超过 9 张', 'imagePaths'],
  MOMENTS_MIXED_MEDIA: ['图片和视频不能在同一条朋友圈中同时发布', 'media'],
  MOMENTS_VIDEO_COVER_REQUIRED: ['视频和视频封面必须同时上传成功', 'media'],
  MOMENTS_INVALID_MEDIA_PATH: ['媒体路径无效，请重新选择文件并上传', 'media'],
  MOMENTS_PRIVACY_UIDS_TOO_LONG: ['可见范围最多选择100位联系人', 'privacyUIDs'],
  MOMENTS_REMIND_UIDS_TOO_LONG: ['最多提醒500位联系人', 'remindUIDs'],
  MOMENTS_UID_INVALID: ['联系人资料格式不正确，请刷新联系人后重试', 'privacyUIDs'],
  MOMENTS_PRIVACY_UIDS_REQUIRED: ['请选择朋友圈可见范围对应的联系人', 'privacyUIDs'],
  MOMENTS_PRIVATE_REMIND_NOT_ALLOWED: ['私密动态不能提醒其他联系人查看', 'remindUIDs'],
  MOMENTS_REMIND_OUTSIDE_VISIBLE_RANGE: ['提醒联系人必须在部分可见范围内', 'remindUIDs'],
  MOMENTS_REMIND_INSIDE_HIDDEN_RANGE: ['不能提醒不可见联系人查看动态', 'remindUIDs'],
  MOMENTS_ADDRESS_INVALID: ['位置名称过长或格式不正确', 'address'],
  MOMENTS_COORDINATES_INVALID: ['经纬度须同时填写且在有效范围内', 'longitude'],
  MOMENTS_BODY_TOO_LARGE: ['发布内容总大小超过64KiB，请减少后重试', 'content'],
  MOMENTS_COMMENT_REQUIRED: ['评论内容不能为空', 'content'],
  MOMENTS_COMMENT_TOO_LONG: ['评论内容过长（中文最多约 33 个字）', 'content'],
} as const;

/** Something that must not leave the page, or enter the service. */
export class MomentsValidationError extends Error {
  override name = 'MomentsValidationError';
  readonly field: string;

  /**
   * The code alone picks message and field, so a new rule needs an entry in the table first.
   */
  constructor(readonly code: keyof typeof refusals) {
    super(refusals[code][0]);
    this.field = refusals[code][1];
  }
}

function refuse(when: boolean, code: keyof typeof refusals): void {
  if (when) throw new MomentsValidationError(code);
}

/**
 * The messages above spell these limits out by hand, so a changed number must be changed there as
 * well.
 */
export const MOST_CHARACTERS = 2000;
export const MOST_TEXT_BYTES = 6000;
export const MOST_COMMENT_BYTES = 100;
export const MOST_RANGE_UIDS = 100;
export const MOST_REMIND_UIDS = 500;

const encoder = new TextEncoder();

/**
 * Counts bytes, not characters: a letter takes 1, 好 takes 3 and most emoji take 4.
 */
export function utf8ByteLength(text: string): number {
  return encoder.encode(text).length;
}

/**
 * The first pattern reads as "a control character other than the two line breaks"; a tab is
 * therefore refused even where line breaks are allowed.
 */
function hasControlCharacters(text: string, allowLineBreaks = false): boolean {
  return (allowLineBreaks ? /[^\P{Cc}\n\r]/u : /\p{Cc}/u).test(text);
}

export function checkMomentText(text: string): void {
  // Spreading counts code points, so an emoji of two UTF-16 units is one character. Bytes are
  // limited separately: 1501 emoji of 4 bytes are too long at 6004.
  const isTooLong = [...text].length > MOST_CHARACTERS || utf8ByteLength(text) > MOST_TEXT_BYTES;
  refuse(isTooLong, 'MOMENTS_TEXT_TOO_LONG');
  refuse(hasControlCharacters(text, true), 'MOMENTS_TEXT_INVALID');
}

/** Only what the service itself has named as a moment's file. */
export function checkMomentMediaPath(path: string): void {
  // Splitting at the slashes finds empty parts, as in "a//b.jpg" or after a final slash, and
  // single dots; double dots are refused anywhere, even within a name.
  const isPath =
    path.startsWith('file/preview/moment/') &&
    utf8ByteLength(path) <= 255 &&
    !/\.\.|[\\,%?#:]/.test(path) &&
    !hasControlCharacters(path) &&
    path.split('/').every((segment) => segment && segment !== '.');
  refuse(!isPath, 'MOMENTS_INVALID_MEDIA_PATH');
}

/** The request that publishes a moment. Throws when something is wrong with it. */
export function buildMomentPublishBody(input: MomentPublishInput): MomentPublishBody {
  const text = textValue(input.text);
  // Pictures keep their repeats, since the same one may be shown twice; the uid lists below drop
  // theirs.
  const images = idList(input.imagePaths, true);
  const video = textValue(input.videoPath);
  const cover = textValue(input.videoCoverPath);
  const privacy = input.privacyType ?? 'public';
  // Thrown here rather than through the helper, because only this form tells the compiler that the
  // type is valid from here on.
  if (!isPrivacyType(privacy)) throw new MomentsValidationError('MOMENTS_PRIVACY_TYPE_INVALID');
  // A selection left over from another privacy type is neither checked nor sent.
  const range = hasChosenRange(privacy) ? idList(input.privacyUIDs) : [];
  const reminded = idList(input.remindUIDs);

  // A cover by itself is no content.
  refuse(!text && !images.length && !video, 'MOMENTS_CONTENT_REQUIRED');
  checkMomentText(text);
  refuse(images.length > MOST_IMAGES, 'MOMENTS_TOO_MANY_IMAGES');
  refuse(images.length > 0 && !!video, 'MOMENTS_MIXED_MEDIA');
  // True when exactly one of the two is there.
  refuse(!!video !== !!cover, 'MOMENTS_VIDEO_COVER_REQUIRED');
  for (const path of [...images, video, cover]) if (path) checkMomentMediaPath(path);

  refuse(range.length > MOST_RANGE_UIDS, 'MOMENTS_PRIVACY_UIDS_TOO_LONG');
  refuse(reminded.length > MOST_REMIND_UIDS, 'MOMENTS_REMIND_UIDS_TOO_LONG');
  // Applies to both lists after trimming: 1 to 40 letters, digits, underscores or hyphens, so
  // "a.b" is refused.
  refuse(![...range, ...reminded].every((uid) => /^[\w-]{1,40}$/.test(uid)), 'MOMENTS_UID_INVALID');
  refuse(hasChosenRange(privacy) && !range.length, 'MOMENTS_PRIVACY_UIDS_REQUIRED');
  refuse(privacy === 'private' && reminded.length > 0, 'MOMENTS_PRIVATE_REMIND_NOT_ALLOWED');
  const isInRange = (uid: string) => range.includes(uid);
  // With "internal" the range lists those who may see the moment, so everyone reminded must be in
  // it; with "prohibit" it lists those who may not, so nobody reminded may be.
  refuse(privacy === 'internal' && !reminded.every(isInRange), 'MOMENTS_REMIND_OUTSIDE_VISIBLE_RANGE');
  refuse(privacy === 'prohibit' && reminded.some(isInRange), 'MOMENTS_REMIND_INSIDE_HIDDEN_RANGE');

  const address = textValue(input.address);
  refuse(utf8ByteLength(address) > 255 || hasControlCharacters(address), 'MOMENTS_ADDRESS_INVALID');
  const longitude = textValue(input.longitude);
  const latitude = textValue(input.latitude);
  const isNowhere = !longitude && !latitude;
  // Both empty means no place. One alone fails, because an empty text is no degree.
  refuse(!isNowhere && !(isDegree(longitude, 180) && isDegree(latitude, 90)), 'MOMENTS_COORDINATES_INVALID');

  const body: MomentPublishBody = {
    video_path: video,
    video_cover_path: cover,
    text,
    imgs: images,
    privacy_type: privacy,
    privacy_uids: range,
    address,
    longitude,
    latitude,
    remind_uids: reminded,
  };
  // Measured on the finished JSON, so field names, quotes and escapes count along with the values.
  refuse(utf8ByteLength(JSON.stringify(body)) > 65_536, 'MOMENTS_BODY_TOO_LARGE');
  return body;
}

function isDegree(text: string, most: number): boolean {
  // The pattern comes first because Number is too lenient: it makes 0 of an empty text and 16 of
  // "0x10".
  return /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(text) && Math.abs(Number(text)) <= most;
}

export function buildMomentCommentBody(input: MomentCommentInput): MomentCommentBody {
  const content = textValue(input.content);
  // Content is trimmed by now, so spaces alone count as nothing.
  refuse(!content, 'MOMENTS_COMMENT_REQUIRED');
  refuse(utf8ByteLength(content) > MOST_COMMENT_BYTES, 'MOMENTS_COMMENT_TOO_LONG');
  return {
    content,
    reply_comment_id: textValue(input.replyCommentID),
    reply_uid: textValue(input.replyUID),
    reply_name: textValue(input.replyName),
  };
}
