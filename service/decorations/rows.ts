import type {
  DecorationAppearanceRef,
  DecorationCategory,
  DecorationEntitlement,
  DecorationRedemption,
} from '../../src/cydecoration/api/records.ts';
import type { Service } from '../Service.ts';
import { perStore } from '../store/perStore.ts';
import { appearanceOf, decorationShop, type ShopItem } from './catalog.ts';

/** Somebody's right to an item. There is one for each, which further terms make longer. */
export interface Right {
  id: string;
  uid: string;
  item: string;
  /** Null for good. */
  ends_at: number | null;
  revoked?: boolean;
}

/** What somebody has put on in a category. It may have ended since. */
export interface Worn {
  version: string;
  right: string | null;
}

export const decorationRows = perStore((store) => {
  const byItem = new Map<string, string>();
  const rights = store.table<Right>('decorationRights', (right) => {
    if (right) byItem.set(`${right.uid}|${right.item}`, right.id);
  });
  return {
    rights,
    rightTo: (uid: string, item: string) => rights.get(byItem.get(`${uid}|${item}`) ?? ''),
    /** Under "uid|category". */
    worn: store.table<Worn>('decorationWorn'),
    /** Outcomes, for good, under "uid|request id". */
    redemptions: store.table<DecorationRedemption>('decorationRedemptions'),
    /** How often what people wear in public has changed: under "latest". */
    revisions: store.table<{ count: number }>('decorationRevisions'),
  };
});

export function rightView(right: Right, now: number): DecorationEntitlement {
  const { id, item, ends_at, revoked } = right;
  const hasEnded = ends_at !== null && ends_at <= now;
  return {
    entitlement_id: id,
    category: decorationShop().items.get(item)!.category,
    state: revoked ? 'revoked' : hasEnded ? 'expired' : 'active',
    expires_at: ends_at === null ? null : new Date(ends_at).toISOString(),
  };
}

/** What somebody really wears: nothing that has ended, was revoked, or is disabled. */
export function wornItem(
  { store, clock }: Pick<Service, 'store' | 'clock'>,
  uid: string,
  category: DecorationCategory,
): { item: ShopItem; right: Right } | undefined {
  const { worn, rights } = decorationRows(store);
  const right = rights.get(worn.get(`${uid}|${category}`)?.right ?? '');
  const item = right && decorationShop().items.get(right.item);
  if (!item || item.status === 'disabled') return undefined;
  return rightView(right, clock.now()).state === 'active' ? { item, right } : undefined;
}

/** The same for others, who only need to draw it. */
export function wornAppearance(
  service: Pick<Service, 'store' | 'clock'>,
  uid: string,
  category: DecorationCategory,
): DecorationAppearanceRef | null {
  const worn = wornItem(service, uid, category);
  return worn ? appearanceOf(worn.item) : null;
}

/** Everybody who shows appearances looks them up anew. Nobody else sees a chat background. */
export function announceAppearance({ store }: Pick<Service, 'store'>, category: DecorationCategory): void {
  if (category === 'chat_background') return;
  const { revisions } = decorationRows(store);
  revisions.put('latest', { count: (revisions.get('latest')?.count ?? 0) + 1 });
}
