/*
 * Builds the fixed list of published top card skins: three still ones with pictures below
 * `SKIN_FOLDER`, and five moving ones that play an effect. Both kinds start from one free, static
 * template, and the moving ones overwrite its mode and use effect.
 */
import type { HallTopCardSkin } from '../../src/hall/core/records/settings.ts';

const skin = (skin_id: string, name: string, description: string, url: string): HallTopCardSkin => ({
  skin_id,
  name,
  description,
  schema_version: 1,
  status: 'published',
  is_free: true,
  release_version: '1',
  mode: 'static',
  cover: { url },
  fallback: { url },
  use_effect: null,
  queue_effect: null,
});

/** Below the folder of files; the sample data puts the pictures there. */
export const SKIN_FOLDER = 'preview/hall/top-card-skins';
/**
 * Paired by position with the names below, so both lists must keep the same order and length.
 */
export const skinPictures = ['dawn', 'tide', 'ember'];

const still = (['晨雾', '潮汐', '余烬'] as const).map((name, index) =>
  skin(`skin_${skinPictures[index]}`, name, '免费静态皮肤', `file/${SKIN_FOLDER}/${skinPictures[index]}.png`),
);

/** Their pictures and animations are files of the page. */
const moving = ['流光', '星河', '晴空', '花火', '极光'].map((name, index): HallTopCardSkin => {
  const effect_id = `light-${index + 1}`;
  const url = `/assets/hall/top-card/newcomer/${effect_id}-cover.png`;
  return {
    ...skin(`builtin_newcomer_light_${index + 1}`, `新人${name}`, '新人置顶动效皮肤', url),
    mode: 'pag',
    use_effect: { engine: 'pag', effect_id, width: 1125, height: 310, duration_ms: 4000 },
  };
});

export const skins: readonly HallTopCardSkin[] = [...still, ...moving];
