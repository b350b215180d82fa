/** What can be sent into a chat; the service refuses all else. */

export const MOST_CHAT_FILE_MEGABYTES = 100;

export const tooLargeText = (megabytes: number) => `文件不能超过 ${megabytes} MB`;

export const isTooLargeForChat = ({ size }: Pick<File, 'size'>) =>
  size > MOST_CHAT_FILE_MEGABYTES * 1024 * 1024;

/** What the service hands out as a picture and every browser shows. All else goes as a file. */
export const CHAT_PICTURE_TYPES = [
  'image/png',
  'image/jpeg',
  'image/gif',
  'image/webp',
  'image/bmp',
  'image/avif',
];

export const isChatPicture = ({ type }: Pick<File, 'type'>) => CHAT_PICTURE_TYPES.includes(type);
