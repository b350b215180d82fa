import type { Box, Place, Size } from '../../../base/Components/Layer/beside';

/** Where the list of a select goes, and where its arrow points to the button. */
export interface SelectPlace extends Place {
  arrowRight: number;
}

const EDGE = 8;

/** `content` is the list without any limit; `width` its width as drawn. */
export function placeSelect(anchor: Box, content: number, width: number, view: Size): SelectPlace {
  const needed = content + 2;
  const below = Math.max(0, view.height - anchor.bottom - 2 * EDGE);
  const above = Math.max(0, anchor.top - 2 * EDGE);
  const side = below >= needed || below >= above ? 'bottom' : 'top';
  const listWidth = Math.min(width, view.width - 2 * EDGE);
  const fromRight = view.width - anchor.right;
  const right = Math.max(EDGE, Math.min(fromRight, view.width - listWidth - EDGE));
  const maxHeight = Math.max(1, Math.min(content, (side === 'bottom' ? below : above) - 2));
  return {
    left: view.width - right - listWidth,
    ...(side === 'bottom' ? { top: anchor.bottom + EDGE } : { bottom: view.height - anchor.top + EDGE }),
    maxHeight: maxHeight + 2,
    side,
    arrowRight: Math.max(EDGE, Math.min(fromRight + 45 - right, listWidth - 18)),
  };
}
