/*
 * Checks the shop's own files first, then drives a running service over HTTP as a logged-in buyer.
 * A fresh service with sample data starts before each test and stops after it, so request ids such
 * as r-1 can repeat and the balance begins at 3286.50 each time. Most tests get a quote, redeem it
 * and compare the reply, the balance or the worn items; moving the service's clock makes quotes
 * and rights end. The expected numbers rest on the prices in catalog.ts and the owners in
 * family.ts.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { DecorationEquippedEntry, DecorationItem } from '../../src/cydecoration/api/records.ts';
import { verifyStillImageStructure } from '../../src/cydecoration/files/stillImage.ts';
import { canonicalDecorationManifest } from '../../src/cydecoration/release/canonical.ts';
import { sha256Hex } from '../../src/cydecoration/release/sha256.ts';
import { validateDecorationRelease } from '../../src/cydecoration/release/validate.ts';
import { uidOf } from '../seed/people.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { decorationShop } from './catalog.ts';

it('ships releases that a page accepts, with the files that they name', async () => {
  const { releases, files, items } = decorationShop();
  for (const release of releases.values()) {
    const { release_id, manifest, manifest_hash } = release;
    // The id stands in the comparison only so that a failure tells which release it was.
    expect([release_id, validateDecorationRelease(release, 'http://127.0.0.1:1')]).toEqual([
      release_id,
      true,
    ]);
    // The hash was made with node:crypto; here the page's own sha256Hex must reach the same value
    // from the same canonical text.
    expect(await sha256Hex(canonicalDecorationManifest(release))).toBe(manifest_hash);
    // A fallback is enough, so still items without a cover of their own pass.
    const hasCover = manifest.layers.some(({ purpose }) => purpose === 'cover' || purpose === 'fallback');
    expect(hasCover).toBe(true);
  }
  for (const { bytes, mime_type } of files.values()) {
    if (mime_type === 'image/png') expect(verifyStillImageStructure(bytes, mime_type)).toBe(true);
  }
  expect(items.size).toBeGreaterThan(20);
});

let service: TestService;
let buyer: Peer;

beforeEach(async () => {
  service = await startTestService({ samples: ['wallet', 'decorations'] });
  buyer = await service.login('知夏');
});
afterEach(() => service.stop());

const balance = async () => (await buyer.ask('GET', 'wallet/overview')).body.balance;
const item = async (id: string): Promise<DecorationItem> =>
  (await buyer.ask('GET', `decorations/items/${id}`)).body;
/**
 * The days are text because they end the SKU id: '90' gives lamp-90, 'forever' gives
 * lotus-forever.
 */
const quote = (item_id: string, days: string, operation = 'redeem') =>
  buyer.ask('POST', 'decorations/quotes', { item_id, sku_id: `${item_id}-${days}`, operation });
/**
 * Sends the quote back as it came, with quote_token but without price_cv. Tests forge an offer by
 * overriding one of its fields.
 */
const redeem = async (request_id: string, offer: object, peer = buyer) => {
  const { price_cv: _, ...payload } = offer as { price_cv: string };
  return peer.ask('POST', 'decorations/redemptions', { request_id, ...payload });
};

it('takes the coins once, however often the request comes', async () => {
  const { body: offer } = await quote('lamp', '90');
  const first = await redeem('r-1', offer);
  expect(first.body).toMatchObject({ status: 'succeeded', entitlement: { category: 'chat_bubble' } });
  // Ten days are far beyond the five minutes of a quote. The repeat must still get the first
  // answer, even with a wrong token, so the request id is looked at before the quote.
  service.control.advanceClock(10 * 86_400_000);
  expect((await redeem('r-1', { ...offer, quote_token: 'lost' })).body).toEqual(first.body);
  expect((await buyer.ask('GET', 'decorations/redemptions/by-request-id/r-1')).body).toEqual(first.body);
  // One payment of 98 coins: 3286.50 - 98 = 3188.50.
  expect(await balance()).toBe('3188.50');
  // Request ids belong to a person, so somebody else finds nothing under r-1.
  const other = await service.login('顾北');
  expect((await other.ask('GET', 'decorations/redemptions/by-request-id/r-1')).status).toBe(404);
});

it('renews once on one quote, however many requests name it', async () => {
  const { body: offer } = await quote('night', '30', 'renew');
  // All three run at once with different request ids, so only the single use of the quote can hold
  // back the second and third.
  const replies = await Promise.all(['r-1', 'r-2', 'r-3'].map((id) => redeem(id, offer)));
  // A success carries a status and a refusal a code. Sorting makes the order independent of which
  // request won; capitals sort before 'succeeded'.
  const outcomes = replies.map(({ body }) => body.status ?? body.code).sort();
  expect(outcomes).toEqual(['DECORATION_QUOTE_INVALID', 'DECORATION_QUOTE_INVALID', 'succeeded']);
  const { body } = await buyer.ask('GET', 'wallet/bills?limit=100');
  // Renewing night for 30 days costs 45, which leaves 3241.50. The newest bill comes first and
  // shows the amount with a minus.
  expect(Number(await balance())).toBe(3286.5 - Number(offer.price_cv));
  expect(body.items[0].amount).toBe(`-${offer.price_cv}`);
});

