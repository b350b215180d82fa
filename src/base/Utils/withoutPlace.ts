/**
 * A photo without the place where it was taken, which phones write into it. The picture, how it is turned and all
 * else stay. Other files come back as they are, and so does one that can't be read: it can't be sent, either.
 */
export async function withoutPlace(file: File): Promise<File> {
  try {
    // Names and types may be wrong, and a film is too large to be read whole.
    const [first, second] = await bytesOf(file.slice(0, 2));
    if (first !== 0xff || second !== 0xd8) return file;
    const bytes = await bytesOf(file);
    blankPlaces(bytes);
    return new File([bytes], file.name, { type: file.type, lastModified: file.lastModified });
  } catch {
    return file;
  }
}

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer());

/** Looks through the whole file: some phones put more pictures behind the first one, each with its place. */
function blankPlaces(bytes: Uint8Array): void {
  const latin1 = new TextDecoder('latin1');
  for (let at = bytes.indexOf(0xff); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    // So begin the sections that tell about a photo. Its pixels never hold these two bytes.
    if (bytes[at + 1] !== 0xe1) continue;
    const length = bytes[at + 2]! * 256 + bytes[at + 3]!;
    const section = bytes.subarray(at + 4, at + 2 + length);
    // In what is no photo, or lies behind one, they may stand very often: each is read no further than its name.
    const name = latin1.decode(section.subarray(0, 20));
    if (name.startsWith('Exif\0\0')) blankExif(section.subarray(6));
    else if (name === 'http://ns.adobe.com/') blankXMP(section, latin1.decode(section));
    else continue;
    at += length;
  }
}

/** Bytes of one value, by the number of its type. */
const SIZES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8];
const GPS_TABLE = 0x8825;
/** So many sorts of values a table of the place can hold, numbered from 0. */
const GPS_VALUES = 32;

/**
 * It holds tables: a count, then entries of 12 bytes with tag, type, count and value, or the address of a value that
 * is longer than 4 bytes. A damaged file may lead anywhere, and what can't belong to the place stays.
 */
function blankExif(exif: Uint8Array): void {
  const view = new DataView(exif.buffer, exif.byteOffset, exif.byteLength);
  try {
    const isLittle = view.getUint16(0) === 0x4949;
    const short = (at: number) => view.getUint16(at, isLittle);
    const long = (at: number) => view.getUint32(at, isLittle);
    const main = long(4);
    const end = main + 2 + short(main) * 12;
    let pointer = main + 2;
    while (pointer < end && short(pointer) !== GPS_TABLE) pointer += 12;
    if (pointer >= end) return;
    const table = long(pointer + 8);
    let left = Math.min(short(table), GPS_VALUES);
    for (let entry = table + 2; left > 0 && short(entry) < GPS_VALUES; entry += 12) {
      const size = (SIZES[short(entry + 2)] ?? 0) * long(entry + 4);
      const value = long(entry + 8);
      if (size > 4 && value + size <= exif.length) exif.fill(0, value, value + size);
      exif.fill(0, entry, entry + 12);
      exif.fill(0, table, table + 2);
      left -= 1;
    }
  } catch {
    // It ends within a table.
  }
}

/** Programs that edit photos write the same once more, as XML. */
function blankXMP(xmp: Uint8Array, text: string): void {
  const places = text.matchAll(/<\w+:GPS\w+>([^<]*)|:GPS\w+\s*=\s*(?:"([^"]*)|'([^']*))/g);
  for (const { index, 0: found, 1: inside, 2: quoted, 3: value = inside ?? quoted ?? '' } of places) {
    xmp.fill(0x20, index + found.length - value.length, index + found.length);
  }
}
