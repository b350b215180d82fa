import { ZRApp } from '../../../base/Service/ZRApp';
import { assetURL } from '../../../base/Utils/assetURL';
import {
  NEWCOMER_SKIN_EFFECTS,
  type NewcomerEffectID,
  resolveNewcomerEffectId,
} from '../../../cydecoration/playback/newcomer';
import type { HallTopCardSkin } from '../../core/records/settings';

/** A type without a skin has this one; its id is "". */
export const DEFAULT_SKIN_NAME = '星尘洄旋';
const DEFAULT_SKIN_PICTURE = '/assets/hall/top-card/default.svg';

const coverPath = (effect: string) => `/assets/hall/top-card/newcomer/${effect}-cover.png`;
const coverPaths = Object.values(NEWCOMER_SKIN_EFFECTS).map(coverPath);
const useEffectFields = { engine: 'pag', width: 1125, height: 310, duration_ms: 4000 };

/** Where to load a skin's picture from; "" for an address that isn't taken. */
export function resolveTopCardSkinUrl(url: unknown): string {
  if (typeof url !== 'string') return '';
  if (coverPaths.includes(url) || /^https?:\/\//i.test(url)) return url;
  const isOurs = /^file\/preview\/hall\/top-card-skins\/[\w./-]+$/.test(url) && !url.includes('..');
  return isOurs ? ZRApp.dataSource.commonDataSource.getFileURL(url) : '';
}

/** The address of a skin's picture, or of the default skin's. */
export function skinPicture(skin: HallTopCardSkin | undefined, fallback: boolean): string {
  if (!skin) return assetURL(DEFAULT_SKIN_PICTURE);
  const url = resolveTopCardSkinUrl((fallback ? skin.fallback : skin.cover)?.url);
  return url && assetURL(url);
}

/** The animation that plays once when a newcomer uses such a card. */
export function resolveTopCardUseEffect(skin: HallTopCardSkin): NewcomerEffectID | undefined {
  const id = resolveNewcomerEffectId(skin.skin_id, skin.release_version);
  if (!id || skin.schema_version !== 1 || skin.mode !== 'pag' || skin.queue_effect !== null) return undefined;
  const expected = Object.entries({ ...useEffectFields, effect_id: id });
  const fields: Record<string, unknown> = { ...skin.use_effect };
  const isExact =
    Object.keys(fields).length === expected.length &&
    expected.every(([name, value]) => fields[name] === value);
  const hasCover = [skin.cover, skin.fallback].every((picture) => picture?.url === coverPath(id));
  return isExact && hasCover ? id : undefined;
}

/** Skins that break a rule are never offered. */
export function isUsableTopCardSkin(skin: HallTopCardSkin): boolean {
  const { schema_version, status, is_free, release_version, mode, use_effect, queue_effect } = skin;
  if (schema_version !== 1 || status !== 'published' || is_free !== true) return false;
  if (![skin.cover, skin.fallback].every((picture) => resolveTopCardSkinUrl(picture?.url))) return false;
  if (!/^[1-9]\d*$/.test(release_version)) return false;
  if (mode === 'static') return use_effect === null && queue_effect === null;
  return resolveTopCardUseEffect(skin) !== undefined;
}
