import { createContext } from 'react';
import type { HallPublicAppearance } from '../records/runtime';

/** An effect with less left than this is no longer begun; also how long the effect of a used card lasts. */
export const TOP_CARD_EFFECT_MIN_REMAINING_MS = 4000;

/** How the members of the lineup are dressed, and until when that counts. */
export const HallPublicAppearanceContext = createContext<{
  items: HallPublicAppearance[];
  deadline: number;
}>({ items: [], deadline: 0 });

/**
 * Events that were played, each under the JSON of its scope and id with the time at which it may be forgotten.
 * They outlive the panel: whoever comes back to a chat isn't shown the same effect again.
 */
export const playedPublicAppearances = new Map<string, number>();
export const playedTopCardUses = new Map<string, number>();
