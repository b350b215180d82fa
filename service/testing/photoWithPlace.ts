import { readFileSync } from 'node:fs';

const tea = readFileSync(new URL('../seed/files/tea.jpg', import.meta.url));

/** Where the photo's Exif begins, and in it the part about the place, which is its last. */
export const EXIF = 12;
export const PLACE = 38;

/** A photo as phones make it, which tells how it is turned and where it was taken; and the same without the place. */
export function photoWithPlace(isLittle = false): { photo: Buffer; without: Buffer } {
  const exif = Buffer.alloc(92);
  const short = (value: number, at: number) =>
    isLittle ? exif.writeUInt16LE(value, at) : exif.writeUInt16BE(value, at);
  const long = (value: number, at: number) =>
    isLittle ? exif.writeUInt32LE(value, at) : exif.writeUInt32BE(value, at);
  const entry = (at: number, tag: number, type: number, count: number) => {
    short(tag, at);
    short(type, at + 2);
    long(count, at + 4);
    return at + 8;
  };
  exif.write(isLittle ? 'II' : 'MM');
  short(42, 2);
  long(8, 4);
  short(2, 8);
  short(6, entry(10, 0x112, 3, 1));
  long(PLACE, entry(22, 0x8825, 4, 1));
  const blank = Buffer.from(exif);
  short(2, PLACE);
  exif.write('N', entry(40, 1, 2, 2));
  long(68, entry(52, 2, 5, 3));
  for (const [index, part] of [48, 1, 51, 1, 30, 1].entries()) long(part, 68 + index * 4);

  const xmp = `<a:b exif:GPSLatitude="48,51N" xmp:Rating='4'><exif:GPSAreaInformation>d'Or</exif:GPSAreaInformation></a:b>\n`;
  const around = (exif: Buffer, xmp: string) =>
    Buffer.concat([
      tea.subarray(0, 2),
      section('Exif\0\0', exif),
      section('http://ns.adobe.com/xap/1.0/\0', Buffer.from(xmp)),
      tea.subarray(2),
    ]);
  return {
    photo: around(exif, xmp),
    without: around(blank, xmp.replace('48,51N', '      ').replace("d'Or", '    ')),
  };
}

function section(name: string, content: Buffer): Buffer {
  const head = Buffer.from([0xff, 0xe1, 0, 0]);
  head.writeUInt16BE(2 + name.length + content.length, 2);
  return Buffer.concat([head, Buffer.from(name), content]);
}
