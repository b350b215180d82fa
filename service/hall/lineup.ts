/*
 * Decides and carries out what one member asks for in one round's queue: signing up, inserting,
 * displacing somebody, buying a slot, playing a card, upgrading, leaving, handing over or
 * clearing. Each request is measured against the current cycle by the window and place rules, and
 * a closed window or a lacking right is thrown as a refusal before the first row is written. What
 * passes is written through the inherited list operations, and `changed` then closes the request,
 * directly or by way of `taken`. A caller holding an older view goes through the version checks
 * first, since the changing methods don't compare versions themselves.
 */
import { parseHundredths } from '../../src/base/Utils/hundredths.ts';
import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import type {
  HallPlaceOutcome,
  HallQueueMembership,
  HallTaskOption,
} from '../../src/hall/core/records/runtime.ts';
import { buySlotLabel } from '../../src/hall/core/runtime/lineup.ts';
import {
  boughtSlotRefusal,
  displacingTier,
  enabledTaskOptions,
  isCycleFull,
  NOBODY_GIVES_WAY,
  upgradeOptions,
  weakestPlace,
} from '../../src/hall/lineup/rules/places.ts';
import {
  isLateRepair,
  type JoinKind,
  type LineupCheck,
  lineupCancelWindow,
  lineupInsertWindow,
  lineupJoinWindow,
  lineupTransferWindow,
  taskChangeWindow,
} from '../../src/hall/lineup/rules/windows.ts';
import { Refusal } from '../http/Refusal.ts';
import { expectVersion } from '../http/versions.ts';
import type { Service } from '../Service.ts';
import { denied, hallMember, invalid } from './access.ts';
import { cycleOf, roundsIn } from './lookups.ts';
import { isAhead, PlaceList } from './PlaceList.ts';
import { DAY, type Round } from './rounds.ts';
import type { Away, Place } from './rows.ts';
import { hallOf } from './settings.ts';
import { type HallEvent, publicEvent, tellRuntime } from './signals.ts';
import { addTask, tasksChanged } from './tasks.ts';

/**
 * Shared by the refusals for an ended round, an outdated list and a place that is gone, so a
 * client can treat them all as a cue to reload.
 */
const CONFLICT = HallErrorCode.runtimeConflict;

type TakingEvent =
  'hall.queue.changed' | 'hall.queue-cycle.membership.fought' | 'hall.queue-cycle.membership.bought-slot';

/** What somebody asks for in a round, and whether the rules and their rights allow it. */
export class Lineup extends PlaceList {
  /**
   * The round is resolved before `super` because the base class needs the round itself, while a
   * request may bring just its cycle id. An id that matches no current round ends in a 409.
   */
  constructor(service: Service, uid: string, groupNo: string, round: Round | string, at?: number) {
    const found = typeof round === 'string' ? findRound(service, groupNo, round) : round;
    if (!found) throw new Refusal('排麦轮次已结束，请刷新后重试', 409, { code: CONFLICT });
    super(service, uid, groupNo, found, at);
  }

  /** Refuses what was decided over an older list. */
  expect(version: unknown): this {
    expectVersion({ version: this.cycle.queue_version }, version, CONFLICT);
    return this;
  }

  /** As `expect`, for a sign-up: a free place is there for whoever comes, however many came in the same moment. */
  expectRoom(version: unknown): this {
    // Once the list is full, a sign-up pushes somebody out, so there the caller must have seen the
    // latest list.
    return isCycleFull(this.cycle) ? this.expect(version) : this;
  }

  /** A place of the list, as the request names it. */
  place(id: string, version: unknown): HallQueueMembership {
    // Standby places count as part of the list here. The version compared is the place's own, not
    // the queue's as in `expect`.
    const { memberships, standby_memberships } = this.cycle;
    const found = [...memberships, ...standby_memberships].find(({ membership_id }) => membership_id === id);
    if (!found) throw new Refusal('该麦序已不在名单中，请刷新后重试', 409, { code: CONFLICT });
    expectVersion(found, version, CONFLICT);
    return found;
  }

