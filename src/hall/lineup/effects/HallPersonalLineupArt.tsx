/*
 * Draws a lineup member's decorations without motion, looking them up by uid and category among
 * the items of the shared appearance context. It renders nothing when none is found.
 */
import { useContext } from 'react';
import { DecorationAppearanceRenderer } from '../../../cydecoration/appearance/DecorationAppearanceRenderer';
import type { HallQueueMembership } from '../../core/records/runtime';
import { HallPublicAppearanceContext } from '../../core/runtime/effects';
import { appearanceRef } from './hallEffects';
import './effects.css';

/** What a member wears in the lineup, still. */
export function HallPersonalLineupArt({ membership }: { membership: HallQueueMembership }) {
  const { items, deadline } = useContext(HallPublicAppearanceContext);
  const { uid, entry_kind, top_card_type, away } = membership;
  const worn = (category: string) =>
    appearanceRef(items.find((one) => one.subject_uid === uid && one.category === category)?.appearance);
  // The kind of entry is compared in lower case, and whatever isn't a task or repair entry counts
  // as normal.
  const place = ['task', 'repair'].includes(entry_kind.toLowerCase()) ? 'task_queue' : 'normal_queue';
  // A top card takes the place of the queue decoration. The away decoration is independent of it,
  // so both, one or neither can show.
  const shown = [!top_card_type && worn(place), !!away?.status && worn('away_report')].filter((one) => !!one);
  if (!shown.length) return null;
  return (
    <span className="zr-hall-lineup-art">
      {shown.map((appearance) => (
        <DecorationAppearanceRenderer
          key={appearance.release_id}
          appearance={appearance}
          deadline={deadline}
          animate={false}
        />
      ))}
    </span>
  );
}
