/*
 * Loads the picture for an item's release and keeps its handle until the release, slot, repository
 * or wish changes, or the component goes. Each run of the effect fetches the release, validates it
 * and acquires the asset, trying again later if a retry time is given. One abort signal ties these
 * steps together, so a run that has ended no longer touches the state.
 */
import { useEffect, useState } from 'react';
import type { DecorationApiClient } from '../api/DecorationApiClient';
import type { DecorationItem } from '../api/records';
import { acquireDecorationAsset, type DecorationAssetHandle } from '../files/assetCache';
import { serviceOrigin } from '../files/serviceOrigin';
import type { DecorationSlot } from '../release/selectLayer';
import type { DecorationRelease } from '../release/types';
import { validateDecorationRelease } from '../release/validate';

/**
 * In milliseconds; a retry time that is near or already past still waits this long, which prevents
 * a tight loop.
 */
const SOONEST_RETRY = 250;

export interface ItemImage {
  url?: string;
  release?: DecorationRelease;
  loading: boolean;
}

/** A picture of the item's current release, held while it is wanted. */
export function useItemImage(
  item: DecorationItem | undefined,
  slot: DecorationSlot,
  repository: DecorationApiClient,
  isWanted = true,
): ItemImage {
  // The effect depends on this id, so a new item object with the same release loads nothing again.
  const releaseID = item?.current_release_id;
  const [image, setImage] = useState<ItemImage>({ loading: true });
  useEffect(() => {
    setImage({ loading: isWanted && !!releaseID });
    if (!isWanted || !releaseID) return undefined;
    const gone = new AbortController();
    let handle: DecorationAssetHandle | undefined;
    let timer: ReturnType<typeof setTimeout>;
    const load = async (release: DecorationRelease) => {
      // Whatever shows the picture draws by what the release says.
      if (!validateDecorationRelease(release, serviceOrigin())) return fail();
      const got = await acquireDecorationAsset(release, slot, gone.signal);
      // If the cleanup ran during the wait it had no handle to release, so that is done here. A
      // handle without a picture is given back at once.
      if (gone.signal.aborted || !got.url) got.release();
      else handle = got;
      if (gone.signal.aborted) return;
      const { url, retryAt } = got;
      setImage({ url, release, loading: !url && retryAt !== undefined });
      if (!url && retryAt !== undefined) {
        timer = setTimeout(() => load(release).catch(fail), Math.max(SOONEST_RETRY, retryAt - Date.now()));
      }
    };
    const fail = () => {
      if (!gone.signal.aborted) setImage({ loading: false });
    };
    repository.getRelease(releaseID, gone.signal).then(load).catch(fail);
    return () => {
      gone.abort();
      clearTimeout(timer);
      handle?.release();
    };
  }, [releaseID, slot, repository, isWanted]);
  return image;
}