  // Taking a place

  join(kind: JoinKind, taskValue: string, targetUID: string): Place {
    // An empty target means the caller signs up in person; naming oneself comes to the same and
    // isn't treated as a proxy.
    const uid = targetUID || this.uid;
    const proxy = uid !== this.uid;
    this.mayEnter(uid, proxy);
    open(lineupJoinWindow(this.cycle, this.now, kind));
    const option = kind === 'task' ? this.optionOfValue(taskValue) : undefined;
    // This picks who gives way without writing anything. The choice reaches the list when `seat`
    // gets it below.
    const out = this.makeRoom(uid, option);
    const source = proxy ? 'proxy' : '';
    // A late repair takes the cycle's late-repair value in place of a task's own. It can't meet
    // `speed`, which leaves repairs out.
    const owed = kind === 'repair' && isLateRepair(this.cycle, this.now);
    // Has to be settled before `seat`, because `isQuick` counts the speed places already in the
    // list and would otherwise count this one too.
    const speed = !proxy && kind !== 'repair' && this.isQuick();
    const value = speed
      ? this.speedValue(option?.value)
      : owed
        ? this.cycle.late_repair_task_value
        : undefined;
    const entry = { uid, entry_kind: kind, source_kind: speed ? 'speed' : source, option, value };
    // A speed entry is given a position behind those `isAhead` picks out; for the others the
    // position is left to `seat`.
    const id = this.seat(entry, out, speed ? this.after(isAhead) : undefined);
    this.changed();
    return this.rows.places.get(id)!;
  }

  /** Jumps the queue once sign-up has closed. */
  insert(taskKey: string, targetUID: string, target?: HallQueueMembership) {
    const uid = targetUID || this.uid;
    const proxy = uid !== this.uid;
    const window = lineupInsertWindow(this.cycle, this.now);
    // Thrown here rather than through `open`, so that the refusal also carries a code telling
    // which condition closed the window.
    if (!window.open) throw invalid(window.reason, this.insertReason());
    // Comes ahead of `mayEnter`, whose refusals are thrown without a code, so that this case can
    // be told apart.
    if (this.stands(uid)) throw invalid('该成员已在本轮麦序', 'target_already_queued');
    this.mayEnter(uid, proxy);
    const option = this.option(taskKey);
    let out: HallQueueMembership | undefined;
    // With room left, neither the value threshold nor the named target plays a part. In a full
    // list the order of checks picks the message: first whether anybody could give way to any task
    // at all, then whether the value is enough, and last whether the tier beats the place in
    // question.
    if (isCycleFull(this.cycle)) {
      if (!this.weakest(uid, Number.POSITIVE_INFINITY)) throw invalid(NOBODY_GIVES_WAY);
      // A value that can't be read counts as zero, so it passes just when the threshold is zero as
      // well.
      if ((parseHundredths(option.value) ?? 0) < this.leastInsertion()) {
        throw invalid('任务分值未达到插队门槛', 'insert_below_min_task_value');
      }
      out = this.weakest(uid, option.sort_order, target);
      if (!out) throw invalid('任务档位需高于当前麦序', 'insert_priority_not_higher');
    }
    this.seat({ uid, entry_kind: 'task', source_kind: 'insert', option }, out);
    return this.taken('hall.queue.changed', uid, out);
  }

  /** Takes the place of somebody with a weaker task; with places left it's an ordinary sign-up. */
  fight(target: HallQueueMembership, taskKey: string) {
    const { cycle, uid } = this;
    if (!cycle.features.fight_enabled) throw invalid('当前群未开启打指定人');
    if (!cycle.permissions.can_fight || target.uid === uid) throw denied('你不能使用打他');
    this.mayEnter(uid, false);
    open(lineupJoinWindow(cycle, this.now, 'task'));
    const option = this.option(taskKey);
    const full = isCycleFull(cycle);
    // In a list with room the target keeps the place: nobody is displaced, the source stays blank
    // and the outcome is `joined`, though the event is still the fought one.
    const out = full ? this.weakest(uid, option.sort_order, target) : undefined;
    if (full && !out) throw invalid('所选任务没有高于对方，请重新选择');
    this.seat({ uid, entry_kind: 'task', source_kind: full ? 'fight' : '', option }, out);
    return this.taken('hall.queue-cycle.membership.fought', uid, out);
  }

