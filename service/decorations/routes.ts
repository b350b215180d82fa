/*
 * Answers requests about the shop's items, what an account owns and what it wears, reading and
 * writing the decoration rows of the store. Buying takes two calls: a quote fixes item, terms,
 * operation and price under a token, and a redemption hands that token to `redeem`, whose outcome
 * can be fetched later by request id. Wearing writes a new version for the category, raises the
 * public revision count and tells the account's own clients. Others find that count in the
 * revisions and resolve the senders of messages to appearances again.
 */
import {
  DECORATION_CATEGORIES,
  type DecorationCapabilities,
  type DecorationCatalogPage,
  type DecorationCategory,
  type DecorationEquippedEntry,
  type DecorationEquippedState,
  type DecorationInventoryPage,
  type DecorationOperation,
  type DecorationQuote,
  type DecorationQuoteRequest,
  type DecorationRevisionPage,
  type EquipRequest,
  type MessageAppearanceResolution,
  type ResolveReply,
  type ResolveRequest,
} from '../../src/cydecoration/api/records.ts';
import { chatIn } from '../http/access.ts';
import { Fields, list } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import type { Routes } from '../http/server.ts';
import { expectVersion } from '../http/versions.ts';
import { appearanceOf, decorationShop } from './catalog.ts';
import { quotesOf } from './quotes.ts';
import { itemFor, redeem, termsOf } from './redeem.ts';
import { announceAppearance, decorationRows, rightView, wornItem } from './rows.ts';

/** How long what was said of appearances holds: for others, and for the account itself. */
const SEEN_MS = 60_000;
const OWN_MS = 5 * 60_000;
/** An answer that ends at once would take off the bubbles of all who were asked about together. */
const SOONEST_MS = 5000;
/**
 * Asking about more messages than this is refused as a whole, not cut short.
 */
const MOST_ASKED = 50;
/**
 * A larger limit is lowered to this without an error, for items and revisions alike.
 */
const MOST_LISTED = 100;

type AskedMessage = ResolveRequest['context']['messages'][number];

const time = (ms: number) => new Date(ms).toISOString();

