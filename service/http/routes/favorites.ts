/*
 * Keeps messages for users and gives them back, page by page with filters or all at once. The rows
 * of all users share one store under "uid|key"; listings pick out the user's own, and use and
 * removal go through rowOf. Each row has two times, when it was kept and when it was last used,
 * and the second is 0 until the first use.
 */
import { isRecord, textOf } from '../../../src/base/Utils/jsonValues.ts';
import { favoriteKind } from '../../../src/favorite/records.ts';
import type { Requests } from '../../../src/im/requests.ts';
import { isTooLarge } from '../../im/payloads.ts';
import type { Favorite } from '../../store/records.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import { long, type Routes } from '../server.ts';
import { DAY_MS, Tries } from '../Tries.ts';

const LARGEST_PAGE = 50;
/** Of one person in a day. All are looked through for each page. */
const MOST_KEPT = 2_000;

type WithKey = { Params: { key: string } };

/** The messages that users keep. */
export const favorites: Routes = (api, { store, clock }) => {
  const kept = new Tries(clock, MOST_KEPT, DAY_MS);
  const mine = (uid: string) => [...store.favorites.values()].filter((one) => one.uid === uid);
  // The asking user is part of the row's key, so a message that only somebody else has kept is
  // refused like an unknown one.
  const rowOf = (uid: string, key: string) => {
    const row = `${uid}|${key}`;
    if (!store.favorites.get(row)) throw new Refusal('收藏不存在');
    return row;
  };

  api.get('/favorites', long, async ({ uid, query }) => {
    const fields = new Fields(query);
    const kinds = fields.text('kinds', '').split(',').filter(Boolean);
    const keyword = fields.text('keyword', '').trim().toLowerCase();
    // Brought into the range from 1 to 50: 0 gives 1, and 200 gives 50.
    const limit = Math.min(Math.max(1, fields.int('limit', LARGEST_PAGE)), LARGEST_PAGE);
    const start = Math.max(0, fields.int('cursor', 0));
    const recent = fields.int('recent', 0) === 1;
    // The time that sorts also filters: with `recent`, rows never used have 0 and drop out of the
    // list.
    const time = (one: Favorite) => (recent ? one.used_at : one.created_at);
    const found = mine(uid)
      .filter((one) => time(one) && (!kinds.length || kinds.includes(one.kind)))
      .filter((one) => !keyword || searchText(one).includes(keyword))
      .sort((a, b) => time(b) - time(a));
    // The cursor is an offset into the sorted list, so it fits only the same filters and order.
    // With 120 found and a limit of 50, pages start at 0, 50 and 100, and the last one returns an
    // empty cursor.
    const next = start + limit;
    const more = found.length > next;
    return {
      items: found.slice(start, next).map(view),
      next_cursor: more ? String(next) : '',
      has_more: more,
    };
  });

  api.get('/favorite/my', long, async ({ uid }) =>
    mine(uid)
      .sort((a, b) => b.created_at - a.created_at)
      .map(view),
  );

  api.post('/favorites', async ({ uid, body }) => {
    const fields = new Fields<Requests['favorites']>(body);
    const payload = fields.any('payload');
    const key = fields.text('unique_key', undefined, 64);
    const type = fields.int('type');
    // Refused before the day's count, which only acceptable messages use up. Keeping the same one
    // again does count.
    if (!isRecord(payload) || isTooLarge({ ...payload, type })) throw new Refusal('这条消息不能收藏');
    kept.count(uid);
    const favorite: Favorite = {
      uid,
      key,
      type,
      kind: favoriteKind({ type, payload }),
      payload,
      author_uid: fields.text('author_uid', ''),
      author_name: fields.text('author_name', ''),
      created_at: clock.now(),
      // Keeping it again makes it no less used.
      used_at: store.favorites.get(`${uid}|${key}`)?.used_at ?? 0,
    };
    // The same key takes the place of the earlier row, so a message kept twice is listed once,
    // with the newer time of keeping.
    return view(store.favorites.put(`${uid}|${key}`, favorite));
  });

  api.post<WithKey>('/favorites/:key/use', async ({ uid, params }) => {
    store.favorites.patch(rowOf(uid, params.key), { used_at: clock.now() });
    return {};
  });

  api.delete<WithKey>('/favorites/:key', async ({ uid, params }) => {
    store.favorites.delete(rowOf(uid, params.key));
    return {};
  });
};

/**
 * Lowered as the keyword is. Line breaks between the fields keep a match from running across two
 * of them: title "ab" and name "cd" aren't found by "bc".
 */
function searchText({ payload, author_name }: Favorite): string {
  const { content, title, name, file_name } = payload;
  return [content, title, name, file_name, author_name].map(textOf).join('\n').toLowerCase();
}

/**
 * A row never used gets an empty text for its last use, where its 0 would otherwise read as a day
 * in 1970.
 */
function view({ key, type, kind, payload, author_uid, author_name, created_at, used_at }: Favorite) {
  return {
    unique_key: key,
    no: key,
    type,
    kind,
    payload,
    author_uid,
    author_name,
    created_at: new Date(created_at).toISOString(),
    last_used_at: used_at ? new Date(used_at).toISOString() : '',
  };
}
