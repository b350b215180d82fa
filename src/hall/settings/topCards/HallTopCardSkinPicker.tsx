/*
 * Lets the user choose a card's skin in a dialog, among the default one, the skins that the card
 * already has and the pages of the catalogue read so far. `useCatalogue` reads page by page and
 * keeps what `offers` lets through; the dialog puts the card's own skins first and leaves out
 * their doubles. Pressing a tile only marks it: `onSelect` is called on confirming, and only if
 * the mark has moved. The id "" stands for the default skin throughout.
 */
import { Button } from 'antd';
import { useEffect, useState } from 'react';
import { IconButton } from '../../../base/Components/Look/IconButton';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { hallErrorText } from '../../core/api/HallApiError';
import type { HallTopCardSkin } from '../../core/records/settings';
import { SettingsDialog } from '../kit/SettingsDialog';
import { HallTopCardSkinImage } from './HallTopCardSkinImage';
import { SkinPreview } from './SkinPreview';
import { DEFAULT_SKIN_NAME, isUsableTopCardSkin } from './skins';
import './skins.css';

export interface HallTopCardSkinPickerProps {
  groupNo: string;
  repository: Pick<HallApiClient, 'listTopCardSkins'>;
  /** The skin in the editor, "" for the default one, with its record when that is known. */
  currentId: string;
  currentSkin?: HallTopCardSkin;
  /** The skin that the type has stored. */
  boundId?: string;
  boundSkin?: HallTopCardSkin;
  disabled: boolean;
  /** The card is one for newcomers, which alone are animated. */
  allowNewcomerEffects?: boolean;
  onClose: () => void;
  /** Without a skin for the default one. */
  onSelect: (skin?: HallTopCardSkin) => void;
}

/** Chooses the face of a card among the group's free skins. */
export function HallTopCardSkinPicker(props: HallTopCardSkinPickerProps) {
  const { currentId, currentSkin, boundId, boundSkin, disabled } = props;
  const { allowNewcomerEffects = false, onClose, onSelect } = props;
  // Applied to each page as it arrives and again to the tiles, since the card's own skins have not
  // come through that filter.
  const offers = (skin: HallTopCardSkin) =>
    isUsableTopCardSkin(skin) && (allowNewcomerEffects || skin.mode !== 'pag');
  const catalogue = useCatalogue(props, offers);
  const [selected, setSelected] = useState(currentId);
  // The skin is wrapped in an object because `{ skin: undefined }` previews the default one, while
  // plain `undefined` means that no preview is open.
  const [preview, setPreview] = useState<{ skin?: HallTopCardSkin }>();

  // A record counts only if it belongs to the id that came with it.
  const bound = boundSkin && boundSkin.skin_id === boundId ? boundSkin : undefined;
  // Left out when it is also the stored skin, which would otherwise get two tiles.
  const current =
    currentSkin && currentId && currentSkin.skin_id === currentId && currentId !== boundId
      ? currentSkin
      : undefined;
  const own = [bound, current].filter((skin) => skin !== undefined);
  const listed = catalogue.skins.filter(({ skin_id }) => !own.some((skin) => skin.skin_id === skin_id));
  const tiles = [...own, ...listed];
  // The stored skin may stay even if it is no longer offered; the one from the editor must still
  // suit the kind of card. Comparing by identity works because `tiles` holds these very objects.
  const isKept = (skin: HallTopCardSkin) =>
    skin === bound || (skin === current && (allowNewcomerEffects || skin.mode !== 'pag'));
  // True if the stored id has no record, or if the current id has no tile. The latter can pass
  // when a further page brings that skin.
  const isMissing =
    (Boolean(boundId) && !bound) || (currentId !== '' && !tiles.some(({ skin_id }) => skin_id === currentId));

  const chosen = tiles.find(({ skin_id }) => skin_id === selected);
  // A marked id without a tile may be confirmed only if it is the current one, because `select`
  // then changes nothing.
  const canSelect =
    !disabled && (selected === '' || (chosen ? isKept(chosen) || offers(chosen) : selected === currentId));
  const select = () => {
    // `chosen` is undefined for the default skin and for one without a record. The comparison
    // keeps the latter from being replaced by the default just because its record is missing.
    if (selected !== currentId) onSelect(chosen);
    onClose();
  };

  return (
    <SettingsDialog
      title="选择皮肤名称"
      cancelText="返回"
      okText="选择皮肤"
      canSave={canSelect}
      onSave={select}
      onCancel={() => {
        // While a preview is open, cancelling must not close the dialog beneath it.
        if (!preview) onClose();
      }}
    >
      <section className="zr-hall-skins" aria-label="免费皮肤" aria-busy={catalogue.loading}>
        {[undefined, ...tiles].map((skin) => {
          const name = skin?.name ?? DEFAULT_SKIN_NAME;
          const isOwn = skin !== undefined && isKept(skin);
          return (
            <div key={skin?.skin_id ?? ''} className="zr-hall-skin">
              <button
                type="button"
                className="zr-hall-skin-choice"
                aria-label={skin ? `选择${name}` : `选择${name}，免费默认皮肤`}
                aria-pressed={selected === (skin?.skin_id ?? '')}
                disabled={disabled || (skin !== undefined && !isOwn && !offers(skin))}
                onClick={() => setSelected(skin?.skin_id ?? '')}
              >
                <HallTopCardSkinImage skin={skin} />
                <span>{name}</span>
                <small>{isOwn ? `当前版本 v${skin.release_version}` : '免费'}</small>
              </button>
              <IconButton
                icon="eye"
                iconSize={14}
                className="zr-hall-skin-eye"
                label={`预览${name}`}
                onClick={() => setPreview({ skin })}
              />
            </div>
          );
        })}
      </section>
      {isMissing && <p className="zr-hall-skins-note">原皮肤资料暂不可用，保留原配置</p>}
      {catalogue.hasMore && (
        <Button size="small" className="zr-hall-skins-more" onClick={catalogue.loadMore}>
          加载更多
        </Button>
      )}
      <p className="zr-hall-skins-note" role="status">
        {statusOf(catalogue, allowNewcomerEffects)}
        {catalogue.error && (
          <Button size="small" type="link" onClick={catalogue.retry}>
            重试
          </Button>
        )}
      </p>
      {preview && <SkinPreview skin={preview.skin} onClose={() => setPreview(undefined)} />}
    </SettingsDialog>
  );
}

