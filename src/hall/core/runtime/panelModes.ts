import { ZRApp } from '../../../base/Service/ZRApp';

/** How much of the lineup panel is shown over a chat. */
export type HallHeaderMode = 'expanded' | 'compact' | 'hidden';
export type HallVisibleHeaderMode = Exclude<HallHeaderMode, 'hidden'>;

/** Holds "1" for expanded, "0" for compact, or "hidden". */
export function hallHeaderExpandedKey(groupNo: string): string {
  return `hall_chat_header_expanded:${ZRApp.loginInfo.activeUID}:${groupNo}`;
}

/** Holds the mode to return to from "hidden". */
export function hallHeaderVisibleModeKey(groupNo: string): string {
  return `hall_chat_header_visible_mode:${ZRApp.loginInfo.activeUID}:${groupNo}`;
}

export function normalizeHeaderMode(stored: string | null | undefined): HallHeaderMode {
  if (stored === 'hidden') return 'hidden';
  return stored === '0' || stored === 'compact' ? 'compact' : 'expanded';
}

export function resolveVisibleHeaderMode(
  stored: string | null | undefined,
  current: HallHeaderMode,
): HallVisibleHeaderMode {
  if (stored === '1' || stored === 'expanded') return 'expanded';
  if (stored === '0' || stored === 'compact') return 'compact';
  return current === 'expanded' ? 'expanded' : 'compact';
}
