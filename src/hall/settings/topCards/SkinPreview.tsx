/*
 * Shows one skin in a dialog, as an animation if resolveTopCardUseEffect accepts it and as a still
 * picture otherwise. The playback state chooses between them: while it is set the animation is
 * mounted, and when that reports its end the state is cleared and the picture returns. A run
 * begins on opening or with the dialog's button.
 */
import { useEffect, useState } from 'react';
import { NewcomerTopCardAnimation } from '../../../cydecoration/playback/NewcomerTopCardAnimation';
import type { HallTopCardSkin } from '../../core/records/settings';
import { SettingsDialog } from '../kit/SettingsDialog';
import { HallTopCardSkinImage } from './HallTopCardSkinImage';
import { DEFAULT_SKIN_NAME, resolveTopCardUseEffect } from './skins';
import './skins.css';

interface Playback {
  /** Each one is a new animation. */
  number: number;
  userInitiated: boolean;
  /**
   * Separates loading from playing in the button's label, and a run that failed from one that
   * ended in finished.
   */
  started: boolean;
}

const reducedMotion = window.matchMedia('(prefers-reduced-motion: reduce)');
/**
 * A function and not a constant, because the page can be hidden or shown between the opening and
 * the end of a run.
 */
const isPageVisible = () => document.visibilityState === 'visible';

/** Shows a skin as it looks in use: with its animation, when it has one. */
export function SkinPreview({ skin, onClose }: { skin?: HallTopCardSkin; onClose: () => void }) {
  const effect = skin && resolveTopCardUseEffect(skin);
  const [isReduced, setIsReduced] = useState(reducedMotion.matches);
  const [failed, setFailed] = useState(false);
  // Worked out once, on opening: the animation starts by itself only if the page is visible and
  // reduced motion is off. That run is number 0.
  const [playback, setPlayback] = useState<Playback | undefined>(() =>
    effect && isPageVisible() && !reducedMotion.matches
      ? { number: 0, userInitiated: false, started: false }
      : undefined,
  );
  // Counted apart from playback, which is cleared after each run. The first press makes number 1,
  // so the key differs from that of run 0 and the animation is mounted afresh.
  const [plays, setPlays] = useState(0);
  useEffect(() => {
    // A change of the system setting only shows or hides the hint; a run in progress goes on.
    const follow = () => setIsReduced(reducedMotion.matches);
    reducedMotion.addEventListener('change', follow);
    return () => reducedMotion.removeEventListener('change', follow);
  }, []);

  const play = () => {
    setFailed(false);
    setPlays(plays + 1);
    setPlayback({ number: plays + 1, userInitiated: true, started: false });
  };
  const finished = () => {
    // An end without a start counts as a failure only on a visible page; on a hidden one no
    // message is left.
    setFailed(!playback?.started && isPageVisible());
    setPlayback(undefined);
  };
  let label = '播放动效';
  if (playback) label = playback.started ? '播放中…' : '正在加载动效…';

  return (
    <SettingsDialog
      title="皮肤预览"
      cancelText="返回皮肤列表"
      okText={effect ? label : undefined}
      canSave={!playback}
      onSave={effect ? play : undefined}
      onCancel={onClose}
    >
      <div className="zr-hall-skin-stage">
        {effect && playback ? (
          <NewcomerTopCardAnimation
            key={playback.number}
            effectID={effect}
            preview={{ userInitiated: playback.userInitiated }}
            onStarted={() => setPlayback({ ...playback, started: true })}
            onFinished={finished}
          />
        ) : (
          <HallTopCardSkinImage skin={skin} fallback />
        )}
      </div>
      <strong>{skin?.name ?? DEFAULT_SKIN_NAME}</strong>
      <p className="zr-hall-skin-text">{skin?.description || '免费静态皮肤'}</p>
      <p className="zr-hall-skin-text">
        {effect
          ? '使用成功后播放一次“新人置顶”，麦序保留静态卡面。'
          : '群聊用卡时不播放动效，麦序保留静态卡面。'}
      </p>
      {effect && isReduced && (
        <p className="zr-hall-skin-text">系统已开启减少动态效果，点击“播放动效”可预览一次。</p>
      )}
      {failed && (
        <p className="zr-hall-skin-text" role="status">
          动效暂未播放，请点击重试。
        </p>
      )}
    </SettingsDialog>
  );
}
