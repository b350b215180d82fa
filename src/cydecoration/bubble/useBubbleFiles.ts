import { useLayoutEffect, useState } from 'react';
import { acquireDecorationAsset, acquireReadyAsset, type DecorationAssetHandle } from '../files/assetCache';
import { decodePicture } from '../files/pictures';
import type { DecorationSlot } from '../release/selectLayer';
import type { DecorationRelease } from '../release/types';

const RETRY_MS = 5000;
const SOONEST_MS = 1000;

type Files = Partial<Record<DecorationSlot, string>>;
const none: Files = {};

/**
 * Addresses of these files of a release, as they arrive; what is refused is asked for again. They are held for as
 * long as the same ones are asked for. `slots` are joined by spaces, so that equal lists are equal.
 */
export function useBubbleFiles(release: DecorationRelease, slots: string): Files {
  const key = `${release.release_id}|${release.manifest_hash}|${slots}`;
  const [state, setState] = useState({ key, files: none });

  // Before the first painting, which is to show what is here already.
  useLayoutEffect(() => {
    const gone = new AbortController();
    const handles: DecorationAssetHandle[] = [];
    let missing = slots.split(' ').filter(Boolean) as DecorationSlot[];
    let timer: ReturnType<typeof setTimeout>;
    let files = none;
    const take = (slot: DecorationSlot, url: string) => {
      files = { ...files, [slot]: url };
      missing = missing.filter((one) => one !== slot);
    };

    const pass = async () => {
      let next = Number.POSITIVE_INFINITY;
      for (const slot of missing) {
        const handle = await acquireDecorationAsset(release, slot, gone.signal).catch(() => undefined);
        if (gone.signal.aborted) {
          handle?.release();
          return;
        }
        if (handle?.url) {
          handles.push(handle);
          // Frames are decoded by what plays them.
          if (!slot.startsWith('atlas')) await decodePicture(handle.url, gone.signal).catch(() => {});
          if (gone.signal.aborted) return;
          take(slot, handle.url);
          setState({ key, files });
        } else {
          next = Math.min(next, handle?.retryAt ?? Date.now() + RETRY_MS);
        }
      }
      if (missing.length > 0) timer = setTimeout(pass, Math.max(SOONEST_MS, next - Date.now()));
    };

    for (const slot of missing) {
      const handle = acquireReadyAsset(release, slot);
      if (!handle?.url) continue;
      handles.push(handle);
      take(slot, handle.url);
    }
    if (files !== none) setState({ key, files });
    pass();
    return () => {
      gone.abort();
      clearTimeout(timer);
      for (const handle of handles) handle.release();
    };
  }, [release, key, slots]);

  // Pictures of another release or side are never shown, not even for one drawing.
  return state.key === key ? state.files : none;
}