type Catalogue = ReturnType<typeof useCatalogue>;

function statusOf({ loading, error, skins }: Catalogue, allowNewcomerEffects: boolean): string {
  if (loading) return '正在加载皮肤…';
  if (error) return `目录加载失败：${error}`;
  if (!skins.length) return '暂无已发布皮肤，可使用内置免费皮肤';
  return allowNewcomerEffects ? '动效在用卡成功后播放一次' : '新人置顶动效仅适用于新人卡';
}

/** The pages of the catalogue read so far. */
function useCatalogue(
  { groupNo, repository, allowNewcomerEffects }: HallTopCardSkinPickerProps,
  offers: (skin: HallTopCardSkin) => boolean,
) {
  const [skins, setSkins] = useState<HallTopCardSkin[]>([]);
  const [page, setPage] = useState(1);
  const [retries, setRetries] = useState(0);
  const [counts, setCounts] = useState({ seen: 0, total: 0 });
  const [loading, setLoading] = useState(true);
  const [error, setError] = useState('');

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry reads the same page again, and `offers` follows the newcomers
  useEffect(() => {
    // Set on cleanup, so a late answer for an earlier page, group or closed dialog does not touch
    // the state.
    let gone = false;
    const read = async () => {
      setLoading(true);
      setError('');
      try {
        // Thrown inside the `try` so that it ends up in `error` like a failed request.
        if (!groupNo) throw new Error('未连接群聊，暂时无法读取皮肤目录');
        const { items, total, page_size } = await repository.listTopCardSkins(groupNo, page);
        if (gone) return;
        // Counts what the service sent, not what passed `offers`: 5 items on page 2 with a size of
        // 20 make 20 + 5 = 25 seen. Counting only the skins kept would offer more pages after the
        // last one.
        setCounts({ total, seen: (page - 1) * page_size + items.length });
        // The first page starts the list afresh; later ones are added to it.
        setSkins((before) => merged(page === 1 ? [] : before, items.filter(offers)));
      } catch (failure) {
        if (!gone) setError(hallErrorText(failure));
      }
      if (!gone) setLoading(false);
    };
    void read();
    return () => {
      gone = true;
    };
  }, [groupNo, repository, page, retries, allowNewcomerEffects]);

  return {
    skins,
    loading,
    error,
    hasMore: !loading && !error && counts.seen < counts.total,
    // `hasMore` is false during loading and after an error, which hides the button, so a page that
    // has not arrived is not skipped.
    loadMore: () => setPage(page + 1),
    retry: () => setRetries(retries + 1),
  };
}

/** One that comes again keeps its place and takes the later record. */
function merged(before: HallTopCardSkin[], more: HallTopCardSkin[]): HallTopCardSkin[] {
  return [...new Map([...before, ...more].map((skin) => [skin.skin_id, skin])).values()];
}
