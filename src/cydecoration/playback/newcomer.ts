/*
 * Gives the animation of an effect id as a source whose bytes must match the size and SHA-256 in a
 * table kept here. `loadAsset` takes them from a map shared by the whole page, or has
 * `fetchVerified` check the headers, `readExactly` collect the body and the digest be compared
 * last. Only bytes that came through all of this enter the map, so a failed load leaves nothing
 * behind and the next call fetches again. `validateFile` holds the decoded file against the same
 * table entry.
 */
import { assetURL } from '../../base/Utils/assetURL';
import type { PagAsset } from '../files/fetchAsset';
import { sha256Hex } from '../release/sha256';
import type { PagSource } from './PagPlayback';

const WIDTH = 1125;
const HEIGHT = 310;
/**
 * In milliseconds, while `validateFile` compares the file's duration in microseconds: it has to be
 * exactly 4,000,000.
 */
export const NEWCOMER_EFFECT_MS = 4000;

interface Effect {
  bytes: number;
  frameRate: number;
  children: number;
  digest: string;
}

/** The animations that a new member's top card can have, as they are delivered with the page. */
export const newcomerPagEffects = {
  'light-1': {
    bytes: 129_628,
    frameRate: 24,
    children: 0,
    digest: '6b0f1dbe73ad941ff987f9a27a648dc8ae36d08e107832b0b93f6a80e85f22dd',
  },
  'light-2': {
    bytes: 278_439,
    frameRate: 25,
    children: 1,
    digest: '8297b43b8ee53db0a06026bd74f17796fcc33d4ea01104b1e088053e4d71cb6b',
  },
  'light-3': {
    bytes: 227_706,
    frameRate: 24,
    children: 0,
    digest: 'dc3f92f80ac3cefd94ea82d91b450b33f56f977f57d411b1ba24608d0ae4e33b',
  },
  'light-4': {
    bytes: 565_977,
    frameRate: 25,
    children: 1,
    digest: '81dd5a13a0de4ebcf854d7a170771da9d9adbebe8306e3582edf0553b678ea24',
  },
  'light-5': {
    bytes: 330_856,
    frameRate: 25,
    children: 1,
    digest: '9d6a8ee48cd989b160901f2f1c4bd8482ac3ce42a11c51a171a9ad3eaa59a0d5',
  },
} as const satisfies Record<string, Effect>;

export type NewcomerEffectID = keyof typeof newcomerPagEffects;
export const defaultNewcomerEffect: NewcomerEffectID = 'light-1';

/** The built-in skins of a newcomer's card, each with its animation. */
export const NEWCOMER_SKIN_EFFECTS: Readonly<Record<string, NewcomerEffectID>> = {
  builtin_newcomer_light_1: 'light-1',
  builtin_newcomer_light_2: 'light-2',
  builtin_newcomer_light_3: 'light-3',
  builtin_newcomer_light_4: 'light-4',
  builtin_newcomer_light_5: 'light-5',
};

/** Nothing for all other skins and releases, which have no animation of this kind. */
export function resolveNewcomerEffectId(
  skinID: string | undefined,
  releaseVersion: string | undefined,
): NewcomerEffectID | undefined {
  // An own key is required, else an inherited name such as `toString` would pass for a skin.
  const isBuiltIn = skinID !== undefined && Object.hasOwn(NEWCOMER_SKIN_EFFECTS, skinID);
  return isBuiltIn && releaseVersion === '1' ? NEWCOMER_SKIN_EFFECTS[skinID] : undefined;
}

/** Files that passed all checks, for as long as the page lives. */
const verified = new Map<string, Uint8Array<ArrayBuffer>>();

/** An unknown id gives a source without an animation. */
export function createNewcomerPagSource(id: string): PagSource {
  const effect = Object.hasOwn(newcomerPagEffects, id)
    ? newcomerPagEffects[id as NewcomerEffectID]
    : undefined;
  return {
    embeddedVideo: true,
    minimumPlaybackMs: NEWCOMER_EFFECT_MS,
    async loadAsset(signal): Promise<PagAsset | undefined> {
      if (!effect || signal.aborted) return undefined;
      const bytes = verified.get(id) ?? (await fetchVerified(id, effect, signal));
      // An abort during the digest still leaves the bytes here for the next call; only this caller
      // gets nothing. Later callers share the same array, so none may write to it.
      verified.set(id, bytes);
      return signal.aborted ? undefined : { bytes, width: WIDTH, height: HEIGHT };
    },
    validateFile: (file) =>
      effect !== undefined &&
      file.width() === WIDTH &&
      file.height() === HEIGHT &&
      file.duration() === NEWCOMER_EFFECT_MS * 1000 &&
      file.frameRate() === effect.frameRate &&
      file.numTexts() === 0 &&
      file.numVideos() === 1 &&
      file.numImages() === 0 &&
      file.numChildren() === effect.children &&
      !file.audioBytes()?.length,
  };
}

async function fetchVerified(
  id: string,
  effect: Effect,
  signal: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  const address = assetURL(`/assets/hall/top-card/newcomer/${id}-fixed.pag`);
  const response = await fetch(address, { signal, credentials: 'omit', cache: 'force-cache' });
  const { headers, body } = response;
  const length = headers.get('content-length');
  // With a content encoding the header counts the encoded bytes, so it is compared only without
  // one. A missing length passes too, as `readExactly` counts for itself.
  const isOther = !headers.has('content-encoding') && length !== null && Number(length) !== effect.bytes;
  if (!response.ok || isOther || !body) {
    // Nobody waits for the cancelling, so its failure is caught here and the error below is the
    // one that callers see.
    body?.cancel().catch(() => {});
    throw new Error('PAG asset unavailable');
  }
  const bytes = await readExactly(body, effect.bytes, signal);
  if ((await sha256Hex(bytes)) !== effect.digest) throw new Error('PAG asset integrity');
  return bytes;
}

async function readExactly(
  body: ReadableStream<Uint8Array>,
  size: number,
  signal: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = new Uint8Array(size);
  const reader = body.getReader();
  let total = 0;
  try {
    while (true) {
      const { done, value } = await reader.read();
      if (signal.aborted) throw new Error('PAG request aborted');
      if (done) break;
      // Checked before the copy, so reading stops at the first chunk that goes past the end of the
      // array.
      if (total + value.length > size) throw new Error('PAG asset size');
      bytes.set(value, total);
      total += value.length;
    }
  } finally {
    // Has to come before `releaseLock`, after which the reader can no longer cancel.
    reader.cancel().catch(() => {});
    reader.releaseLock();
  }
  // A short body would leave zeros at the end of the array.
  if (total < size) throw new Error('PAG asset integrity unavailable');
  return bytes;
}
