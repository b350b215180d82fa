/*
 * Top cards are read page by page, gathered into groups of like cards, and given a text for their
 * expiry. Loading yields a flat list with one entry for each id; grouping takes such a list and
 * sorts the groups by end, then by name. Nothing is kept between calls.
 */
import { formatBeijingSeconds } from '../../../base/Utils/beijingTime';
import { compareZhText } from '../../../base/Utils/compareZhText';
import type { CursorPage } from '../../core/records/common';
import type { HallTopCard } from '../../core/records/runtime';
import { isNeverExpiringTopCard } from '../../core/runtime/topCards';

/** Cards that are alike in everything that matters. */
export interface HallTopCardGroup {
  key: string;
  /**
   * When cards aren't grouped by owner, this and displayName are those of the first card met,
   * though others in the group may have another owner.
   */
  ownerUID: string;
  displayName: string;
  topTypeID: string;
  topTypeName: string;
  status: string;
  expiresAt: string;
  cards: HallTopCard[];
}

export function topCardExpiryText(expiresAt: string): string {
  if (isNeverExpiringTopCard(expiresAt)) return '永久有效';
  const time = formatBeijingSeconds(expiresAt);
  return time ? `${time}到期` : '到期时间未知';
}

/** The ones that expire first come first. */
export function groupTopCards(cards: HallTopCard[], byOwner: boolean): HallTopCardGroup[] {
  const groups = new Map<string, HallTopCardGroup>();
  for (const card of cards) {
    const { owner_uid, top_type_id, status, expires_at } = card;
    // The NUL keeps the parts apart, so 'a' with 'bc' and 'ab' with 'c' give different keys. The
    // expiry is compared as text, not as a moment.
    const key = [byOwner ? owner_uid : '', top_type_id, status, expires_at].join('\0');
    const group = groups.get(key);
    if (group) group.cards.push(card);
    else {
      groups.set(key, {
        key,
        ownerUID: owner_uid,
        displayName: card.display_name || owner_uid,
        topTypeID: top_type_id,
        topTypeName: card.top_type_name || top_type_id,
        status,
        expiresAt: expires_at,
        cards: [card],
      });
    }
  }
  for (const { cards: alike } of groups.values()) {
    // Sorts the array made for the group, so the caller's list keeps its order.
    alike.sort((a, b) => a.card_id.localeCompare(b.card_id));
  }
  const names = ({ displayName, topTypeName }: HallTopCardGroup) => `${displayName}:${topTypeName}`;
  return [...groups.values()].sort((a, b) => {
    const [first, second] = [endOf(a), endOf(b)];
    // Equality is asked first, since two endless groups would give Infinity - Infinity, which is
    // NaN and no order.
    return first === second ? compareZhText(names(a), names(b)) : first - second;
  });
}

function endOf({ expiresAt }: HallTopCardGroup): number {
  // A date that can't be read counts as endless too, and stands last.
  const end = isNeverExpiringTopCard(expiresAt) ? Number.NaN : Date.parse(expiresAt);
  return Number.isNaN(end) ? Number.POSITIVE_INFINITY : end;
}

/** All pages of cards, each card once. Stops as soon as nobody waits for them any more. */
export async function loadAllTopCardPages(
  loadPage: (cursor: string | undefined) => Promise<CursorPage<HallTopCard>>,
  isCurrent: () => boolean,
): Promise<HallTopCard[]> {
  const cards = new Map<string, HallTopCard>();
  // The empty cursor counts as seen, so has_more without a cursor is an error and not a second
  // reading of the first page.
  const cursors = new Set(['']);
  let cursor: string | undefined;
  while (isCurrent()) {
    const { items, next_cursor, has_more } = await loadPage(cursor);
    // A Map keeps the first place but the latest value, so a repeated card is updated where it
    // stands.
    for (const card of items) cards.set(card.card_id, card);
    const next = next_cursor?.trim() ?? '';
    // has_more decides where it is given, even against a cursor that is still there; otherwise a
    // cursor that isn't blank means more.
    if (!(has_more ?? next)) return [...cards.values()];
    // A service that goes in circles would never come to an end.
    if (cursors.has(next)) throw new Error('置顶卡分页数据异常，请重新加载');
    cursors.add(next);
    cursor = next;
  }
  // Means that the reading was given up, not that there are no cards.
  return [];
}
