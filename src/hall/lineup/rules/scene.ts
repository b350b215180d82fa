import type { NamedMember } from '../../core/records/common';
import type {
  HallCycleRuntimeContext,
  HallGear,
  HallQueueCycle,
  HallQueueMembership,
  HallRuntimeBinding,
  HallRuntimeOverview,
  HallSegment,
} from '../../core/records/runtime';
import { bindingHosts, pickHallBinding } from '../../core/runtime/bindings';
import {
  activeMemberships,
  DEFAULT_HALL_CYCLE_PERMISSIONS,
  mergeGearEntryDetails,
  standbyMemberships,
} from '../../core/runtime/lineup';
import { gearMatchesBinding, gearToQueueCycle } from './gears';
import { buildLineupTabs, isSameCycle, type LineupTabs } from './tabs';

/** A round as the panel shows it: with the hour, the people and the hosts that belong to it. */
export interface ShownCycle {
  cycle: HallQueueCycle | null;
  binding: HallRuntimeBinding | null;
  segment: HallSegment | null;
  gear: HallGear | null;
  members: HallQueueMembership[];
  standby: HallQueueMembership[];
  hosts: NamedMember[];
}

/** Everything that follows from what the service sent and the tab that was chosen. Time plays no part in it. */
export interface LineupScene {
  context: HallCycleRuntimeContext | null;
  /** Serving, booking and later rounds, as far as the context has them. */
  bindings: HallRuntimeBinding[];
  tabs: LineupTabs;
  hasNext: boolean;
  /** The round now served and the one to sign up for are the same. */
  sameCycle: boolean;
  /** The tab that counts as chosen: "serving", "booking" or the key of a later round. */
  effective: string;
  /** As which of the three the shown round is drawn. */
  displayPanel: string;
  shown: ShownCycle;
  /** What the bar on top speaks of: the round now served, else the next one. */
  summary: ShownCycle;
  isServing: boolean;
  serving: ShownCycle;
  booking: ShownCycle;
}

export function lineupScene(
  overview: HallRuntimeOverview,
  context: HallCycleRuntimeContext | null,
  selected: string,
): LineupScene {
  const servingBinding = pickHallBinding(context, 'serving');
  const bookingBinding = pickHallBinding(context, 'booking');
  const supplementalBindings = context?.supplemental_bindings ?? [];
  const [servingCycle, bookingCycle] = context
    ? [servingBinding?.cycle ?? null, bookingBinding?.cycle ?? null]
    : cyclesOfGears(overview);
  const sameCycle = isSameCycle(servingCycle, bookingCycle);

  const round = (binding: HallRuntimeBinding | null, cycle: HallQueueCycle | null): ShownCycle => {
    const segment = binding?.segment ?? null;
    const gears = [overview.current_gear, overview.next_gear];
    const gear = gears.find((one) => gearMatchesBinding(one, segment, cycle)) ?? null;
    const itsEntries = cycle === servingCycle || sameCycle ? gear : null;
    return {
      cycle,
      binding,
      segment,
      gear,
      members: mergeGearEntryDetails(activeMemberships(cycle), itsEntries),
      standby: standbyMemberships(cycle),
      hosts: bindingHosts(binding, gear),
    };
  };
  const serving = round(servingBinding, servingCycle);
  const booking = round(bookingBinding, bookingCycle);

  const tabs = buildLineupTabs({
    servingBinding,
    bookingBinding,
    supplementalBindings,
    servingCycle,
    bookingCycle,
    servingGear: serving.gear,
    bookingGear: booking.gear,
    serverTime: context?.server_time ?? overview.server_time ?? '',
  });
  const { current, next, supplemental } = tabs;
  const hasNext = !!next?.cycle && !!next.segment;
  const later = supplemental.find(({ panel }) => panel === selected);
  const effective = later?.panel ?? effectivePanel(selected, !!current.cycle, hasNext);
  const chosen = later ?? (effective === 'booking' && next ? next : current);
  const displayed = isSameCycle(chosen.cycle, current.cycle) ? current : chosen;
  const displayPanel = displayed.panel;

  const people = { serving, booking }[displayPanel];
  const isServing = !!servingBinding?.occurrence || !!servingCycle;
  const shown: ShownCycle = {
    cycle: displayed.cycle,
    binding: displayed.binding,
    segment: chosen.segment,
    gear: people?.gear ?? null,
    members: people?.members ?? activeMemberships(displayed.cycle),
    standby: people?.standby ?? standbyMemberships(displayed.cycle),
    hosts: bindingHosts(displayed.binding, people?.gear),
  };
  return {
    context,
    bindings: [servingBinding, bookingBinding, ...supplementalBindings].filter((binding) => !!binding),
    tabs,
    hasNext,
    sameCycle,
    effective,
    displayPanel,
    shown,
    summary: isServing ? serving : booking,
    isServing,
    serving,
    booking,
  };
}

/** Older services send no rounds: the gears stand in for them. */
function cyclesOfGears({ current_gear, next_gear, permissions }: HallRuntimeOverview) {
  const rights = permissions ?? DEFAULT_HALL_CYCLE_PERMISSIONS;
  return [gearToQueueCycle(current_gear, rights), gearToQueueCycle(current_gear ?? next_gear, rights)];
}

function effectivePanel(selected: string, hasCurrent: boolean, hasNext: boolean): 'serving' | 'booking' {
  if (selected === 'serving' && hasCurrent) return 'serving';
  if (selected === 'booking' && hasNext) return 'booking';
  return !hasCurrent && hasNext ? 'booking' : 'serving';
}

/** The round with this id, if the context has it: only then can anything be written to it. */
export function heldCycle({ bindings }: LineupScene, cycleId: string | undefined): HallQueueCycle | null {
  return bindings.find(({ cycle }) => cycle?.cycle_id === cycleId)?.cycle ?? null;
}
