import type { Store } from './Store.ts';

/** What a family keeps for each store: its tables and look-ups, opened when they are first asked for. */
export function perStore<Kept>(open: (store: Store) => Kept): (store: Store) => Kept {
  const opened = new WeakMap<Store, Kept>();
  return (store) => {
    const known = opened.get(store);
    if (known) return known;
    const kept = open(store);
    opened.set(store, kept);
    return kept;
  };
}
