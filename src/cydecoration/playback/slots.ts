/** How many animations of a kind may run at once in the whole page. */
export const decorationPlaybackLimits = { inline: 2, fullscreen: 1, bubble: 128 } as const;
export const MOST_PAG_PLAYBACKS = 2;

export type Presentation = keyof typeof decorationPlaybackLimits;

/** Gives out so many places. Each comes with the function that gives it back, of which only one call counts. */
export function limitTo(most: number): () => (() => void) | undefined {
  let taken = 0;
  return () => {
    if (taken >= most) return undefined;
    taken += 1;
    let held = true;
    return () => {
      if (held) taken -= 1;
      held = false;
    };
  };
}

const takers = {
  inline: limitTo(decorationPlaybackLimits.inline),
  fullscreen: limitTo(decorationPlaybackLimits.fullscreen),
  bubble: limitTo(decorationPlaybackLimits.bubble),
};

export const acquirePlaybackSlot = (presentation: Presentation): (() => void) | undefined =>
  takers[presentation]();

export const acquirePagSlot = limitTo(MOST_PAG_PLAYBACKS);
