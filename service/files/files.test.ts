/*
 * Starts a whole service, sends files to it over HTTP and checks what it hands back: names, types,
 * caching, ranges and refusals. One service and one logged-in peer serve all the tests here, so
 * what one test uploads isn't cleared before the next. `upload` asks for an address and posts a
 * form to it, and `read` fetches without a login unless a test adds a token. Later tests also call
 * the type check, the drawn avatars and the picture sizes directly.
 */
import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { CHAT_PICTURE_TYPES } from '../../src/base/Utils/chatFiles.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { extensionOf, shownType } from './fileTypes.ts';
import { nameAvatar } from './nameAvatar.ts';
import { pictureSize } from './pictureSize.ts';

let service: TestService;
let a: Peer;
beforeAll(async () => {
  service = await startTestService();
  a = await service.login('知夏');
});
afterAll(() => service.stop());

/**
 * Only the first eight bytes are those of a PNG, which is all that the type check looks at. The
 * random rest makes any lost or shifted byte show in the comparisons.
 */
const png = Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), randomBytes(5_000)]);

/**
 * Gives the path that the service chose. Each call asks for a new address, since an address takes
 * only one upload.
 */
async function upload(bytes: Buffer, name: string, type: string): Promise<string> {
  const path = encodeURIComponent(`/1/u_1002/${'A'.repeat(32)}${name}`);
  const { url } = (await a.ask('GET', `file/upload?path=${path}&type=chat`)).body;
  const form = new FormData();
  // The name tries to climb out of the folder. It must have no effect on where the file ends up.
  form.set('file', new Blob([new Uint8Array(bytes)], { type }), `../../${name}`);
  const reply = await fetch(url, { method: 'POST', body: form });
  expect(reply.status).toBe(200);
  return ((await reply.json()) as { path: string }).path;
}

const read = (path: string, headers = {}) => fetch(`${service.address}/api/v1/${path}`, { headers });

it('keeps the bytes under a name of its own and hands out parts of them', async () => {
  const path = await upload(png, '.jpg', 'image/jpeg');
  // The 32 digits are the 16 random bytes of `Files.save` in hex. The ending is png although name
  // and type both said JPEG.
  expect(path).toMatch(/^file\/[\da-f]{32}\.png$/);
  const whole = await read(path);
  expect(whole.headers.get('content-type')).toBe('image/png');
  expect(whole.headers.get('x-content-type-options')).toBe('nosniff');
  const digest = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex');
  expect(digest(Buffer.from(await whole.arrayBuffer()))).toBe(digest(png));
  // A range includes its last byte and `subarray` leaves its end out, so 8-17 and (8, 18) are the
  // same ten bytes.
  const part = await read(path, { range: 'bytes=8-17' });
  expect([part.status, Buffer.from(await part.arrayBuffer())]).toEqual([206, png.subarray(8, 18)]);
});

it('lets browsers keep files, but no answers', async () => {
  const { token } = a;
  // The token is sent along so that the wallet is asked for by somebody logged in.
  const kept = async (path: string) => (await read(path, { token })).headers.get('cache-control');
  expect(await kept(await upload(png, '.jpg', 'image/jpeg'))).toBe('public, max-age=31536000, immutable');
  expect(await kept('users/u_1001/avatar?v=1')).toBe('public, max-age=86400');
  // A missing file counts as an answer, too: it must not get the year that stored files get.
  for (const path of ['wallet/overview', 'wallet/none', 'file/none.png']) {
    expect(await kept(path), path).toBe('no-store');
  }
});

it.each([
  ['a page', '<html><script>alert(1)</script>', 'image/png'],
  ['a drawing with a script', '<svg xmlns="http://www.w3.org/2000/svg"><script/></svg>', 'image/svg+xml'],
  ['nothing', '', 'image/png'],
])('%s is a download, whatever the sender calls it', async (_name, content, type) => {
  // None of the three contents fits a known head, not even the empty one, so each is stored as
  // `bin`.
  const reply = await read(
    `${await upload(Buffer.from(content), '.png', type)}?filename=${encodeURIComponent('表"\n.xlsx')}`,
  );
  expect(reply.headers.get('content-type')).toBe('application/octet-stream');
  // The quote and the line break arrive as %22 and %0A, so they can't end the name or begin
  // another header.
  expect(reply.headers.get('content-disposition')).toBe("attachment; filename*=UTF-8''%E8%A1%A8%22%0A.xlsx");
});

it('refuses paths that lead elsewhere, used addresses and names that it never gave', async () => {
  // A real file where no address may lead. If it were missing, the paths to it would fail for that
  // reason alone and prove nothing.
  mkdirSync(join(service.dataDir, 'files/closed'));
  writeFileSync(join(service.dataDir, 'files/closed/scan.png'), png);
  expect((await a.ask('GET', 'file/upload?path=/1/../../x.jpg&type=chat')).status).toBe(400);
  const { url } = (await a.ask('GET', 'file/upload?path=/1/a/x.jpg&type=chat')).body;
  // Builds a new form for each request, so that the second differs from the first only in using
  // the address again.
  const form = () => {
    const data = new FormData();
    data.set('file', new Blob(['x']));
    return { method: 'POST', body: data };
  };
  expect((await fetch(url, form())).status).toBe(200);
  expect((await fetch(url, form())).status).toBe(400);
  // `fetch` resolves `..` and `%2e%2e` itself before sending, so those arrive as shorter paths.
  // With `%2F` the dots are sent as they stand, and the service has to refuse them.
  for (const path of [
    'file/..%2Fstate.jsonl',
    'file/%2e%2e/state.jsonl',
    'file/sample/..%2Fpeople.ts',
    'file/none.png',
    'file/closed%2Fscan.png',
    'file/preview/../closed/scan.png',
    'file/preview/..%2Fclosed%2Fscan.png',
  ]) {
    expect((await read(path)).status, path).toBeGreaterThanOrEqual(400);
  }
  // The upload that was refused must not leave its draft behind either.
  expect(readdirSync(join(service.dataDir, 'files')).filter((name) => name.endsWith('.part'))).toEqual([]);
});

