import type { Size } from '../release/geometry';
import { isPngSignature, isWebpSignature } from './signatures';

const code = (view: DataView, at: number) =>
  String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(at + index)));

/** Whether the file is one still picture from its first byte to its last, and nothing besides. */
export function verifyStillImageStructure(bytes: Uint8Array, mimeType: string): boolean {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  return mimeType === 'image/png'
    ? isPngSignature(bytes) && isStillPng(view)
    : isWebpSignature(bytes) && isStillWebp(view);
}

function isStillPng(view: DataView): boolean {
  const end = view.byteLength;
  if (end < 45 || view.getUint32(4) !== 0x0d0a1a0a) return false;
  let hasPicture = false;
  for (let at = 8; end - at >= 12; ) {
    const length = view.getUint32(at);
    const type = code(view, at + 4);
    if (length > end - at - 12 || ['acTL', 'fcTL', 'fdAT'].includes(type)) return false;
    if (at === 8 && (type !== 'IHDR' || length !== 13)) return false;
    at += 12 + length;
    if (type === 'IDAT') hasPicture = true;
    if (type === 'IEND') return length === 0 && hasPicture && at === end;
  }
  return false;
}

function isStillWebp(view: DataView): boolean {
  const end = view.byteLength;
  if (view.getUint32(4, true) !== end - 8) return false;
  let hasPicture = false;
  let at = 12;
  while (end - at >= 8) {
    const type = code(view, at);
    const size = view.getUint32(at + 4, true);
    if (size > end - at - 8 || type === 'ANIM' || type === 'ANMF') return false;
    const animated = type === 'VP8X' && (size !== 10 || (view.getUint8(at + 8) & 2) !== 0);
    if (animated) return false;
    if (type === 'VP8 ' || type === 'VP8L') hasPicture = true;
    at += 8 + size + (size % 2);
  }
  return hasPicture && at === end;
}

/**
 * The size that a picture names at its start: a few bytes may unfold into more than the page's memory, so this is
 * looked at before anything is decoded. Nothing for a head that can't be read.
 */
export function pictureSize(bytes: Uint8Array): Size | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (isPngSignature(bytes)) return { width: view.getUint32(16), height: view.getUint32(20) };
  if (!isWebpSignature(bytes) || bytes.length < 30) return undefined;
  switch (code(view, 12)) {
    case 'VP8X': {
      const [width, height] = [24, 27].map((at) => (view.getUint32(at - 1, true) >>> 8) + 1) as [
        number,
        number,
      ];
      return { width, height };
    }
    case 'VP8L': {
      const bits = view.getUint32(21, true);
      return { width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 };
    }
    case 'VP8 ':
      return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
    default:
      return undefined;
  }
}
