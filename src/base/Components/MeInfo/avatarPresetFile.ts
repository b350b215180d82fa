/*
 * Turns a preset into a square PNG file by repeating on a canvas the placement that the preset
 * data describes. The portrait is loaded first, then ground, position, rotation and crop are
 * applied in that order. A failed load or an unusable canvas or image rejects the promise.
 */
import { canvasToPNG } from '../Avatar/canvasToPNG';
import { type AvatarPreset, PRESET_BOX, PRESET_GROUND } from './avatarPresets';

const SIDE = 262;

/** Draws a preset as the picture to upload. */
export async function avatarPresetFile(preset: AvatarPreset): Promise<File> {
  const { x, y, width, height, rotation = 0, alignTop = false } = preset;
  const image = await load(preset.src);
  const canvas = document.createElement('canvas');
  canvas.width = SIDE;
  canvas.height = SIDE;
  const context = canvas.getContext('2d');
  const { naturalWidth, naturalHeight } = image;
  if (!context || !naturalWidth || !naturalHeight) throw new Error('Avatar image could not be prepared');
  // From here on lengths are in box units, as in the presets: one unit is 262 / 70, about 3.74
  // pixels.
  context.scale(SIDE / PRESET_BOX, SIDE / PRESET_BOX);
  context.fillStyle = PRESET_GROUND;
  context.fillRect(0, 0, PRESET_BOX, PRESET_BOX);
  // Moves the origin to the middle of the place, so that the rotation turns about it. The drawing
  // therefore starts at minus half the size.
  context.translate(x + width / 2, y + height / 2);
  context.rotate(rotation);
  // The part of the portrait that covers its place.
  const scale = Math.max(width / naturalWidth, height / naturalHeight);
  // A 60 by 80 place and a 100 by 100 portrait give scale 0.8, a part of 75 by 100 and `left`
  // 12.5.
  const [partWidth, partHeight] = [width / scale, height / scale];
  const left = (naturalWidth - partWidth) / 2;
  const top = alignTop ? 0 : (naturalHeight - partHeight) / 2;
  context.drawImage(image, left, top, partWidth, partHeight, -width / 2, -height / 2, width, height);
  return avatarCanvasFile(canvas);
}

export function avatarCanvasFile(canvas: HTMLCanvasElement): Promise<File> {
  return canvasToPNG(canvas, 'profilePicture.png');
}

function load(src: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('Avatar image could not be loaded'));
    image.src = src;
  });
}
