/*
 * Shows lineup events with a name and a caption, in the order the stage hands them over. With
 * effects on, a decoration that can move plays fullscreen in the page body; otherwise the same
 * text stands as a still notice over the chat's messages. Nothing here reports that playback began
 * or finished, so the end is left to the stage's deadline.
 */
import { type ReactNode, useCallback, useState } from 'react';
import { createPortal } from 'react-dom';
import { ChatPageClass, ConversationClass } from '../../../base/Messages/styleNames';
import type { HallEffectCategory } from '../../../cydecoration/api/records';
import { DecorationAppearanceRenderer } from '../../../cydecoration/appearance/DecorationAppearanceRenderer';
import { playedPublicAppearances } from '../../core/runtime/effects';
import { EffectQueue } from './EffectQueue';
import type { EffectRules } from './EffectStage';
import { type HallPublicAppearanceEvent, parsePublicAppearance } from './hallEffects';
import { useStage } from './useStage';
import './effects.css';

interface HallPublicAppearanceEffectProps {
  groupNo: string;
  /** The service's clock minus the local one. */
  serverOffset: number;
  nameOf: (uid: string) => string | undefined;
}

/**
 * The map of offered events lives outside the component, so a new queue for the same scope still
 * knows what was offered. `needsEffects` is false because the notice can be read with effects off.
 * One event shows while up to three wait, and one with under 300 ms left isn't begun.
 */
const rules: EffectRules<HallPublicAppearanceEvent> = {
  queue: (scope) =>
    new EffectQueue(scope, { offered: playedPublicAppearances, mostWaiting: 3, leastLeftMs: 300 }),
  read: parsePublicAppearance,
  longestMs: 3000,
  needsEffects: false,
};

const captions: Record<HallEffectCategory, string> = {
  away_report: '已报备离场',
  return_reminder: '发出了上麦提醒',
  replace_effect: '已顶替麦位',
  normal_queue: '已上麦',
  task_queue: '已任务上麦',
};

/** Tells what has just happened in the lineup, with the decoration of whoever it happened to. */
export function HallPublicAppearanceEffect(props: HallPublicAppearanceEffectProps) {
  const { groupNo, serverOffset, nameOf } = props;
  const { shown, effectsOn } = useStage(groupNo, serverOffset, rules);
  if (!shown) return null;
  const { effect, deadline } = shown;
  const { type, actorUID, subjectUID, appearance, displayName, eventID } = effect;
  // A reminder is named after the member who sent it, the other events after the member they
  // happened to. The name carried by the event goes first.
  const name = displayName || nameOf(type === 'return_reminder' ? actorUID : subjectUID) || '成员';
  const text = (
    <span className="zr-hall-public-text">
      <span>{name}</span>
      {captions[type]}
    </span>
  );
  // A missing decoration also counts as still, so its event gets the notice.
  const moves = appearance?.renderer === 'pag' || appearance?.renderer === 'sprite_animation';
  if (effectsOn && moves) {
    return createPortal(
      <div key={eventID} className="zr-hall-public-effect" data-event-id={eventID}>
        <DecorationAppearanceRenderer appearance={appearance} deadline={deadline} presentation="fullscreen" />
        <p role="status">{text}</p>
      </div>,
      document.body,
    );
  }
  return (
    <OverMessages>
      <p key={eventID} className="zr-hall-public-notice" role="status" data-event-id={eventID}>
        <DecorationAppearanceRenderer appearance={appearance} deadline={deadline} animate={false} />
        {text}
      </p>
    </OverMessages>
  );
}

/** Of the same chat: over the lineup itself there is always something to press or to read. */
function OverMessages({ children }: { children: ReactNode }) {
  const [host, setHost] = useState<Element | null>(null);
  // Keeps one identity across renders. A new function each time would make React call it with null
  // and then with the anchor again, setting the state after every render.
  const find = useCallback((anchor: Element | null) => {
    const chat = anchor?.closest(`.${ChatPageClass.chat}`);
    setHost(chat?.querySelector(`.${ConversationClass.content}`) ?? null);
  }, []);
  // The anchor is rendered even before a host is known, because the host is found by climbing from
  // it. The portal puts the children elsewhere in the page, so `hidden` doesn't hide them.
  return (
    <span ref={find} hidden>
      {host && createPortal(children, host)}
    </span>
  );
}
