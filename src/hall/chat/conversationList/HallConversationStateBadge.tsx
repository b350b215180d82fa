/*
 * Shows on a hall's picture whether it is scheduling, queueing or resting. `useHallMetadata`
 * supplies the state and loads it again when a runtime signal names this group or none at all. A
 * state outside the table draws only a hidden marker.
 */
import { useCallback, useRef } from 'react';
import { Icon, type IconName } from '../../../base/Components/Look/Icon';
import { hallRuntimeListeners } from '../../core/signals';
import { useHallMetadata } from './useHallMetadata';
import './conversationMetadata.css';

const HALL_CONVERSATION_STATES: Record<string, { label: string; modifier: string; icon: IconName }> = {
  SCHEDULING: { label: '排档中', modifier: 'is-scheduling', icon: 'roster' },
  QUEUEING: { label: '麦序中', modifier: 'is-queueing', icon: 'mic' },
  RESTING: { label: '休息中', modifier: 'is-resting', icon: 'clock' },
};

/** What a hall is doing, on its picture in the list. */
export function HallConversationStateBadge({ groupNo }: { groupNo: string }) {
  const marker = useRef<HTMLSpanElement>(null);
  // Kept stable per group, as a changed function makes the hook subscribe and load again.
  const follow = useCallback(
    (reload: () => void) => {
      const heard = (changed?: string) => {
        if (!changed || changed === groupNo) reload();
      };
      hallRuntimeListeners.add(heard);
      return () => {
        hallRuntimeListeners.delete(heard);
      };
    },
    [groupNo],
  );
  const item = useHallMetadata(groupNo, marker, follow);
  // Blanks and case don't matter: " queueing " finds `QUEUEING` and shows 麦序中.
  const state = HALL_CONVERSATION_STATES[item?.hall_state?.trim().toUpperCase() ?? ''];
  // The marker must be there even without a badge: the hook looks for the row through it, and
  // without a row it counts as always in view.
  if (!state) return <span ref={marker} hidden />;
  return (
    <span
      ref={marker}
      className={`zr-hall-state ${state.modifier}`}
      role="img"
      title={state.label}
      aria-label={`厅状态：${state.label}`}
    >
      <Icon name={state.icon} size={10} />
      {state.label}
    </span>
  );
}