  /** One place each on top of the regular ones. A stronger task takes it over. */
  buy(slot: string, taskKey: string, targetUID: string) {
    const { cycle } = this;
    const uid = targetUID || this.uid;
    this.mayEnter(uid, uid !== this.uid);
    open(lineupJoinWindow(cycle, this.now, 'task'));
    const rule = cycle.features.bought_slots?.find((one) => one.slot === slot);
    if (!rule) throw invalid(`当前不可${buySlotLabel(slot)}`);
    const option = this.option(taskKey);
    const reason = boughtSlotRefusal(rule, option.value, this.now);
    if (reason) throw invalid(reason);
    // A slot can be taken while the regular list still has room, so giving way depends on there
    // being a holder and not on `isCycleFull`.
    const holder = cycle.memberships.find(({ bought_slot }) => bought_slot === slot);
    // Among those who want this place, its holder is protected as anybody is in a full list.
    const out = holder && this.weakest(uid, option.sort_order, { ...holder, bought_slot: '' });
    if (holder && !out) throw invalid('该位置已被买下，所选任务不能顶替');
    this.seat({ uid, entry_kind: 'task', source_kind: 'buy', option, bought: rule.slot }, out);
    return this.taken('hall.queue-cycle.membership.bought-slot', uid, out);
  }

  /** A top card lifts its owner, or brings them in. */
  playCard(card: { card_id: string; kind: string; weight: number }): void {
    const { uid, cycle } = this;
    const { memberships, standby_memberships } = cycle;
    const own = [...memberships, ...standby_memberships].find((one) => one.uid === uid);
    if (!own) this.mayEnter(uid, false);
    // Somebody already eligible moves within the list and costs nobody a place. A newcomer or a
    // standby member adds one, so in a full list somebody has to leave.
    const crowded = own?.state !== 'eligible' && isCycleFull(cycle);
    const out = crowded ? this.weakest(uid, Number.POSITIVE_INFINITY) : undefined;
    if (crowded && !out) throw invalid('本轮麦序已满，置顶卡暂时不能使用');
    // Equal weights keep the earlier card in front: with cards of 30, 20 and 10 in the list, a new
    // 20 goes behind the 30 and the 20. The player's own earlier card is left out so that it can't
    // hold them back.
    const position = this.after(
      (place) => place.uid !== uid && place.source_kind === 'top_card' && place.weight >= card.weight,
    );
    const { card_id, kind: top_card_type, weight } = card;
    const facts = { card_id, top_card_type, weight, source_kind: 'top_card' };
    // An existing place keeps its row, and with it its task. As `seat` isn't called on this path,
    // whoever gives way has to be displaced separately, and setting `eligible` is what brings a
    // standby member in.
    if (own) {
      if (out) this.displace(out);
      const change = { ...facts, state: 'eligible', position, version: this.version() };
      this.rows.places.patch(own.membership_id, change);
    } else this.seat({ uid, entry_kind: 'normal', ...facts }, out, position);
    this.changed();
  }

  // Changing and leaving a place

  upgrade(place: HallQueueMembership, taskKey: string): void {
    if (place.uid !== this.uid) throw denied('只能提高自己的任务档位');
    const fixed = place.entry_kind === 'fixed' || place.source_kind === 'top_card' || place.is_serving;
    if (fixed || place.state !== 'eligible') throw invalid('当前麦序不能升任务');
    if (place.away) throw invalid('离场未处理，暂时不能升任务');
    open(taskChangeWindow(this.cycle, this.now));
    // Searching the permitted upgrades alone means a disabled task, an unknown key and a tier that
    // isn't higher all get the same refusal.
    const option = upgradeOptions(place, enabledTaskOptions(this.cycle)).find(({ key }) => key === taskKey);
    if (!option) throw invalid('任务必须严格高于当前档位');
    const { key: task_key, value: task_value } = option;
    // The task is added before the place is patched because the patch stores its id. The position
    // isn't part of the patch.
    const task_id = addTask(this.service, place.uid, this.round, option.value, place.task?.task_id);
    const change = { task_key, task_value, task_id, entry_kind: 'task' as const };
    this.rows.places.patch(place.membership_id, { ...change, version: this.version() });
    this.changed();
  }