it('keeps no long fields of a form in memory', async () => {
  const { url } = (await a.ask('GET', 'file/upload?path=/1/a/x.jpg&type=chat')).body;
  // Written by hand because `FormData` gives a text field no content type. What is passed as
  // `about` can carry a further header line.
  const part = (about: string, value: string) =>
    `--b\r\ncontent-disposition: form-data; name=${about}\r\n\r\n${value}\r\n`;
  const json = part('"a"\r\ncontent-type: application/json', JSON.stringify('x'.repeat(2_000)));
  const body = `${json}${part('"file"; filename="x.jpg"', 'x')}--b--\r\n`;
  // The boundary has to be named here, since `fetch` can't know it from a plain string. It is the
  // `b` of the lines above.
  const headers = { 'content-type': 'multipart/form-data; boundary=b' };
  expect((await fetch(url, { method: 'POST', headers, body })).status).toBe(400);
});

it('shows avatars without a login, also for people it doesn’t know', async () => {
  // `constructor` is a property of every plain object, so a careless lookup by that id would find
  // something that is no person.
  for (const path of [
    'users/u_1001/avatar?v=1',
    'users/nobody/avatar',
    'users/constructor/avatar',
    'groups/g_880214/avatar',
    'organizations/o/logo',
  ]) {
    const reply = await read(path);
    expect([reply.status, reply.headers.get('content-type')], path).toEqual([200, 'image/svg+xml']);
  }
});

it.each([
  ['林 一', '林'],
  [' 👨‍👩‍👧 家', '👨‍👩‍👧'],
  ['<b>', '&#60;'],
  ['\u0007é', 'É'],
  ['', '?'],
])('whoever has no picture is shown by the first sign of the name: %j', (name, sign) => {
  // With the tags on both sides, the sign must stand alone: a family of several joined characters
  // stays whole, and blanks or control signs before it are gone.
  expect(nameAvatar('u_1', name)).toContain(`>${sign}</text>`);
});

/** The heads of pictures of 30,000 by 20,000, in hex. */
const huge: [format: string, head: string][] = [
  ['PNG', '89504e470d0a1a0a0000000d494844520000753000004e20'],
  ['JPEG, its marks wide apart', 'ffd8ffffffe00002ffc00011084e207530'],
  ['GIF', '4749463839613075204e'],
  ['BMP, from the top down', `424d${'00'.repeat(16)}30750000e0b1ffff`],
  ['WebP with parts', `52494646000000005745425056503858${'00'.repeat(8)}2f75001f4e00`],
  ['AVIF', '0000001c66747970617669660000000069737065000000000000753000004e20'],
];

// 30,000 by 20,000 are 600 million pixels, stated in a few dozen bytes: a limit on the size of the
// file would let them through.
it.each(huge)('no %s unfolds in the memory of whoever sees an avatar', async (_format, head) => {
  const form = new FormData();
  form.set('file', new Blob([Buffer.from(head, 'hex')]));
  const { status, body } = await a.ask('POST', `users/${a.uid}/avatar`, form);
  expect([status, body.msg]).toEqual([400, '图片分辨率过大，请压缩后重试']);
});

it('knows the size of pictures, and that others have none', async () => {
  // Found from the place of this test, so it doesn't matter in which folder the tests are started.
  const sample = (name: string) => fileURLToPath(new URL(`../seed/files/${name}`, import.meta.url));
  const sizes = await Promise.all(
    ['sunset.jpg', 'skin-dawn.png', 'beat.gif', 'agreement.pdf'].map(sample).map(pictureSize),
  );
  // A PDF has no size and gives undefined instead of an error.
  expect(sizes).toEqual([[1280, 720], [340, 236], [240, 180], undefined]);
});

it.each([
  ['isom mp42 M4V qt 3gp4 3gp6 dash MSNV XAVC f4v avc1 iso9', 'mp4'],
  ['heic heix hevc mif1 msf1 avis crx', 'bin'],
  ['avif', 'avif'],
  ['M4A', 'm4a'],
])('of the brands %s it makes %s', (brands, extension) => {
  // The brand stands at byte 8, after four bytes of length and `ftyp`, and short ones such as `qt`
  // are filled up with blanks. M4A would also pass as a film, so its entry has to come before mp4
  // in the list.
  const known = brands.split(' ').map((brand) => extensionOf(Buffer.from(`\0\0\0 ftyp${brand.padEnd(4)}`)));
  // A single brand that is judged differently adds a second member to the set and fails the row.
  expect(new Set(known)).toEqual(new Set([extension]));
});

it('shows as pictures just what pages send as such', () => {
  // The table knows only `jpg`, so `a.jpeg` would get no type at all.
  const types = CHAT_PICTURE_TYPES.map((type) =>
    shownType(`a.${type.replace('image/', '').replace('jpeg', 'jpg')}`),
  );
  expect(types).toEqual(CHAT_PICTURE_TYPES);
});
