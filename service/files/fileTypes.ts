/** What the service shows as picture, sound or film. Everything else is handed out as a download. */
const shown: [extension: string, type: string, test: (head: Buffer) => boolean][] = [
  ['png', 'image/png', (head) => head.subarray(0, 8).toString('hex') === '89504e470d0a1a0a'],
  ['jpg', 'image/jpeg', (head) => head.subarray(0, 3).toString('hex') === 'ffd8ff'],
  ['gif', 'image/gif', (head) => /^GIF8[79]a/.test(text(head, 0, 6))],
  ['webp', 'image/webp', (head) => text(head, 0, 4) === 'RIFF' && text(head, 8, 12) === 'WEBP'],
  ['bmp', 'image/bmp', (head) => text(head, 0, 2) === 'BM' && head.length > 10 && head.readUInt32LE(6) === 0],
  ['avif', 'image/avif', (head) => text(head, 4, 12) === 'ftypavif'],
  ['amr', 'audio/amr', (head) => text(head, 0, 5) === '#!AMR'],
  ['wav', 'audio/wav', (head) => text(head, 0, 4) === 'RIFF' && text(head, 8, 12) === 'WAVE'],
  ['ogg', 'audio/ogg', (head) => text(head, 0, 4) === 'OggS'],
  [
    'mp3',
    'audio/mpeg',
    (head) => text(head, 0, 3) === 'ID3' || /^ff(fb|f3|f2)/.test(head.toString('hex', 0, 2)),
  ],
  ['m4a', 'audio/mp4', (head) => text(head, 4, 11) === 'ftypM4A'],
  // Cameras and programs give films brands of their own. Photos come in the same wrapping, but with few brands.
  [
    'mp4',
    'video/mp4',
    (head) => /^ftyp(?!hei[cmsx]|hev[cmsx]|mi[af]|msf|avi[fs]|avc[is]|crx)/.test(text(head, 4, 12)),
  ],
  ['webm', 'video/webm', (head) => head.toString('hex', 0, 4) === '1a45dfa3'],
];

const text = (head: Buffer, from: number, to: number) => head.toString('latin1', from, to);

/** Enough of a file to tell its type. */
export const HEAD_BYTES = 16;

/** Decided by the bytes alone: names and headers are the sender's word. */
export function extensionOf(head: Buffer): string {
  return shown.find(([, , test]) => test(head))?.[0] ?? 'bin';
}

/** The type under which a stored file may be shown; nothing when it is a download. */
export function shownType(name: string): string | undefined {
  const extension = name.slice(name.lastIndexOf('.') + 1);
  return shown.find(([known]) => known === extension)?.[1];
}

export const isPicture = (name: string) => shownType(name)?.startsWith('image/') ?? false;
