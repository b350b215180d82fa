import type { MessageAppearanceProof } from '../../base/Service/DecorationAppearance';
import { recordOf } from '../../base/Utils/jsonValues';
import type { DecorationAppearanceRef } from '../api/records';
import type { DecorationRelease } from '../release/types';

/** Digits without a leading zero. `compareDigitStrings` tells which one is the later. */
export function isDecimalCounter(value: unknown): value is string {
  return typeof value === 'string' && /^(0|[1-9]\d*)$/.test(value);
}

export function appearanceSlotKey(proof: MessageAppearanceProof): string {
  const { channelID, channelType, deviceUUID, messageID, messageSeq } = proof;
  return JSON.stringify([channelID, channelType, deviceUUID, messageID, messageSeq]);
}

/** Changes whenever something else is to be drawn. */
export function appearanceVersionKey(ref: DecorationAppearanceRef): string {
  const { item_id, release_id, appearance_version, release_version, manifest_hash, renderer } = ref;
  return JSON.stringify([item_id, release_id, appearance_version, release_version, manifest_hash, renderer]);
}

/** Whether the release is the one that the reference means. */
export function isReleaseOf(release: DecorationRelease, ref: DecorationAppearanceRef): boolean {
  return (
    release.release_id === ref.release_id &&
    release.item_id === ref.item_id &&
    release.version === ref.release_version &&
    release.manifest_hash === ref.manifest_hash &&
    release.status === 'published' &&
    release.manifest?.renderer === ref.renderer
  );
}

/** The service has judged the question: asking again soon gives the same answer. */
export function isPermanentAppearanceFailure(failure: unknown): boolean {
  const { status, response } = recordOf(failure);
  return [400, 401, 403, 404, 410].includes((status ?? recordOf(response).status) as number);
}
