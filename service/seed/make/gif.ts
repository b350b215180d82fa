/** An endless moving picture in four colours. Pixels are colour numbers, row by row. */
export function gif(
  width: number,
  height: number,
  colours: string[],
  frames: Uint8Array[],
  delay: number,
): Buffer {
  const short = (value: number) => [value & 255, value >> 8];
  // The flags below declare four colours, so the caller has to give exactly four: '#F3ECFB'
  // becomes 243, 236, 251.
  const table = colours.flatMap((hex) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)));
  const bytes: number[] = [
    ...Buffer.from('GIF89a'),
    ...short(width),
    ...short(height),
    0b1000_0001,
    0,
    0,
    ...table,
    ...[0x21, 0xff, 11],
    ...Buffer.from('NETSCAPE2.0'),
    ...[3, 1, 0, 0, 0],
  ];
  for (const pixels of frames) {
    // The delay counts hundredths of a second.
    bytes.push(0x21, 0xf9, 4, 4, ...short(delay), 0, 0);
    bytes.push(0x2c, 0, 0, 0, 0, ...short(width), ...short(height), 0, 2);
    const data = compress(pixels);
    // Data goes out in blocks of at most 255 bytes, each after its length; the zero below ends
    // them.
    for (let at = 0; at < data.length; at += 255) {
      const block = data.slice(at, at + 255);
      bytes.push(block.length, ...block);
    }
    bytes.push(0);
  }
  return Buffer.from([...bytes, 0x3b]);
}

const CLEAR = 4;
const END = 5;

/** The format's own compression: runs seen before are written as one code. */
function compress(pixels: Uint8Array): number[] {
  const out: number[] = [];
  let held = 0;
  let bits = 0;
  let size = 3;
  // Codes are packed from the lowest bit up; fewer than eight bits stay in held between calls.
  const write = (code: number) => {
    held |= code << bits;
    for (bits += size; bits >= 8; bits -= 8) {
      out.push(held & 255);
      held >>= 8;
    }
  };
  let codes = new Map<number, number>();
  let next = END + 1;
  write(CLEAR);
  let run = pixels[0]!;
  for (const pixel of pixels.subarray(1)) {
    // Pixels are below 4, so run and pixel make one unambiguous key.
    const known = codes.get(run * 4 + pixel);
    if (known !== undefined) {
      run = known;
      continue;
    }
    write(run);
    codes.set(run * 4 + pixel, next);
    // Code 8 is the first that needs four bits, so the width grows as it is given out.
    if (next === 1 << size) size += 1;
    next += 1;
    // Starting afresh here keeps codes within the format's twelve bits.
    if (next === 4_095) {
      write(CLEAR);
      codes = new Map();
      next = END + 1;
      size = 3;
    }
    run = pixel;
  }
  write(run);
  write(END);
  if (bits) out.push(held & 255);
  return out;
}
