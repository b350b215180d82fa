import { useCallback, useEffect, useRef, useState } from 'react';
import { HallApiError, hallErrorText } from '../../core/api/HallApiError';
import { madeSince, type SettingsItem } from '../../core/stores/KnownVersions';

export const isConflict = (failure: unknown) => HallApiError.from(failure).status === 409;

/** Why it wasn't saved. `typedStays`: what somebody has typed is still there, and can be confirmed again. */
export function saveErrorText(failure: unknown, name: string, typedStays: boolean): string {
  if (!isConflict(failure)) return hallErrorText(failure);
  return `“${name}”已被其他设备更新，${typedStays ? '再次确认将覆盖' : '已显示最新内容'}`;
}

/** A draft on top of what others have stored since it was begun: fields that nobody has touched here follow them. */
export function rebased<Draft extends object>(draft: Draft, before: Draft, now: Draft): Draft {
  const fields = Object.keys(draft) as (keyof Draft)[];
  const touched = fields.filter((field) => draft[field] !== before[field]);
  return { ...now, ...Object.fromEntries(touched.map((field) => [field, draft[field]])) };
}

/** For `take`, which needs what a conflict has brought: calls it once that has been drawn. */
export function useAfterConflict(take: () => void): () => void {
  const [conflicts, setConflicts] = useState(0);
  const latest = useRef(take);
  useEffect(() => {
    latest.current = take;
  });
  useEffect(() => {
    if (conflicts) latest.current();
  }, [conflicts]);
  return useCallback(() => setConflicts((count) => count + 1), []);
}

/**
 * For an editor whose creation got no answer: closes it as soon as the list shows that it was carried out. `fields` are
 * those of the new type, or nothing while none is made. Gives the function that hears of failures.
 */
export function useFoundLater(
  fields: object | undefined,
  types: SettingsItem[],
  close: () => void,
): (failure: unknown) => void {
  const [before, setBefore] = useState<SettingsItem[]>();
  if (before && !fields) setBefore(undefined);
  const isThere = !!before && !!fields && !!madeSince(fields, before, types);
  const latest = useRef(close);
  useEffect(() => {
    latest.current = close;
  });
  useEffect(() => {
    if (isThere) latest.current();
  }, [isThere]);
  return (failure) => {
    if (HallApiError.from(failure).isOutcomeOpen) setBefore(types);
  };
}
