/*
 * Works out when the rounds next change by the clock and reloads them then. Each call of follow
 * replaces both timers with ones for the given scene, and records when the public appearances end,
 * which the window events wired up by start depend on. The function returned by start removes the
 * listeners and clears the timers, so follow should not be called after it.
 */
import type { HallQueueCycle } from '../../core/records/runtime';
import type { HallCycleRuntimeContextStore } from '../../core/stores/HallCycleRuntimeContextStore';
import type { LineupScene } from '../rules/scene';

/** A longer timer would fire at once. */
const LONGEST_TIMER_MS = 2_147_000_000;
const AFTER_DEADLINE_MS = 50;

const laterDeadlines = [
  'repair_task_at',
  'repair_close_at',
  'insert_deadline_at',
  'coverage_start_at',
  'coverage_end_at',
  'task_update_deadline_at',
] as const;
const deadlines = ['collection_open_at', 'collection_close_at', ...laterDeadlines] as const;

/** How long until the next deadline of these rounds has passed; nothing when none is to come. */
export function untilNextDeadline(
  { serving, booking, bindings }: Pick<LineupScene, 'serving' | 'booking' | 'bindings'>,
  now: number,
): number | undefined {
  const near = [serving.cycle, booking.cycle];
  const times = bindings.flatMap(({ cycle }) => {
    // Collection times count only for the serving and booking rounds, matched by object identity;
    // rounds further off are watched for their later deadlines alone.
    const fields: readonly (keyof HallQueueCycle)[] = near.includes(cycle ?? null)
      ? deadlines
      : laterDeadlines;
    return fields.map((field) => Date.parse(String(cycle?.[field])));
  });
  // A missing or unreadable time parses to NaN, which fails this comparison and drops out. With no
  // times left, Math.min gives Infinity.
  const next = Math.min(...times.filter((time) => time > now));
  if (next === Number.POSITIVE_INFINITY) return undefined;
  // A deadline 10,000 ms away gives 10,050, so the reload falls just after it. One 30 days away
  // (2,592,000,000 ms) is cut to the limit and fires early.
  return Math.min(Math.max(AFTER_DEADLINE_MS, next - now + AFTER_DEADLINE_MS), LONGEST_TIMER_MS);
}

/** Reads the rounds again at the moments when they change by themselves. */
export class LineupTimers {
  private deadline?: ReturnType<typeof setTimeout>;
  private appearance?: ReturnType<typeof setTimeout>;
  private appearanceEnds = 0;

  constructor(private readonly contexts: HallCycleRuntimeContextStore) {}

  /** Returns the way to stop. */
  start(): () => void {
    const dressed = () => {
      if (this.appearanceEnds > Date.now()) this.contexts.scheduleReload(150);
    };
    const events = ['decoration:public-revision', 'decoration:state-changed'];
    for (const event of events) window.addEventListener(event, dressed);
    return () => {
      for (const event of events) window.removeEventListener(event, dressed);
      clearTimeout(this.deadline);
      clearTimeout(this.appearance);
    };
  }

  follow(scene: LineupScene, serverOffset: number): void {
    clearTimeout(this.deadline);
    // Round deadlines are measured on the server's clock, hence the offset; the end of the
    // appearances below is compared with the local clock.
    const wait = scene.context ? untilNextDeadline(scene, Date.now() + serverOffset) : undefined;
    if (wait) this.deadline = setTimeout(this.deadlinePassed, wait);
    clearTimeout(this.appearance);
    this.appearanceEnds = this.contexts.getState().publicAppearanceDeadline ?? 0;
    const left = this.appearanceEnds - Date.now();
    if (left > 0) {
      const reload = () => this.contexts.scheduleReload();
      this.appearance = setTimeout(reload, Math.min(left, LONGEST_TIMER_MS));
    }
  }

  /**
   * An arrow field keeps its this when handed to setTimeout.
   */
  private readonly deadlinePassed = () => {
    if (document.visibilityState === 'visible') this.contexts.load(true).catch(() => {});
  };
}
