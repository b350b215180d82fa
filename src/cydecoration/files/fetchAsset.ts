/*
 * Fetches one file of a release and hands it out only after a chain of checks, the manifest's hash
 * first and the file's own digest near the end. Pictures leave as an address in this page,
 * animations as plain bytes; both pass through the same proof of the manifest and the same bounded
 * download. A check that fails gives undefined, while a picture that can't be decoded rejects. The
 * signal is looked at again after long waits, so that a caller who has gone gets nothing.
 */
import { parseDecorationAssetUrl } from '../release/assetUrl';
import { canonicalDecorationManifest } from '../release/canonical';
import { hasSize, type Size } from '../release/geometry';
import { decorationAssetLimits as limits, PAG_MIME_TYPE } from '../release/limits';
import { type DecorationSlot, selectDecorationLayer } from '../release/selectLayer';
import { sha256Hex } from '../release/sha256';
import type { DecorationAsset, DecorationPurpose, DecorationRelease } from '../release/types';
import { validateDecorationRelease } from '../release/validate';
import { loadImage } from './loadImage';
import { serviceOrigin } from './serviceOrigin';
import { isPagSignature, isPngSignature, isWebpSignature } from './signatures';
import { pictureSize, verifyStillImageStructure } from './stillImage';
import { withTimeLimit } from './untilAborted';

/**
 * Covers the whole attempt, hashing and decoding included. The animation loader applies it itself;
 * for pictures the asset cache wraps it around the download.
 */
const TIME_LIMIT = 15_000;

const signatures: Record<string, (bytes: Uint8Array) => boolean> = {
  'image/png': isPngSignature,
  'image/webp': isWebpSignature,
  [PAG_MIME_TYPE]: isPagSignature,
};

/** One attempt at a file, with all its checks. */
export const withAssetTimeout = <T>(outer: AbortSignal, task: (signal: AbortSignal) => Promise<T>) =>
  withTimeLimit(TIME_LIMIT, outer, task);

/**
 * The address in this page of a verified picture, or nothing. Whoever gets it revokes it. Nothing that the
 * service or the network says is believed before it was checked.
 */
export async function fetchDecorationAsset(
  release: DecorationRelease,
  slot: DecorationSlot,
  signal: AbortSignal,
): Promise<string | undefined> {
  if (!(await isProven(release, signal))) return undefined;
  const layer = selectDecorationLayer(release, slot);
  // Without a layer the id is undefined, no asset matches, and the next line ends the attempt.
  const asset = release.assets.find(({ asset_id }) => asset_id === layer?.asset_id);
  if (!asset || asset.mime_type === PAG_MIME_TYPE) return undefined;

  const bytes = await fetchFile(asset, signal);
  if (!bytes) return undefined;
  const { renderer, schema_version } = release.manifest;
  // Other releases skip the structure check, so for them a file with several frames isn't refused
  // here.
  const mustBeStill = renderer === 'sprite_animation' || schema_version === 2;
  if (mustBeStill && !verifyStillImageStructure(bytes, asset.mime_type)) return undefined;
  // The size claimed in the header is compared before the digest, as it costs a few reads and the
  // digest a pass over the whole file.
  if (!hasSize(pictureSize(bytes), asset) || !(await hasDigest(bytes, asset))) return undefined;

  const blob = new Blob([bytes], { type: asset.mime_type });
  // The header may claim one size and the decoder yield another, so the decoded size must match
  // too. The signal comes last: an address made after an abort would have nobody to revoke it.
  if (!hasSize(await measureImageSize(blob, signal), asset) || signal.aborted) return undefined;
  return URL.createObjectURL(blob);
}

export interface PagAsset {
  bytes: Uint8Array<ArrayBuffer>;
  width: number;
  height: number;
}

/** The verified animation of a release, for one playback: such files aren't kept. */
export function loadReleasePagAsset(
  release: DecorationRelease,
  outer: AbortSignal,
): Promise<PagAsset | undefined> {
  return withAssetTimeout(outer, async (signal) => {
    if (!(await isProven(release, signal)) || release.manifest.renderer !== 'pag') return undefined;
    const purpose: DecorationPurpose = 'primary';
    const layer = release.manifest.layers.find((each) => each.purpose === purpose);
    const asset = release.assets.find(({ asset_id }) => asset_id === layer?.asset_id);
    const bytes = asset && (await fetchFile(asset, signal));
    if (!bytes || !(await hasDigest(bytes, asset)) || signal.aborted) return undefined;
    // Width and height are those the manifest declares; they aren't measured from the bytes.
    return { bytes, width: asset.width, height: asset.height };
  });
}

