/*
 * Registers the decorations with the service: their routes, and sample data that gives some seeded
 * people rights and puts items on them. Each row of the table becomes a right, and a worn one also
 * fills the person's slot for the item's category.
 */
import type { Family } from '../Family.ts';
import type { Service } from '../Service.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import { decorationShop } from './catalog.ts';
import { decorationRoutes } from './routes.ts';
import { decorationRows } from './rows.ts';

const DAY = 86_400_000;

/** Who has what, for how many more days, and wears it. Without days it's theirs for good. */
const owned: [name: SeedName, item: string, days: number | undefined, wears?: true][] = [
  ['知夏', 'star', undefined],
  ['知夏', 'night', 3, true],
  ['知夏', 'wave', -5],
  ['南栖', 'wave', 25, true],
  ['小满', 'cat', undefined, true],
  ['江晚', 'wings', undefined, true],
  ['沈星野', 'comets', undefined, true],
];

function dressPeople({ store, clock }: Service): void {
  const { rights, worn } = decorationRows(store);
  for (const [name, item, days, wears] of owned) {
    const id = `D${store.next()}`;
    const uid = uidOf(name);
    // Null means no end. A negative number, such as -5 for wave, gives a right that has already
    // ended.
    const ends_at = days === undefined ? null : clock.now() + days * DAY;
    rights.put(id, { id, uid, item, ends_at });
    if (!wears) continue;
    const { category } = decorationShop().items.get(item)!;
    // One slot per person and category, so a second worn row in the same category would replace
    // the first.
    worn.put(`${uid}|${category}`, { version: String(store.next()), right: id });
  }
}

export const decorations: Family = {
  name: 'decorations',
  routes: [decorationRoutes],
  samples: dressPeople,
};