it('declines for good what somebody cannot pay', async () => {
  // Lotus costs 6888 coins, more than the 3286.50 there are.
  const { body: offer } = await quote('lotus', 'forever');
  const declined = { status: 'declined', reason_code: 'INSUFFICIENT_BALANCE' };
  expect((await redeem('r-1', offer)).body).toEqual(declined);
  // Unlike the refusals in the next test, a decline is kept as the outcome of its request id.
  expect((await buyer.ask('GET', 'decorations/redemptions/by-request-id/r-1')).body).toEqual(declined);
  expect(await balance()).toBe('3286.50');
});

it('refuses a quote that was forged, was given to another, has ended, or no longer holds', async () => {
  // Uses r-2 for each attempt. The codes below differ from one attempt to the next, which shows
  // that a refusal isn't stored under its request id.
  const refusal = async (offer: object, peer?: Peer) => {
    const { status, body } = await redeem('r-2', offer, peer);
    return [status, body.code, body.request_id];
  };
  const { body: offer } = await quote('celadon', 'forever');
  // The token is real, but the SKU is not the one it was given for.
  expect(await refusal({ ...offer, sku_id: 'celadon-30' })).toEqual([409, 'DECORATION_QUOTE_INVALID', 'r-2']);
  const other = await service.login('顾北');
  expect(await refusal(offer, other)).toEqual([409, 'DECORATION_QUOTE_INVALID', 'r-2']);
  // Reaches the full life of the quote. Don't ask for another quote before the next check: adding
  // one clears out ended offers, and this one could no longer be found as expired.
  service.control.advanceClock(5 * 60_000);
  expect(await refusal(offer)).toEqual([409, 'DECORATION_QUOTE_EXPIRED', 'r-2']);
  // Both quotes are taken before either is used. Buying on the first gives a lasting right, so the
  // second, though unused and in time, no longer fits.
  const twice = [(await quote('celadon', 'forever')).body, (await quote('celadon', 'forever')).body];
  expect((await redeem('r-3', twice[0])).body.status).toBe('succeeded');
  expect(await refusal(twice[1])).toEqual([409, 'DECORATION_QUOTE_STALE', 'r-2']);
  // Only r-3 was paid: 3286.50 - 268 = 3018.50.
  expect(await balance()).toBe('3018.50');
});

// Tape is offline and posy disabled, star is already owned for good, night is still running and so
// can only be renewed, and mist costs 0 coins.
it.each([
  ['tape', '30', 'redeem'],
  ['posy', '30', 'redeem'],
  ['star', '30', 'renew'],
  ['night', '30', 'redeem'],
  ['mist', 'forever', 'redeem'],
])('names no price for %s on %s as %s', async (id, days, operation) => {
  expect((await quote(id, days, operation)).status).toBe(409);
});

it('makes a right longer from its end, and an ended one from now, under the same id', async () => {
  const before = (await item('night')).entitlement!;
  const { body } = await redeem('r-1', (await quote('night', '30', 'renew')).body);
  expect(body.entitlement.entitlement_id).toBe(before.entitlement_id);
  // Night had 3 days left, so it now ends 33 days from now; counting from today would make this
  // difference 27 days.
  expect(Date.parse(body.entitlement.expires_at) - Date.parse(before.expires_at!)).toBe(30 * 86_400_000);
  // The right to wave ended 5 days ago. Counted from that end, 25 days would be left instead of
  // 30.
  const renewed = await redeem('r-2', (await quote('wave', '30', 'renew')).body);
  const left = Date.parse(renewed.body.entitlement.expires_at) - Date.now();
  // Rounding absorbs the moments that pass between the request and this line.
  expect(Math.round(left / 86_400_000)).toBe(30);
});

