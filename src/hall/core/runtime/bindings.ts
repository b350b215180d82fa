/*
 * Works out which round of a hall is meant and which hour of it a moment falls in. A context goes
 * through pickHallBinding, which yields one binding from either form a service may send; the key,
 * the signature and the hosts are then read off such bindings or tabs. plannedSlotAt reads the
 * hours of a plan and hands over to hourSlotAt when the plan has none it can use. Nothing is
 * remembered between calls.
 */
import type { Instant } from '../../../base/Utils/beijingTime';
import type { NamedMember } from '../records/common';
import type {
  HallCycleRuntimeContext,
  HallGear,
  HallGearSlot,
  HallQueueCycle,
  HallRuntimeBinding,
  HallSegment,
} from '../records/runtime';

/** Rounds last an hour. */
export const HOUR_SLOT_MS = 3_600_000;

/**
 * One shared array, so that repeated calls without hosts return the same reference; nobody may
 * change it in place.
 */
const noHosts: NamedMember[] = [];

/** Older services send segments and rounds apart instead. */
export function hasExplicitRuntimeBindings(context: HallCycleRuntimeContext): boolean {
  // Asks for the key, not the value: a binding sent as null still counts as explicit, and one of
  // the two keys is enough for both.
  return 'serving_binding' in context || 'booking_binding' in context;
}

/** The round that is served now, or the next one to sign up for. */
export function pickHallBinding(
  context: HallCycleRuntimeContext | null | undefined,
  which: 'serving' | 'booking',
): HallRuntimeBinding | null {
  if (!context) return null;
  if (hasExplicitRuntimeBindings(context)) return context[`${which}_binding`] ?? null;
  const segment = context[`${which}_segment`];
  const cycle = context[`${which}_cycle`];
  if (!segment && !cycle) return null;
  const { occurrence, schedule } = context;
  // An occurrence that differs from the segment's is dropped, and the schedule goes with it below.
  // Without a segment there is nothing to compare, so the occurrence is taken as it is.
  const itsOccurrence =
    occurrence && (!segment || segment.occurrence_id === occurrence.occurrence_id) ? occurrence : null;
  const itsSchedule =
    schedule && itsOccurrence && schedule.schedule_id === itsOccurrence.schedule_id ? schedule : null;
  return {
    schedule: itsSchedule,
    occurrence: itsOccurrence,
    ...(segment && { segment }),
    ...(cycle && { cycle }),
  };
}

export function supplementalBindingKey({ cycle, segment }: HallRuntimeBinding): string {
  return `supplemental:${cycle?.cycle_id ?? ''}:${segment?.segment_id ?? ''}`;
}

export function hasValidPlannedSegment(segment: HallSegment | null | undefined): segment is HallSegment {
  // A time that can't be parsed becomes NaN, and every comparison with NaN is false, so such a
  // segment is not valid either.
  return Boolean(segment && Date.parse(segment.planned_end_at) > Date.parse(segment.planned_start_at));
}

/** Tabs with equal ones show the same hour of the same round. */
export function bindingWindowSignature(tab: {
  cycle?: HallQueueCycle | null;
  segment?: HallSegment | null;
}): string {
  const { cycle, segment } = tab;
  return JSON.stringify([
    cycle?.cycle_id ?? '',
    segment?.planned_start_at ?? '',
    segment?.planned_end_at ?? '',
  ]);
}

export function bindingHosts(
  binding: HallRuntimeBinding | null | undefined,
  gear: HallGear | null | undefined,
): NamedMember[] {
  return binding?.occurrence?.hosts ?? gear?.hosts ?? noHosts;
}

export interface SlotPosition {
  /** Counts from 1. */
  number: number;
  total: number;
  startAt: Date;
  endAt: Date;
}

/** Which of the started hours between the two times holds the moment; the nearest one when none does. */
export function hourSlotAt(start: Instant, end: Instant, at: Instant): SlotPosition | null {
  const [from, to, moment] = [start, end, at].map((instant) => new Date(instant).getTime());
  // Written as a negation so that NaN in either bound also ends here, not only an empty or
  // reversed span.
  if (Number.isNaN(moment) || !(to > from)) return null;
  const total = Math.ceil((to - from) / HOUR_SLOT_MS);
  // The end is exclusive, hence the 1 ms. From 20:00 to 22:30, a moment at 23:00 is pulled back to
  // just before 22:30 and gets number 3 of 3.
  const inside = Math.min(Math.max(moment, from), to - 1);
  const number = Math.min(total, Math.floor((inside - from) / HOUR_SLOT_MS) + 1);
  const startAt = from + (number - 1) * HOUR_SLOT_MS;
  return {
    number,
    total,
    startAt: new Date(startAt),
    endAt: new Date(Math.min(startAt + HOUR_SLOT_MS, to)),
  };
}

/** The same by a plan of hours, in the order in which the plan gives them. */
export function plannedSlotAt(
  slots: HallGearSlot[] | null | undefined,
  start: Instant,
  end: Instant,
  at: Instant,
): SlotPosition | null {
  const moment = new Date(at).getTime();
  const planned = (slots ?? [])
    .map((slot) => ({
      number: slot.slot_index,
      startAt: new Date(slot.planned_start_at),
      endAt: new Date(slot.planned_end_at),
    }))
    .filter(({ number, startAt, endAt }) => number > 0 && endAt > startAt);
  if (!planned.length || Number.isNaN(moment)) return hourSlotAt(start, end, at);
  // Before the first planned hour the first is taken; after the last, or in a gap between two, the
  // last one in the plan's order.
  const slot =
    planned.find(({ startAt, endAt }) => startAt.getTime() <= moment && moment < endAt.getTime()) ??
    (moment < planned[0].startAt.getTime() ? planned[0] : planned[planned.length - 1]);
  return { ...slot, total: planned.length };
}