  cancel(place: HallQueueMembership): void {
    const { can_manage_queue } = this.cycle.permissions;
    const another = place.uid !== this.uid;
    // These two refusals come before the question of rights, so they bind managers as well.
    if (place.is_serving) throw invalid('成员正在服务，当前服务时段内不能再取消');
    if (place.source_kind === 'top_card') throw invalid('置顶卡麦序不能自行取消');
    if (another && !can_manage_queue) throw denied('你没有取消该麦序的权限');
    open(lineupCancelWindow(this.cycle, place, this.now, another));
    this.leave(place.membership_id, 'cancelled');
    this.changed();
  }

  /** The place and its task go to somebody else together. */
  transfer(place: HallQueueMembership, targetUID: string, away?: Away): void {
    const { cycle, uid, groupNo, service } = this;
    const manages = cycle.permissions.can_manage_queue;
    // `away` serves as a yes or no: given, this is a manager replacing somebody who is overdue,
    // and the transfer window isn't consulted; left out, it is an ordinary handover within that
    // window.
    if (!manages && (away || place.uid !== uid)) throw denied('你没有转移该麦序的权限');
    if (!manages && place.entry_kind === 'fixed') throw invalid('固定档成员不能自行转麦序');
    if (!manages && !hallOf(service.store, groupNo).other.queue_transfer_enabled) {
      throw invalid('当前群未开启转麦序');
    }
    if (!away) open(lineupTransferWindow(cycle, this.now));
    else if (place.away?.status !== 'overdue') throw invalid('该成员未离场超时，不能换人');
    this.mayHold(targetUID);
    // Read before the old place is closed, because the new place is built from this row and must
    // not take over the closed state.
    const before = this.rows.places.get(place.membership_id)!;
    this.rows.places.patch(before.membership_id, {
      state: away ? 'replaced' : 'transferred',
      left_at: this.at,
      version: this.version(),
    });
    this.endAwayFrom(before.membership_id, 'replaced');
    // The task keeps its id and changes its owner, so the new place can go on pointing to it. Both
    // members' tasks have changed, hence two notices.
    if (before.task_id) {
      this.rows.tasks.patch(before.task_id, { uid: targetUID, version: this.version() });
      for (const one of [before.uid, targetUID]) tasksChanged(service, groupNo, one);
    }
    this.put({
      ...before,
      uid: targetUID,
      operator_uid: uid,
      source_kind: 'transfer',
      // A card stays with whoever played it, and the place keeps its height.
      card_id: '',
      top_card_type: '',
      weight: 0,
    });
    const event: HallEvent | undefined = away && {
      event_type: 'hall.away.membership_replaced',
      payload: publicEvent(service, 'replace_effect', uid, targetUID),
    };
    this.changed(event);
  }

  clear(): void {
    this.empty();
    this.changed();
  }

  /** Empties the list and opens sign-up from now on for as long as it would have been open. */
  requeue(): void {
    const { cycle, at } = this;
    if (!['collecting', 'locked'].includes(cycle.state)) throw invalid('当前轮次不在可重开排麦阶段');
    // With an opening at 10:00 and a call at 10:05 the shift is five minutes, so a repair close of
    // 10:55 becomes 11:00. That still fits a round ending at 11:00, as only going past the end is
    // refused. Before the opening the shift is zero.
    const shift = Math.max(0, at - Date.parse(cycle.collection_open_at));
    if (Date.parse(cycle.repair_close_at!) + shift > this.round.end) throw invalid('顺延后将超出当前档期');
    // The right to clear is checked in here, and an empty list is refused, so reopening needs
    // somebody in the list.
    this.empty();
    const before = cycleOf(this.service.store, this.round);
    // Added to the shift already stored, so reopening more than once accumulates.
    this.rows.cycles.put(before.cycle_id, { ...before, shift: before.shift + shift });
    this.planDraw();
    this.changed();
  }