/** What people can wear, what they have, and what others see of it. */
export const decorationRoutes: Routes = (api, service) => {
  const { store, clock, answers, events } = service;
  const rows = decorationRows(store);
  type WithID = { Params: { id: string } };

  // Gives back the entry of the known list, so that a free text from a query or a path becomes the
  // type without a cast, and no unknown category gets into a row key.
  function categoryIn(value: string): DecorationCategory {
    const category = DECORATION_CATEGORIES.find((known) => known === value);
    if (!category) throw new Refusal('装扮分类不存在');
    return category;
  }

  /** One page of what fits category and keyword. The cursor is the last item of the page before. */
  function pageOf<Item extends { item_id: string; name: string; category: string }>(
    all: Item[],
    query: unknown,
  ): { items: Item[]; next_cursor: string } {
    const fields = new Fields(query);
    const category = categoryIn(fields.text('category'));
    const keyword = fields.text('keyword', '').trim();
    // Without a limit it is 50; 0 or less becomes 1 and 500 becomes 100, so a page has room for at
    // least one item.
    const limit = Math.min(Math.max(fields.int('limit', 50), 1), MOST_LISTED);
    const cursor = fields.text('cursor', '');
    // An empty keyword fits every name. Filtering comes before the cursor is looked up, so a
    // cursor counts only within the same category and keyword.
    const found = all.filter((item) => item.category === category && item.name.includes(keyword));
    // An empty or unknown cursor is found at -1, which makes the start 0: the first page. One
    // found at 49 starts at 50.
    const start = found.findIndex(({ item_id }) => item_id === cursor) + 1;
    const items = found.slice(start, start + limit);
    // Of 120 found in pages of 50, the starts are 0, 50 and 100; at 100 the sum of 150 is past the
    // end, so the cursor is empty. Whenever more follows, the page is full, so it has a last item.
    return { items, next_cursor: start + limit < found.length ? items.at(-1)!.item_id : '' };
  }

  function equippedEntry(uid: string, category: DecorationCategory): DecorationEquippedEntry {
    // Read from the row itself, even if what it names has ended: the entry then shows nothing
    // worn, but keeps the version that the next change has to expect. A category never touched has
    // '0'.
    const { version = '0' } = rows.worn.get(`${uid}|${category}`) ?? {};
    const worn = wornItem(service, uid, category);
    if (!worn) return { category, version, entitlement_id: null };
    const { renderer: _, release_id, ...look } = appearanceOf(worn.item);
    return {
      category,
      version,
      entitlement_id: worn.right.id,
      item: { ...look, current_release_id: release_id, release_status: 'published' },
      expires_at: rightView(worn.right, clock.now()).expires_at,
    };
  }

  api.get(
    '/decorations/capabilities',
    async (): Promise<DecorationCapabilities> => ({
      categories: DECORATION_CATEGORIES.map((category) => ({ category, can_purchase: true })),
    }),
  );

  api.get('/decorations/catalog', async ({ uid, query }): Promise<DecorationCatalogPage> => {
    const { items, next_cursor } = pageOf([...decorationShop().items.values()], query);
    // Rights are looked up only for the items of this page, after the shop's whole list has been
    // cut down.
    return { items: items.map(({ item_id }) => itemFor(service, uid, item_id)), next_cursor };
  });

  api.get<WithID>('/decorations/items/:id', async ({ uid, params }) => itemFor(service, uid, params.id));

  api.get<WithID>('/decorations/releases/:id', async ({ params }) => {
    const release = decorationShop().releases.get(params.id);
    if (!release) throw new Refusal('外观不存在', 404);
    return release;
  });

  /** Open to all, since pages ask for pictures without saying who they are. */
  api.get<WithID>('/decorations/files/:id', { config: { open: true } }, async ({ params }, reply) => {
    const file = decorationShop().files.get(params.id);
    if (!file) throw new Refusal('文件不存在', 404);
    // Browsers may keep the bytes for a year without asking again, so other bytes need another id.
    return reply
      .type(file.mime_type)
      .header('cache-control', 'public, max-age=31536000, immutable')
      .header('x-content-type-options', 'nosniff')
      .send(file.bytes);
  });

  api.post('/decorations/quotes', async ({ uid, body }): Promise<DecorationQuote> => {
    const fields = new Fields<DecorationQuoteRequest>(body);
    const item = itemFor(service, uid, fields.text('item_id'));
    // The cast checks nothing. `termsOf` compares the operation with the one that fits the account
    // now, so an unknown word ends in the 409 below.
    const operation = fields.text('operation') as DecorationOperation;
    const sku = termsOf(item, fields.text('sku_id'), operation);
    if (!sku) throw new Refusal('该方案暂不可兑换，请刷新后重试', 409);
    const offer = { item_id: item.item_id, sku_id: sku.sku_id, operation, price_cv: sku.price_cv };
    // The account is kept with the quote but not sent back. `redeem` refuses a token of somebody
    // else, and one whose price has changed since.
    return { ...offer, quote_token: quotesOf(store).add({ uid, ...offer }, clock.now()) };
  });

  api.post('/decorations/redemptions', async ({ uid, body }) => redeem(service, uid, new Fields(body)));

  api.get<WithID>('/decorations/redemptions/by-request-id/:id', async ({ uid, params }) => {
    // The key holds the account, so nobody finds the outcome of another. A declined redemption is
    // found too; one refused with a 409 left no outcome behind.
    const outcome = rows.redemptions.get(`${uid}|${params.id}`);
    if (!outcome) throw new Refusal('兑换记录不存在', 404);
    return outcome;
  });

  api.get('/decorations/me/inventory', async ({ uid, query }): Promise<DecorationInventoryPage> => {
    // There are two lists: 'active' gives what can be used now, any other text gives the expired
    // and the revoked together.
    const isWanted = (state: string) =>
      (state === 'active') === (new Fields(query).text('state') === 'active');
    // Going through the shop and not through the rights gives each item once, in the shop's order.
    const owned = [...decorationShop().items.keys()]
      .map((id) => itemFor(service, uid, id))
      .filter(({ entitlement }) => entitlement && isWanted(entitlement.state));
    const { items, next_cursor } = pageOf(owned, query);
    return {
      items: items.map(({ skus, entitlement, ...item }) => ({ item, skus, entitlement: entitlement! })),
      next_cursor,
    };
  });

  api.get('/decorations/me/equipped', async ({ uid }): Promise<DecorationEquippedState> => {
    const items = DECORATION_CATEGORIES.map((category) => equippedEntry(uid, category));
    const now = clock.now();
    // Compared as numbers, since as text '9' would come after '12'. Versions 0, 12 and 7 give
    // '12'.
    return {
      state_version: String(Math.max(...items.map(({ version }) => Number(version)))),
      server_time: time(now),
      cache_valid_until: time(now + OWN_MS),
      items,
    };
  });

  type WithCategory = { Params: { category: string } };
  api.put<WithCategory>('/decorations/me/equipped/:category', (request) =>
    answers.once(request, () => {
      const { uid, params, body } = request;
      const fields = new Fields<EquipRequest>(body);
      const category = categoryIn(params.category);
      const key = `${uid}|${category}`;
      const { version } = equippedEntry(uid, category);
      // This has to come before the row is written, since writing replaces the version that the
      // client is held to.
      expectVersion({ version }, fields.any('expected_version'), 'DECORATION_VERSION_CONFLICT');
      // A body without an entitlement takes off what is worn.
      const right = fields.has('entitlement_id') ? fields.text('entitlement_id') : null;
      if (right !== null) {
        const held = rows.rights.get(right);
        // Somebody else's right is treated like one that doesn't exist: both end in the same 422,
        // which tells nothing about whose it is.
        const item = held?.uid === uid ? itemFor(service, uid, held.item) : undefined;
        // Whether the item is disabled is asked apart, since the state of a right depends only on
        // its end and on being revoked.
        const isWearable = item?.entitlement?.state === 'active' && item.status !== 'disabled';
        if (!isWearable || item.category !== category) throw new Refusal('该装扮不能佩戴', 422);
      }
      // Taking off keeps the row, with null as its right, so the version moves on instead of
      // falling back to '0'.
      rows.worn.put(key, { version: String(store.next()), right });
      announceAppearance(service, category);
      events.command({ uids: [uid] }, { cmd: 'decorationStateChanged' });
      // Read again after writing, so that the answer carries the new version for the client's next
      // change.
      return { ...equippedEntry(uid, category), cache_valid_until: time(clock.now() + OWN_MS) };
    }),
  );

  /** Whose bubbles some messages wear, told only to those who can read them. */
  api.post('/decorations/appearances/resolve', async ({ uid, body }): Promise<ResolveReply> => {
    const context = new Fields<ResolveRequest>(body).inner('context');
    const channel = chatIn(store, uid, context);
    const asked = list<AskedMessage>(context.any('messages'));
    if (asked.length > MOST_ASKED) throw new Refusal('请求参数不正确');
    const now = clock.now();
    // Starts a minute ahead and is only ever lowered below, to the soonest end among the bubbles
    // found.
    let until = now + SEEN_MS;
    const items = asked.map((fields): MessageAppearanceResolution => {
      const message_id = fields.text('message_id');
      const message = store.messageByID(message_id);
      // A message of another chat gets the same answer as one that doesn't exist, so nobody learns
      // of it by guessing ids.
      const isThere = message?.channel === channel && message.seq === fields.int('message_seq');
      const about = { message_id, category: 'chat_bubble' };
      if (!isThere) return { ...about, state: 'unavailable', appearance: null };
      const worn = wornItem(service, message.from, 'chat_bubble');
      // A right that ends in 20 seconds lowers the time to 20 seconds, one that ends in 2 lowers
      // it to 5. A permanent right, or nothing worn, leaves it as it is.
      until = Math.min(until, Math.max(worn?.right.ends_at ?? until, now + SOONEST_MS));
      return {
        ...about,
        state: worn ? 'available' : 'none',
        appearance: worn ? appearanceOf(worn.item) : null,
        owner_uid: message.from,
        equipped_version: rows.worn.get(`${message.from}|chat_bubble`)?.version ?? '0',
      };
    });
    return { server_time: time(now), cache_valid_until: time(until), items };
  });

  /** Cursors count from 1, so that one who has seen no change differs from one who has just come. */
  api.get('/decorations/revisions', async ({ query }): Promise<DecorationRevisionPage> => {
    const fields = new Fields(query);
    const after = fields.int('after', 0);
    const latest = (rows.revisions.get('latest')?.count ?? 0) + 1;
    const limit = Math.min(Math.max(fields.int('limit', MOST_LISTED), 1), MOST_LISTED);
    // With a count of 4 the latest is 5. After 3, two are missed: 4 and 5. With a limit of 1 only
    // 4 is given, and there is more. A cursor beyond the latest misses nothing and stays where it
    // is.
    const missed = after === 0 ? 0 : Math.min(Math.max(0, latest - after), limit);
    // Who comes with 0 starts at the latest and gets no items, since there is nothing older to
    // look up anew.
    const next = after === 0 ? latest : after + missed;
    return {
      next_cursor: String(next),
      items: Array.from({ length: missed }, (_, index) => ({ revision: String(after + index + 1) })),
      has_more: next < latest,
    };
  });
};
