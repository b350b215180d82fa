import { readFile } from 'node:fs/promises';

type Size = [width: number, height: number];

/** Width and height in pixels, as a picture's own head states them; nothing for other or broken files. */
export async function pictureSize(path: string): Promise<Size | undefined> {
  const bytes = await readFile(path);
  try {
    return sizeIn(bytes);
  } catch {
    // It ends within its head.
    return undefined;
  }
}

function sizeIn(bytes: Buffer): Size | undefined {
  const tag = (at: number) => bytes.toString('latin1', at, at + 4);
  if (tag(0) === '\x89PNG') return [bytes.readUInt32BE(16), bytes.readUInt32BE(20)];
  if (tag(0) === 'GIF8') return [bytes.readUInt16LE(6), bytes.readUInt16LE(8)];
  if (tag(0).startsWith('BM')) return [Math.abs(bytes.readInt32LE(18)), Math.abs(bytes.readInt32LE(22))];
  if (bytes.readUInt16BE(0) === 0xffd8) return jpegSize(bytes);
  if (tag(8) === 'WEBP') {
    if (tag(12) === 'VP8X') return [bytes.readUIntLE(24, 3) + 1, bytes.readUIntLE(27, 3) + 1];
    if (tag(12) === 'VP8 ') return [bytes.readUInt16LE(26) & 0x3fff, bytes.readUInt16LE(28) & 0x3fff];
    const packed = bytes.readUInt32LE(21);
    return [(packed & 0x3fff) + 1, ((packed >>> 14) & 0x3fff) + 1];
  }
  return tag(4) === 'ftyp' ? avifSize(bytes) : undefined;
}

/** It names the size of its parts, too: the whole is the largest. */
function avifSize(bytes: Buffer): Size | undefined {
  let size: Size | undefined;
  for (let at = bytes.indexOf('ispe'); at >= 0; at = bytes.indexOf('ispe', at + 4)) {
    const next: Size = [bytes.readUInt32BE(at + 8), bytes.readUInt32BE(at + 12)];
    if (!size || next[0] * next[1] > size[0] * size[1]) size = next;
  }
  return size;
}

/** Sections follow each other, each with its length; the one that starts the picture holds its size. */
function jpegSize(bytes: Buffer): Size | undefined {
  for (let at = 2; bytes[at] === 0xff; at += 2 + bytes.readUInt16BE(at + 2)) {
    // Any number of them may fill the gap before a mark.
    while (bytes[at + 1] === 0xff) at += 1;
    const mark = bytes[at + 1]!;
    const starts = mark >= 0xc0 && mark <= 0xcf && mark !== 0xc4 && mark !== 0xc8 && mark !== 0xcc;
    if (starts) return [bytes.readUInt16BE(at + 7), bytes.readUInt16BE(at + 5)];
  }
  return undefined;
}