  /** Calls those on the list to the hall, and gives how many. */
  remind(ids: string[], all: boolean): number {
    if (!this.cycle.permissions.can_manage_queue) throw denied('当前账号没有提醒上麦的权限');
    const { memberships, standby_memberships } = this.cycle;
    // `all` means the regular list without standby, and `ids` is then ignored. Named ids may be on
    // standby too; ids no longer in the list drop out, so three ids with one gone give 2.
    const targets = (all ? memberships : [...memberships, ...standby_memberships]).filter(
      ({ membership_id }) => all || ids.includes(membership_id),
    );
    if (!targets.length) throw invalid('没有可提醒的成员');
    const { report_reminder_text: reminder_text } = hallOf(this.service.store, this.groupNo).other;
    const payload = {
      group_no: this.groupNo,
      reminder_text,
      targets: targets.map(({ uid }) => ({ uid })),
      ...publicEvent(this.service, 'return_reminder', this.uid, targets[0]!.uid),
    };
    tellRuntime(this.service, this.groupNo, { event_type: 'hall.queue.reminder.requested', payload });
    return targets.length;
  }

  private mayEnter(uid: string, proxy: boolean): void {
    const { can_queue_self, can_manage_queue } = this.cycle.permissions;
    // A manager without the right to queue can still enter others, though not themselves. Somebody
    // with just that right may enter others when the hall's substitution setting is on.
    if (!can_queue_self && !(proxy && can_manage_queue)) {
      throw denied(proxy ? '你没有代排权限' : '你没有排麦权限');
    }
    const { substitution_enabled } = hallOf(this.service.store, this.groupNo).other;
    if (proxy && !can_manage_queue && !substitution_enabled) throw invalid('设置中未开启代排');
    this.mayHold(uid);
  }

  /**
   * Two people are involved: the membership lookup is for the caller, the refusal for whoever is
   * to hold the place.
   */
  private mayHold(uid: string): void {
    hallMember(this.service.store, this.uid, this.groupNo);
    const refusal = this.refusalOf(uid);
    if (refusal) throw invalid(refusal);
  }

  private option(key: string): HallTaskOption {
    const option = enabledTaskOptions(this.cycle).find((one) => one.key === key);
    if (!option) throw invalid('任务规则已更新，请重新选择任务');
    return option;
  }

  private optionOfValue(value: string): HallTaskOption {
    const hundredths = parseHundredths(value);
    const options = enabledTaskOptions(this.cycle);
    // Compared as hundredths, so two spellings of one amount match. The leading check keeps an
    // unreadable value from matching an option that is unreadable too, and it also rules out zero.
    const option = options.find((one) => hundredths && parseHundredths(one.value) === hundredths);
    if (!option) throw invalid('请选择任务分值');
    return option;
  }

  /** Whom a sign-up takes the place of; nobody while there is room. */
  private makeRoom(uid: string, option?: HallTaskOption): HallQueueMembership | undefined {
    // A sign-up without a task has no tier to displace anybody with, so a full list refuses it.
    if (!isCycleFull(this.cycle)) return undefined;
    const tier = option && displacingTier(enabledTaskOptions(this.cycle), option.value);
    const out = tier === undefined ? undefined : this.weakest(uid, tier);
    if (out) return out;
    throw invalid(option ? '本轮麦序已满，且没有任务档位低于所选档位的成员可顶替' : '本轮麦序已满');
  }

  private weakest(uid: string, tier: number, target?: HallQueueMembership): HallQueueMembership | undefined {
    const hosts = this.round.occurrence.host_uids.map((host) => ({ uid: host }));
    // A given target becomes the sole candidate, so the same rules answer whether that one place
    // may be taken. Otherwise the regular places are the candidates, without standby.
    return weakestPlace(target ? [target] : this.cycle.memberships, tier, { uid, hosts });
  }

