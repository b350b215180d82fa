/*
 * Plays the animation of a used top card over the conversation of the chat it is mounted in. The
 * stage supplies the effect and its deadline, and the player reports back: its start shortens the
 * time on show, its finish lets the next effect in. Separately, the animation files are loaded
 * ahead while effects can be seen.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { ChatPageClass } from '../../../base/Messages/styleNames';
import { ZRApp } from '../../../base/Service/ZRApp';
import { NewcomerTopCardAnimation } from '../../../cydecoration/playback/NewcomerTopCardAnimation';
import { createNewcomerPagSource, newcomerPagEffects } from '../../../cydecoration/playback/newcomer';
import { ensurePagVideoDecoder } from '../../../cydecoration/playback/pagRuntime';
import { playedTopCardUses, TOP_CARD_EFFECT_MIN_REMAINING_MS } from '../../core/runtime/effects';
import { EffectQueue } from './EffectQueue';
import type { EffectRules } from './EffectStage';
import { type HallTopCardUse, parseTopCardUse } from './hallEffects';
import { useStage } from './useStage';
import './effects.css';

interface HallTopCardUseEffectProps {
  groupNo: string;
  /** The service's clock minus the local one. */
  serverOffset: number;
}

/**
 * Serves twice: as the least time an event must have left to be begun, and as the time granted
 * from the moment playback starts.
 */
const LASTS_MS = TOP_CARD_EFFECT_MIN_REMAINING_MS;
/**
 * Extra room for loading before the first frame. If playback starts after 500 ms, `began` sets the
 * end to `LASTS_MS` from then, and the unused 1500 ms fall away.
 */
const TO_START_MS = 2000;

/**
 * With effects off an event is refused, yet the queue still remembers it, so switching them on
 * doesn't bring it back.
 */
const rules: EffectRules<HallTopCardUse> = {
  queue: (scope) =>
    new EffectQueue(scope, { offered: playedTopCardUses, mostWaiting: 2, leastLeftMs: LASTS_MS }),
  read: parseTopCardUse,
  longestMs: LASTS_MS + TO_START_MS,
  needsEffects: true,
};

/** A newcomer's top card sweeps over the messages. */
export function HallTopCardUseEffect({ groupNo, serverOffset }: HallTopCardUseEffectProps) {
  const stage = useStage(groupNo, serverOffset, rules);
  const { shown, effectsOn, visible } = stage;
  const anchorRef = useRef<HTMLSpanElement>(null);
  const [host, setHost] = useState<Element | null>(null);

  // Runs once on mount, before the browser paints. The host is set even if the class is already
  // there, but cleanup removes the class only when this instance added it.
  useLayoutEffect(() => {
    const chat = anchorRef.current?.closest(`.${ChatPageClass.chat}`);
    const messages = chat?.querySelector(`.${ChatPageClass.conversation}`) ?? null;
    setHost(messages);
    const mark = 'zr-hall-top-card-effect-host';
    if (!messages || messages.classList.contains(mark)) return;
    messages.classList.add(mark);
    return () => messages.classList.remove(mark);
  }, []);

  const ready = effectsOn && visible && !!ZRApp.loginInfo.activeUID;
  useEffect(() => {
    if (!ready) return;
    // Leaving the ready state or unmounting aborts the load in progress through this signal.
    const request = new AbortController();
    const fetchAhead = async () => {
      // One after another: on a slow line they would hold up what is to be seen now. Whatever doesn't come is fetched
      // when it is needed.
      await ensurePagVideoDecoder().catch(() => {});
      for (const id of Object.keys(newcomerPagEffects)) {
        await createNewcomerPagSource(id)
          .loadAsset(request.signal)
          .catch(() => {});
      }
    };
    void fetchAhead();
    return () => request.abort();
  }, [ready]);

  // The anchor must be there even with nothing to show, since the host is looked up from it on
  // mount. The event id as key gives the next event a fresh player.
  return (
    <>
      <span ref={anchorRef} hidden data-hall-top-card-effect-anchor="" />
      {shown &&
        effectsOn &&
        host &&
        createPortal(
          <div
            key={shown.effect.eventID}
            className="zr-hall-top-card-use"
            data-event-id={shown.effect.eventID}
            aria-hidden="true"
          >
            <NewcomerTopCardAnimation
              effectID={shown.effect.effectID}
              deadline={shown.deadline}
              onStarted={() => stage.began(shown.effect, LASTS_MS)}
              onFinished={() => stage.finished(shown.effect)}
            />
          </div>,
          host,
        )}
    </>
  );
}
