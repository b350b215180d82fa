import type { CursorPage } from '../../src/hall/core/records/common.ts';
import type { Fields } from '../http/fields.ts';

/** A page from the greatest key down. The cursor is the last key seen, so that new items shift nothing. */
export function pageOf<Item>(
  items: Item[],
  keyOf: (item: Item) => string,
  fields: Fields<{ limit?: unknown; cursor?: unknown }>,
  limit = 50,
): CursorPage<Item> {
  const most = Math.min(Math.max(1, fields.int('limit', limit)), 100);
  const cursor = fields.text('cursor', '');
  const rest = items
    .map((item) => ({ item, key: keyOf(item) }))
    .filter(({ key }) => !cursor || key < cursor)
    .sort((a, b) => (a.key < b.key ? 1 : -1));
  const page = rest.slice(0, most);
  return { items: page.map(({ item }) => item), next_cursor: rest.length > most ? page.at(-1)!.key : '' };
}
