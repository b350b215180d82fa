/*
 * Arranges the hours of the lineup into a current tab, at most one next tab and the later rounds.
 * Candidates come from the booking round, the supplemental bindings and the slots of the gears;
 * the earliest that starts once the current hour is over becomes next. Window signatures, not ids,
 * decide whether two tabs are the same hour, so the current and next tabs have to be settled
 * before the later ones are filtered.
 */
import type { HallGear, HallQueueCycle, HallRuntimeBinding, HallSegment } from '../../core/records/runtime';
import {
  bindingWindowSignature,
  hasValidPlannedSegment,
  supplementalBindingKey,
} from '../../core/runtime/bindings';

/** One hour of the lineup that can be looked at. */
export interface LineupTab {
  /**
   * Names the tab itself, while panel names what is drawn for it. Tabs made from gear slots share
   * the panel of their round but have identities of their own.
   */
  identity: string;
  /** "serving", "booking" or the key of a later round. */
  panel: string;
  binding: HallRuntimeBinding | null;
  cycle: HallQueueCycle | null;
  segment: HallSegment | null;
}

export interface LineupTabs {
  current: LineupTab;
  next: LineupTab | null;
  supplemental: LineupTab[];
}

interface TabSources {
  servingBinding: HallRuntimeBinding | null;
  bookingBinding: HallRuntimeBinding | null;
  supplementalBindings: HallRuntimeBinding[];
  servingCycle: HallQueueCycle | null;
  bookingCycle: HallQueueCycle | null;
  servingGear: HallGear | null;
  bookingGear: HallGear | null;
  serverTime: string;
}

/**
 * Two missing rounds are not the same round.
 */
export function isSameCycle(a: HallQueueCycle | null, b: HallQueueCycle | null): boolean {
  return !!a && !!b && a.cycle_id === b.cycle_id;
}

export function buildLineupTabs(sources: TabSources): LineupTabs {
  const { servingBinding, bookingBinding, servingCycle, bookingCycle, servingGear, bookingGear } = sources;
  const one = isSameCycle(servingCycle, bookingCycle);
  // When one round is both served and open for sign-up, the booking binding is preferred, though
  // the segment below still comes from the serving one.
  const binding = (one && bookingBinding) || servingBinding;
  const current: LineupTab = {
    identity: 'serving',
    panel: one ? 'booking' : 'serving',
    binding,
    cycle: binding?.cycle ?? servingCycle,
    segment: servingBinding?.segment ?? null,
  };
  const booking: LineupTab = {
    identity: 'booking',
    panel: 'booking',
    binding: bookingBinding,
    cycle: bookingCycle,
    segment: bookingBinding?.segment ?? null,
  };
  const later = sources.supplementalBindings.map((supplemental): LineupTab => {
    const key = supplementalBindingKey(supplemental);
    const { cycle = null, segment = null } = supplemental;
    return { identity: key, panel: key, binding: supplemental, cycle, segment };
  });
  // The order settles ties: the sort below is stable, so of two candidates with the same start the
  // booking tab wins over a later round, and that over a gear slot.
  const candidates = [
    ...(booking.segment ? [booking] : []),
    ...later,
    ...gearSlotTabs(servingGear, current, servingBinding),
    ...gearSlotTabs(bookingGear, booking, bookingBinding),
  ];

  const currentKey = bindingWindowSignature(current);
  // Without a current hour the server time takes its place. If neither can be parsed, the
  // comparison with NaN rejects each candidate and next is null.
  const pivot = Date.parse(current.segment?.planned_end_at ?? sources.serverTime);
  const startOf = (tab: LineupTab) => Date.parse(tab.segment?.planned_start_at ?? '');
  const next =
    candidates
      .filter((tab) => hasValidPlannedSegment(tab.segment) && startOf(tab) >= pivot)
      .filter((tab) => bindingWindowSignature(tab) !== currentKey)
      .sort((a, b) => startOf(a) - startOf(b))[0] ?? null;

  // Starts with the windows already on view and grows with each later round that is kept, so a
  // round sent twice is listed once.
  const shown = new Set([currentKey, next && bindingWindowSignature(next)]);
  const supplemental = later.filter((tab) => {
    const key = bindingWindowSignature(tab);
    if (!tab.cycle || !hasValidPlannedSegment(tab.segment) || shown.has(key)) return false;
    shown.add(key);
    return true;
  });
  return { current, next, supplemental };
}

/** The other hours of a round that a gear plans, once the two are sure to belong together. */
function gearSlotTabs(
  gear: HallGear | null,
  { panel, binding, cycle }: LineupTab,
  anchor: HallRuntimeBinding | null,
): LineupTab[] {
  const segment = anchor?.segment;
  if (!gear || !cycle || !segment) return [];
  const occurrence = anchor.occurrence?.occurrence_id ?? segment.occurrence_id;
  // The gear must plan the anchor's own slot, with the same id and the same times. The times are
  // compared as text, so one instant written in two ways doesn't match.
  const planned = gear.slots?.some(
    ({ slot_id, planned_start_at, planned_end_at }) =>
      slot_id === segment.segment_id &&
      planned_start_at === segment.planned_start_at &&
      planned_end_at === segment.planned_end_at,
  );
  if (occurrence !== segment.occurrence_id || occurrence !== gear.session_id || !planned) return [];
  const [from, to] = [cycle.coverage_start_at, cycle.coverage_end_at].map((time) => Date.parse(time));
  // Written as a negation so that a NaN from an unreadable time is turned away too.
  if (!(to > from)) return [];
  // Keeps slots that lie wholly within the coverage: for 20:00 to 22:00 that includes 21:00 to
  // 22:00, but not 21:30 to 22:30. The anchor's own slot may be among them; buildLineupTabs
  // removes hours that have the current window.
  return gear.slots
    .filter((slot) => Date.parse(slot.planned_start_at) >= from && Date.parse(slot.planned_end_at) <= to)
    .map(({ slot_id = '', slot_index, planned_start_at, planned_end_at }) => ({
      identity: `slot:${slot_id}`,
      panel,
      binding,
      cycle,
      segment: {
        segment_id: slot_id,
        segment_index: slot_index,
        occurrence_id: occurrence,
        planned_start_at,
        planned_end_at,
      },
    }));
}
