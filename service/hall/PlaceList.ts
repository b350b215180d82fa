import { parseHundredths } from '../../src/base/Utils/hundredths.ts';
import type {
  HallBoughtSlot,
  HallQueueCycle,
  HallQueueMembership,
  HallTaskOption,
} from '../../src/hall/core/records/runtime.ts';
import { coveredOption, enabledTaskOptions, isCycleFull } from '../../src/hall/lineup/rules/places.ts';
import { SYSTEM_UID } from '../im/Events.ts';
import type { Service } from '../Service.ts';
import { endAway } from './away.ts';
import { settleHour } from './facts.ts';
import { cycleOf, nextRound, openAways, placesOf, roundAt, standbyOf } from './lookups.ts';
import { iso, type Round } from './rounds.ts';
import { hallRows, type Place } from './rows.ts';
import { hallOf } from './settings.ts';
import { type HallEvent, tellRuntime } from './signals.ts';
import { addTask, dropTask } from './tasks.ts';
import { cycleView } from './views.ts';

/** How long those who sign up count as quick. */
export const SPEED_MS = 10_000;

/**
 * The places of one round: who can have one, moves up and leaves, with the tasks and cards that hang on them. What
 * somebody has to offer or may do is asked elsewhere.
 */
export class PlaceList {
  readonly cycle: HallQueueCycle;
  readonly now: string;
  protected readonly rows;

  /** `uid`: who changes them. */
  constructor(
    protected readonly service: Service,
    readonly uid: string,
    readonly groupNo: string,
    readonly round: Round,
    protected readonly at = service.clock.now(),
  ) {
    this.rows = hallRows(service.store);
    this.now = iso(at);
    this.cycle = cycleView(service.store, uid, round, at);
  }

  /** Somebody who gets a place without signing up, if there is one. */
  give(uid: string, entry: Pick<Entry, 'entry_kind' | 'source_kind' | 'option'>): boolean {
    const { store } = this.service;
    const taken = placesOf(store, this.cycle.cycle_id).filter(({ bought_slot }) => !bought_slot).length;
    if (taken >= this.cycle.max_member_count || this.refusalOf(uid)) return false;
    this.seat({ uid, ...entry });
    this.changed();
    return true;
  }

  /** Sign-up begins: where chance decides who was quick, it does so once the first seconds are over. */
  planDraw(): void {
    const { store, schedule } = this.service;
    const rules = hallOf(store, this.groupNo).repair_queue;
    if (!rules.speed_priority_enabled || !rules.random_speed_pick_enabled) return;
    schedule.plan(this.at + SPEED_MS, 'hall.speed', `${this.groupNo}|${this.round.start}`);
  }

  /** Those who were quick stand right behind the top cards, and owe the task that goes with it. */
  lift(places: Place[]): void {
    const first = this.after(isAhead);
    for (const [index, { membership_id, uid, task_id, task_key, task_value }] of places.entries()) {
      const value = this.speedValue(task_value);
      // All of them fit between two places, in the order in which they were drawn.
      const position = first + index / (2 * places.length);
      const change = {
        source_kind: 'speed',
        position,
        ...this.owing(value, task_key),
        version: this.version(),
      };
      const task = addTask(this.service, uid, this.round, value, task_id);
      this.rows.places.patch(membership_id, { ...change, task_id: task });
    }
    if (places.length) this.changed();
  }

  /** Those who didn't come to serve: places given up, with what hangs on them. */
  leave(id: string, state: string, returnsCard = this.returnsCards()): void {
    const { service, at } = this;
    const place = this.rows.places.get(id)!;
    this.rows.places.patch(id, { state, left_at: at, version: this.version() });
    dropTask(service, place.task_id);
    if (returnsCard) this.returnCard(place);
    this.endAwayFrom(id, 'cancelled');
  }