it('changes what is worn only from the state that the page knows', async () => {
  const worn = async () => {
    const { body } = await buyer.ask('GET', 'decorations/me/equipped');
    const entry = body.items.find(({ category }: DecorationEquippedEntry) => category === 'chat_bubble');
    return { entry, state: Number(body.state_version), count: body.items.length };
  };
  const put = (body: object) => buyer.ask('PUT', 'decorations/me/equipped/chat_bubble', body);
  const { entry, state, count } = await worn();
  // Seven is the number of categories in the catalog, so those in which nothing is worn have an
  // entry too.
  expect([entry.item.item_id, count]).toEqual(['night', 7]);
  const { entitlement_id } = (await item('star')).entitlement!;
  const change = { request_id: 'e-1', expected_version: entry.version, entitlement_id };
  // Neither failed attempt uses up e-1: the valid change below goes through with the same request
  // id.
  expect((await put({ ...change, expected_version: '0' })).status).toBe(409);
  // The right to wave has ended, so it can't be put on although the version is current.
  expect(
    (await put({ ...change, entitlement_id: (await item('wave')).entitlement!.entitlement_id })).status,
  ).toBe(422);
  const changed = await put(change);
  expect(changed.body.item.item_id).toBe('star');
  // The expected version is outdated by now, yet the repeat gets the first answer instead of a
  // 409.
  expect((await put(change)).body).toEqual(changed.body);
  expect((await worn()).state).toBeGreaterThan(state);
});

it('tells those who read a message what its sender wears, until that ends', async () => {
  const sender = uidOf('南栖');
  const id = service.control.sendMessage(sender, uidOf('知夏'), 1, '晚上好');
  const ask = async (peer: Peer, channel_id: string, message_id = id) => {
    // It's the buyer who looks up the message_seq, also when another peer asks, so the stranger
    // below names a message that truly exists.
    const synced = await buyer.ask('POST', 'message/channel/sync', {
      channel_id: sender,
      channel_type: 1,
      limit: 1,
      pull_mode: 0,
      start_message_seq: 0,
      end_message_seq: 0,
    });
    const message_seq = synced.body.messages.at(-1).message_seq;
    const context = { kind: 'messages', channel_id, channel_type: 1, device_uuid: 'd' };
    const messages = [{ message_id, message_seq }];
    const body = { context: { ...context, messages }, categories: ['chat_bubble'] };
    const reply = await peer.ask('POST', 'decorations/appearances/resolve', body);
    return reply.body.items[0];
  };
  expect(await ask(buyer, sender)).toMatchObject({
    state: 'available',
    owner_uid: sender,
    appearance: { item_id: 'wave', renderer: 'sprite_animation' },
  });
  const stranger = await service.login('顾北');
  // The exact comparison matters: the reply to a stranger has no owner_uid.
  expect(await ask(stranger, sender)).toEqual({
    message_id: id,
    category: 'chat_bubble',
    state: 'unavailable',
    appearance: null,
  });
  // The sender's right to wave lasts 25 days, so after 26 it has ended, and the state is 'none'
  // rather than 'unavailable'.
  service.control.advanceClock(26 * 86_400_000);
  expect(await ask(buyer, sender)).toMatchObject({ state: 'none', appearance: null });
});

it('counts public changes from where somebody came in', async () => {
  // With limit=1 a second waiting change shows as has_more.
  const since = async (after: string) => {
    const { body } = await buyer.ask('GET', `decorations/revisions?after=${after}&limit=1`);
    return [body.next_cursor, body.items.length, body.has_more];
  };
  // Reads the version afresh each time, as each change needs the current one. A null entitlement
  // takes the item off.
  const wear = async (category: string, request_id: string) => {
    const { body } = await buyer.ask('GET', 'decorations/me/equipped');
    const { version } = body.items.find((entry: DecorationEquippedEntry) => entry.category === category);
    const change = { request_id, expected_version: version, entitlement_id: null };
    await buyer.ask('PUT', `decorations/me/equipped/${category}`, change);
  };
  // A cursor of 0 means coming in now: it returns the current cursor and no items, here and again
  // at the end with 3.
  expect(await since('0')).toEqual(['1', 0, false]);
  await wear('chat_background', 'e-0');
  // Taking off a chat background doesn't move the counter, while the two bubble changes move it
  // from 1 to 3. The second counts although nothing was worn any more.
  expect(await since('1')).toEqual(['1', 0, false]);
  await wear('chat_bubble', 'e-1');
  await wear('chat_bubble', 'e-2');
  expect(await since('1')).toEqual(['2', 1, true]);
  expect(await since('2')).toEqual(['3', 1, false]);
  expect(await since('0')).toEqual(['3', 0, false]);
});

it('gives files to everybody, with their exact type', async () => {
  // Halo has a PAG file as well as pictures, so both types are covered. The plain fetch below
  // sends no login.
  const { assets } = (await buyer.ask('GET', 'decorations/releases/halo-1')).body;
  for (const { url, mime_type, byte_size } of assets) {
    const reply = await fetch(service.address + url);
    expect([reply.headers.get('content-type'), (await reply.arrayBuffer()).byteLength]).toEqual([
      mime_type,
      byte_size,
    ]);
  }
});
