const MIB = 1024 * 1024;

export const PICTURE_TYPES = 'image/jpeg,image/png';
export const LARGEST_PICTURE = 10 * MIB;
export const LARGEST_PICTURES = 50 * MIB;
export const LARGEST_VIDEO = 200 * MIB;
/** The browser may go on reading a broken file without an end. */
export const READ_LIMIT_MS = 10_000;

/** JPEG and PNG; a file without a type goes by its name. */
export function isAcceptedPicture({ type, name }: Pick<File, 'type' | 'name'>): boolean {
  return type ? PICTURE_TYPES.split(',').includes(type) : /\.(jpe?g|png)$/i.test(name);
}

export function isAcceptedVideo({ type, name }: Pick<File, 'type' | 'name'>): boolean {
  return type === 'video/mp4' || /\.mp4$/i.test(name);
}
