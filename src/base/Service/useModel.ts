import { useRef, useSyncExternalStore } from 'react';

export interface Followed {
  subscribe: (changed: () => void) => () => void;
}

/**
 * What `pick` reads from a model or store. Its caller is drawn again only when that has changed: another value,
 * or a record or list with another value in it. So pick no more than is shown, and let models replace their
 * lists instead of changing them.
 */
export function useModel<Model extends Followed, Picked>(
  model: Model,
  pick: (model: Model) => Picked,
): Picked {
  const last = useRef<Picked>(undefined);
  return useSyncExternalStore(model.subscribe, () => {
    const picked = pick(model);
    if (!isAlike(last.current, picked)) last.current = picked;
    return last.current as Picked;
  });
}

function isAlike(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (!isPlain(one) || !isPlain(other) || Array.isArray(one) !== Array.isArray(other)) return false;
  const keys = Object.keys(one);
  return (
    keys.length === Object.keys(other).length &&
    keys.every((key) => Object.hasOwn(other, key) && Object.is(one[key], other[key]))
  );
}

/** A list or a record written out, not an object of some class: that one hides what it is made of. */
function isPlain(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false;
  return Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype;
}
