/*
 * Lists the kinds of top cards and answers questions about a single card. The list is also the
 * source of the kind's type, so a kind added there is known to the lookup at once.
 */
import type { HallTopCard } from '../records/runtime';

/** The kinds of top cards, in the order in which they are shown. */
export const HALL_TOP_CARD_TYPES = [
  { type: 'newcomer', label: '新人置顶' },
  { type: 'charm', label: '魅力置顶' },
  { type: 'lights_out', label: '收光置顶' },
  { type: 'daily_rank', label: '日榜置顶' },
  { type: 'weekly_rank', label: '周榜置顶' },
  { type: 'active', label: '活跃置顶' },
  { type: 'all_mic', label: '全麦置顶' },
] as const;

export type HallTopCardKind = (typeof HALL_TOP_CARD_TYPES)[number];

export function hallTopCardType(type: string | null | undefined): HallTopCardKind | null {
  const key = type?.trim();
  return HALL_TOP_CARD_TYPES.find((kind) => kind.type === key) ?? null;
}

export function isNeverExpiringTopCard(expiresAt: string): boolean {
  return expiresAt.startsWith('9999-');
}

export function isUsableTopCard({ usable, status, expires_at }: HallTopCard): boolean {
  if (usable === false || status !== 'available') return false;
  // The never-expiring test comes first; for other cards a time that can't be parsed compares as
  // false, so the card isn't usable.
  return isNeverExpiringTopCard(expires_at) || Date.parse(expires_at) > Date.now();
}
