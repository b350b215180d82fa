import { readDataURL } from '../../Utils/readDataURL';

const LONGEST_SIDE = 1600;

/** The size that a picture is kept in: as it is, or scaled down to the longest side that a chat can use. */
export function keptSize(width: number, height: number): { width: number; height: number } {
  const factor = Math.min(1, LONGEST_SIDE / Math.max(width, height, 1));
  const scaled = (side: number) => Math.max(1, Math.round(side * factor));
  return { width: scaled(width), height: scaled(height) };
}

/** Reads a picture as an address that holds it whole. Rejects when the file can't be shown. */
export async function readPicture(file: File): Promise<string> {
  const source = await readDataURL(file);
  const image = new Image();
  image.src = source;
  await image.decode();
  const { naturalWidth, naturalHeight } = image;
  if (!naturalWidth || !naturalHeight) throw new Error('The picture has no size');
  const { width, height } = keptSize(naturalWidth, naturalHeight);
  return pictureOnly(
    width === naturalWidth && height === naturalHeight ? source : draw(image, width, height),
  );
}

function draw(image: HTMLImageElement, width: number, height: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('The picture could not be scaled');
  context.drawImage(image, 0, 0, width, height);
  return canvas.toDataURL('image/jpeg', 0.85);
}

function pictureOnly(address: string): string {
  if (!address.startsWith('data:image/')) throw new Error('This is no picture');
  return address;
}
