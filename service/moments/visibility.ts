import type { Store } from '../store/Store.ts';
import { type Moment, momentRows } from './rows.ts';

/** Friends on both sides, none of whom has blocked the other. */
export function areFriends(store: Store, one: string, other: string): boolean {
  const mine = store.relation(one, other);
  const theirs = store.relation(other, one);
  return !!mine?.friend && !!theirs?.friend && !mine.black && !theirs.black;
}

export function maySee(store: Store, viewer: string, { uid, privacy, range }: Moment): boolean {
  if (viewer === uid) return true;
  if (privacy === 'private' || !areFriends(store, uid, viewer)) return false;
  return privacy === 'public' || range.includes(viewer) === (privacy === 'internal');
}

/** For what is told late: meanwhile a moment may be gone, or a friendship over. */
export function mayStillSee(store: Store, viewer: string, no: string): boolean {
  const moment = momentRows(store).moments.get(no);
  return !!moment && maySee(store, viewer, moment);
}

/** Everybody but the author who may see it. */
export function audienceOfMoment(store: Store, moment: Moment): string[] {
  return [...store.relationsOf(moment.uid)]
    .map(({ other }) => other)
    .filter((other) => maySee(store, other, moment));
}
