/*
 * Draws a skin's picture at a fixed size, with a short text in its place when it has no address or
 * fails to load.
 */
import { useState } from 'react';
import type { HallTopCardSkin } from '../../core/records/settings';
import { DEFAULT_SKIN_NAME, skinPicture } from './skins';
import './skins.css';

/** A card's face; without a skin the default one. */
export function HallTopCardSkinImage({
  skin,
  fallback = false,
}: {
  skin?: HallTopCardSkin;
  fallback?: boolean;
}) {
  const url = skinPicture(skin, fallback);
  // Keeps the failed address instead of a flag, so another address gets its own try.
  const [failed, setFailed] = useState('');
  if (!url || failed === url) return <span className="zr-hall-skin-image is-failed">图片加载失败</span>;
  return (
    <img
      key={url}
      className="zr-hall-skin-image"
      src={url}
      alt={`${skin?.name ?? DEFAULT_SKIN_NAME}皮肤`}
      width={85}
      height={59}
      loading="lazy"
      onError={() => setFailed(url)}
    />
  );
}