  /** Nobody is away from a place that isn't theirs any more. */
  protected endAwayFrom(id: string, resolution: string): void {
    const { service, groupNo } = this;
    const away = openAways(service.store, groupNo).find(({ membership_id }) => membership_id === id);
    if (away) endAway(service, away, resolution);
  }

  /** A change of places: those who stand by move up, and everybody hears of it. */
  changed(event?: HallEvent): void {
    this.moveUp();
    this.countUp();
    tellRuntime(this.service, this.groupNo, event ?? { event_type: 'hall.queue.changed', payload: {} });
  }

  /** Puts somebody in: at the place of whoever has to go, at a position of its own, or at the end. */
  protected seat(entry: Entry, out?: HallQueueMembership, position = out?.position ?? LAST): string {
    const { uid, option, value = option?.value ?? '', bought = '', ...rest } = entry;
    if (out) this.displace(out);
    return this.put({
      operator_uid: this.uid,
      card_id: '',
      top_card_type: '',
      weight: 0,
      ...rest,
      uid,
      state: 'eligible',
      position,
      ...this.owing(value, option?.key),
      task_id: value ? addTask(this.service, uid, this.round, value) : '',
      bought_slot: bought,
      standby_at: 0,
    });
  }

  /** The chosen task, and what is owed for the place, which may be more. */
  private owing(task_value: string, chosen?: string) {
    const options = enabledTaskOptions(this.cycle);
    return { task_key: chosen || (coveredOption(options, { task_value })?.key ?? ''), task_value };
  }

  protected put(place: Omit<Place, Given>): string {
    const number = this.service.store.next();
    const membership_id = `place_${number}`;
    this.rows.places.put(membership_id, {
      ...place,
      membership_id,
      membership_no: String(number),
      cycle_id: this.cycle.cycle_id,
      group_no: this.groupNo,
      version: String(number),
      joined_at: this.at,
      left_at: 0,
    });
    return membership_id;
  }

  protected displace({ membership_id }: HallQueueMembership): void {
    if (this.cycle.features.queue_delay_enabled) {
      // Those who stand by have an order of their own: the first to wait is the first to move up.
      const position = (standbyOf(this.service.store, this.cycle.cycle_id).at(-1)?.position ?? 0) + 1;
      const change = { state: 'standby', position, bought_slot: '' as const, standby_at: this.at };
      this.rows.places.patch(membership_id, { ...change, version: this.version() });
    } else this.leave(membership_id, 'replaced');
  }

  /** Free places go to those who stand by, the first in line first. */
  private moveUp(): void {
    const { store } = this.service;
    const { cycle_id, max_member_count, coverage_end_at } = this.cycle;
    if (this.now >= coverage_end_at) return;
    const taken = placesOf(store, cycle_id);
    const free = max_member_count - taken.filter(({ bought_slot }) => !bought_slot).length;
    const waiting = standbyOf(store, cycle_id).slice(0, Math.max(0, free));
    for (const [index, { membership_id }] of waiting.entries()) {
      const position = LAST + index;
      this.rows.places.patch(membership_id, { state: 'eligible', position, version: this.version() });
    }
    placesOf(store, cycle_id).forEach(({ membership_id, position }, index) => {
      if (position !== index + 1) this.rows.places.patch(membership_id, { position: index + 1 });
    });
  }

  /** The position right behind the last one of whom `test` holds, whoever else has come to stand among them. */
  protected after(test: (place: Place) => boolean): number {
    const last = placesOf(this.service.store, this.cycle.cycle_id).findLast(test);
    return (last?.position ?? 0) + 0.5;
  }

  /** Why somebody can't have a place here, however they would come to it; "" when they can. */
  protected refusalOf(uid: string): string {
    if (!this.service.store.isMember(this.groupNo, uid)) return '该成员已不在群聊中';
    if (this.round.occurrence.host_uids.includes(uid)) return '主持人无需排麦';
    if (!this.stands(uid)) return '';
    return uid === this.uid ? '你已在本轮麦序中' : '该成员已在本轮麦序';
  }

