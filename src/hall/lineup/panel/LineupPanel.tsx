/*
 * Puts the whole lineup panel together and picks its parts by mode: hidden leaves only the handle,
 * expanded adds the details, and any other mode shows the bars alone. The two effects and the
 * dialogs stay mounted in every mode, so they do not depend on the panel being open. The public
 * appearances reach the parts through a context rather than through props.
 */
import { memo, useMemo } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { useModel } from '../../../base/Service/useModel';
import type { HallPublicAppearance } from '../../core/records/runtime';
import { HallPublicAppearanceContext } from '../../core/runtime/effects';
import type { HallHeaderMode } from '../../core/runtime/panelModes';
import { HallPublicAppearanceEffect } from '../effects/HallPublicAppearanceEffect';
import { HallTopCardUseEffect } from '../effects/HallTopCardUseEffect';
import { LineupDetails } from './LineupDetails';
import { LineupDialogs } from './LineupDialogs';
import type { LineupVM } from './LineupVM';
import { SummaryBar } from './SummaryBar';
import { Toolbar } from './Toolbar';
import './lineupPanel.css';

/**
 * One shared empty list for when there is no context yet. A new [] on each read would count as a
 * change of items and rebuild the memoised value below.
 */
const nobody: HallPublicAppearance[] = [];

export interface LineupProps {
  vm: LineupVM;
}

/** Each part follows the model by itself: the clock ticks without drawing the whole. */
export const LineupPanel = memo(function LineupPanel({ vm }: LineupProps) {
  const { groupNo } = vm;
  const { mode, offset, items, deadline } = useModel(vm, ({ mode, serverOffset, context, contexts }) => ({
    mode,
    offset: serverOffset,
    items: context?.public_appearances ?? nobody,
    deadline: contexts.getState().publicAppearanceDeadline ?? 0,
  }));
  const nameOf = (uid: string) => vm.nameOf(uid);
  // Consumers of a context draw again when its value is a new object, so this one is kept until
  // items or deadline change.
  const dressed = useMemo(() => ({ items, deadline }), [items, deadline]);
  return (
    <HallPublicAppearanceContext value={dressed}>
      <section className={`zr-hall-chat-header is-${mode}`} data-panel-mode={mode} aria-label="麦序">
        <Handle mode={mode} onChange={(next) => vm.setMode(next)} />
        {mode !== 'hidden' && (
          <div className="zr-hall-lineup-bars">
            <SummaryBar vm={vm} />
            <Toolbar vm={vm} />
          </div>
        )}
        {mode === 'expanded' && <LineupDetails vm={vm} />}
        <HallPublicAppearanceEffect groupNo={groupNo} serverOffset={offset} nameOf={nameOf} />
        <HallTopCardUseEffect groupNo={groupNo} serverOffset={offset} />
      </section>
      <LineupDialogs vm={vm} />
    </HallPublicAppearanceContext>
  );
});

/**
 * From expanded the handle goes to hidden; from any other mode it goes to expanded, so a mode
 * between the two opens fully and is not reached from here.
 */
function Handle({ mode, onChange }: { mode: HallHeaderMode; onChange: (mode: HallHeaderMode) => void }) {
  const label = mode === 'expanded' ? '隐藏排麦面板' : '展开排麦面板';
  return (
    <button
      type="button"
      className="zr-hall-lineup-handle"
      title={label}
      aria-label={label}
      onClick={() => onChange(mode === 'expanded' ? 'hidden' : 'expanded')}
    >
      <Icon name={mode === 'hidden' ? 'right' : 'left'} size={14} />
    </button>
  );
}