  /** What an insertion into a full list must offer at least. */
  private leastInsertion(): number {
    const { insert_type, insert_min_value, task_value } = hallOf(
      this.service.store,
      this.groupNo,
    ).publish_insert;
    const floor = parseHundredths(insert_min_value) ?? 0;
    // Places without a readable value drop out here. If none is left, the floor alone applies, as
    // the minimum of nothing would be infinity.
    const values = this.cycle.memberships.flatMap((place) => parseHundredths(place.task_value) ?? []);
    if (!values.length) return floor;
    // For places worth 5.00 and 8.00 these are 500 and 800: doubling the lowest gives 1000, and
    // adding a `task_value` of 1.00 gives 600. A floor of 7.00 would raise that 600 to 700.
    const lowest = Math.min(...values);
    const least = {
      none: 0,
      min_task_value: lowest,
      max_task_value: Math.max(...values),
      double_min_task_value: 2 * lowest,
      min_task_plus_task_value: lowest + (parseHundredths(task_value) ?? 0),
    }[insert_type];
    return Math.max(floor, least);
  }

  private insertReason(): string {
    const { insert_enabled, insert_deadline_at, collection_close_at } = this.cycle;
    // The first match wins, so a disabled insertion is reported as such whatever the time. The
    // last code covers everything from the moment sign-up closes.
    if (!insert_enabled) return 'insert_disabled';
    if (!insert_deadline_at) return 'insert_rule_unavailable';
    return this.now < collection_close_at ? 'collection_still_open' : 'insert_deadline_passed';
  }

  private isQuick(): boolean {
    const rules = hallOf(this.service.store, this.groupNo).repair_queue;
    if (!rules.speed_priority_enabled || rules.random_speed_pick_enabled) return false;
    // Counts regular places before the newcomer is seated: with a limit of 3, two speed places
    // leave room for one more and three don't.
    const quick = this.cycle.memberships.filter(({ source_kind }) => source_kind === 'speed').length;
    return quick < rules.speed_priority_count;
  }

  /** Tells of a place that was taken, and of whom it was taken from. */
  private taken(
    event_type: TakingEvent,
    uid: string,
    out: HallQueueMembership | undefined,
  ): HallPlaceOutcome {
    const outcome = out ? 'replaced' : 'joined';
    const effect = out && publicEvent(this.service, 'replace_effect', this.uid, uid);
    this.changed({ event_type, payload: { outcome, ...effect } });
    // Looked up after the change, so the result shows the displaced place as it was, with just its
    // state brought up to date.
    const place = out && this.rows.places.get(out.membership_id)!;
    return { outcome, target_membership: place ? { ...out, state: place.state } : null };
  }

  /**
   * Leaves `changed` to the caller, since `requeue` still has to store the new shift first. One
   * member being served blocks the clearing for everybody.
   */
  private empty(): void {
    const { memberships, standby_memberships, permissions } = this.cycle;
    const all = [...memberships, ...standby_memberships];
    if (!permissions.can_manage_queue) throw denied('你没有清空麦序的权限');
    if (all.some(({ is_serving }) => is_serving)) throw invalid('存在正在服务的成员');
    if (!all.length) throw invalid('当前麦序为空');
    // Whoever played a card had no part in this, whatever the hall does with unused ones.
    for (const { membership_id } of all) this.leave(membership_id, 'cancelled', true);
  }
}

function open({ open, reason }: LineupCheck): void {
  if (!open) throw invalid(reason);
}

function findRound({ store, clock }: Service, groupNo: string, cycleID: string): Round | undefined {
  // Searches from the present moment to two days ahead, by the service's clock and not by an `at`
  // given to the constructor.
  const now = clock.now();
  return roundsIn(store, groupNo, now, now + 2 * DAY).find(({ cycle_id }) => cycle_id === cycleID);
}