/** Before any file is asked for: the manifest is sound, and the one that its hash was made of. */
async function isProven(release: DecorationRelease, signal: AbortSignal): Promise<boolean> {
  if (signal.aborted || !validateDecorationRelease(release, serviceOrigin())) return false;
  // Hashed anew from the release at hand, so a changed manifest no longer fits its hash and none
  // of its addresses is requested.
  const hash = await sha256Hex(canonicalDecorationManifest(release));
  return hash === release.manifest_hash && !signal.aborted;
}

const hasDigest = async (bytes: Uint8Array<ArrayBuffer>, asset: DecorationAsset) =>
  (await sha256Hex(bytes)) === asset.sha256;

async function fetchFile(
  asset: DecorationAsset,
  signal: AbortSignal,
): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const url = parseDecorationAssetUrl(asset.url, serviceOrigin());
  if (!url) return undefined;
  // No cookies go along, and a redirect makes the fetch reject, which the catch below turns into
  // nothing.
  const options: RequestInit = { credentials: 'omit', redirect: 'error', signal };
  const response = await fetch(url, options).catch(() => undefined);
  if (!response || (response.url && response.url !== url.href)) return undefined;
  const body = await readAssetBody(response, asset.mime_type, signal);
  // Exactly the declared size: a body that was cut short ends here, before its bytes are copied.
  if (!body || body.size !== asset.byte_size || signal.aborted) return undefined;
  const bytes = new Uint8Array(await body.arrayBuffer());
  // A type without an entry in the table is refused as well.
  return signatures[asset.mime_type]?.(bytes) ? bytes : undefined;
}

/** The body, as long as it is of the declared type and within the budget. */
export async function readAssetBody(
  response: Response,
  mimeType: string,
  signal: AbortSignal,
): Promise<Blob | undefined> {
  // A missing length counts as 0 and passes, since the bytes are counted again while they arrive.
  const length = response.headers.get('content-length') ?? '0';
  const type = response.headers.get('content-type')?.split(';')[0]?.trim().toLowerCase();
  if (!response.ok || !response.body) return undefined;
  if (!/^\d+$/.test(length) || Number(length) > limits.bytes) return undefined;
  if (type !== mimeType || !limits.mimeTypes.includes(type)) return undefined;

  const reader = response.body.getReader();
  // Cancelling a stream that has already failed rejects; that must not become an unhandled
  // rejection.
  const cancel = (reason: string) => reader.cancel(reason).catch(() => {});
  // This also ends the read that is waiting.
  const abort = () => cancel('decoration asset request aborted');
  signal.addEventListener('abort', abort, { once: true });
  // A signal that aborted earlier doesn't fire the listener any more, so this case is handled by
  // hand.
  if (signal.aborted) abort();
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let total = 0;
  try {
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      total += part.value.length;
      // Counted before the part is stored, so no more than the budget is ever collected.
      if (total > limits.bytes) {
        await cancel('decoration asset exceeds budget');
        return undefined;
      }
      parts.push(part.value);
    }
    // A cancelled read ends as if the body were complete; only the signal tells the two apart.
    return signal.aborted ? undefined : new Blob(parts, { type: mimeType });
  } catch {
    return undefined;
  } finally {
    signal.removeEventListener('abort', abort);
    reader.releaseLock();
  }
}

async function measureImageSize(blob: Blob, signal: AbortSignal): Promise<Size> {
  if (typeof createImageBitmap === 'function') {
    const bitmap = await createImageBitmap(blob);
    const { width, height } = bitmap;
    // Frees the decoded pixels at once instead of leaving them to the garbage collector.
    bitmap.close();
    return { width, height };
  }
  // Where bitmaps are missing, an image element measures instead. This address serves the
  // measuring only and ends with it.
  const url = URL.createObjectURL(blob);
  try {
    const { naturalWidth: width, naturalHeight: height } = await loadImage(url, signal);
    return { width, height };
  } finally {
    URL.revokeObjectURL(url);
  }
}