  /** Whether somebody is on the list as it stands now: `cycle` shows it as it was. */
  protected stands(uid: string): boolean {
    const { store } = this.service;
    const { cycle_id } = this.cycle;
    return [...placesOf(store, cycle_id), ...standbyOf(store, cycle_id)].some((one) => one.uid === uid);
  }

  protected speedValue(own = ''): string {
    const { speed_priority_task_value: least } = hallOf(this.service.store, this.groupNo).repair_queue;
    return (parseHundredths(own) ?? 0) > (parseHundredths(least) ?? 0) ? own : least;
  }

  private returnsCards(): boolean {
    return this.at < this.round.start && hallOf(this.service.store, this.groupNo).top_card.refund_unused;
  }

  private returnCard({ card_id }: Place): void {
    const { cards } = this.rows;
    if (!card_id || !cards.get(card_id)) return;
    cards.patch(card_id, { status: 'available', used_at: 0, version: this.version() });
  }

  private countUp(): void {
    const cycle = cycleOf(this.service.store, this.round);
    this.rows.cycles.put(cycle.cycle_id, { ...cycle, queue_version: this.version() });
  }

  protected version(): string {
    return String(this.service.store.next());
  }
}

export const isAhead = ({ source_kind }: Place) => ['top_card', 'speed'].includes(source_kind);

/** Behind everybody, until the places are numbered anew. */
const LAST = 1_000_000;

type Given =
  'membership_id' | 'membership_no' | 'cycle_id' | 'group_no' | 'version' | 'joined_at' | 'left_at';

interface Entry extends Partial<Pick<Place, 'card_id' | 'top_card_type' | 'weight'>> {
  uid: string;
  entry_kind: Place['entry_kind'];
  source_kind: string;
  option?: HallTaskOption;
  /** Of its task, when that isn't the option's. */
  value?: string;
  bought?: HallBoughtSlot;
}

/** Takes places away in the rounds that run or collect, and gives those rounds. */
function remove(
  service: Service,
  groupNo: string,
  which: (place: HallQueueMembership) => boolean,
): PlaceList[] {
  const { store, clock } = service;
  const now = clock.now();
  return [roundAt(store, groupNo, now), nextRound(store, groupNo, now)].flatMap((round) => {
    if (!round) return [];
    const list = new PlaceList(service, SYSTEM_UID, groupNo, round);
    const { memberships, standby_memberships } = list.cycle;
    const gone = [...memberships, ...standby_memberships].filter(which);
    for (const { membership_id } of gone) list.leave(membership_id, 'removed');
    return gone.length ? [list] : [];
  });
}

/**
 * Lineup mode is being switched off, or the group disbanded: nobody serves or waits any more, and sign-ups may open anew
 * later. The running hour counts whole for those who are in it, since no clock will settle it.
 */
export function stopHall(service: Service, groupNo: string): void {
  const { store, clock } = service;
  const { cycles } = hallRows(store);
  const running = roundAt(store, groupNo, clock.now());
  if (running) settleHour(service, running);
  for (const { cycle } of remove(service, groupNo, () => true)) {
    cycles.patch(cycle.cycle_id, { opened: false });
  }
}

/** There may be more places than before: they belong to those who already wait. */
export function fillPlaces(service: Service, groupNo: string): void {
  const { store, clock } = service;
  const now = clock.now();
  for (const round of [roundAt(store, groupNo, now), nextRound(store, groupNo, now)]) {
    const list = round && new PlaceList(service, SYSTEM_UID, groupNo, round);
    if (list?.cycle.standby_memberships.length && !isCycleFull(list.cycle)) list.changed();
  }
}

/** Whoever left the group leaves its lineup, too, and others move up. */
export function dropStrangers(service: Service, groupNo: string): void {
  const isStranger = ({ uid }: HallQueueMembership) => !service.store.isMember(groupNo, uid);
  for (const list of remove(service, groupNo, isStranger)) list.changed();
}
