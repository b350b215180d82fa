import { parseHundredths } from '../../../base/Utils/hundredths';
import type {
  HallBoughtSlotRule,
  HallQueueCycle,
  HallQueueMembership,
  HallTaskOption,
} from '../../core/records/runtime';
import { activeMemberships, buySlotLabel, formatTaskValueText } from '../../core/runtime/lineup';

/** Who may take whose place: rules that page and service share. */

/** The task values to choose from, the weakest first. */
export function enabledTaskOptions(
  cycle: Pick<HallQueueCycle, 'task_options'> | null | undefined,
): HallTaskOption[] {
  return (cycle?.task_options ?? [])
    .filter(({ enabled }) => enabled)
    .sort((a, b) => a.sort_order - b.sort_order);
}

/** How many regular places are left: bought ones come on top of them. */
export function freePlaces(
  cycle: HallQueueCycle,
  memberships: HallQueueMembership[] = activeMemberships(cycle),
): number {
  const taken = memberships.filter(({ bought_slot }) => !bought_slot).length;
  return Math.max(0, cycle.max_member_count - taken);
}

export function isCycleFull(cycle: HallQueueCycle, memberships?: HallQueueMembership[]): boolean {
  return !freePlaces(cycle, memberships);
}

/** The tier of a task value; without one the highest that can be chosen, and -1 when there is none. */
export function displacingTier(options: HallTaskOption[], taskValue: string | undefined): number {
  const value = parseHundredths(taskValue ?? '');
  const option = options.find((one) => value !== null && parseHundredths(one.value) === value);
  return (option ?? options.at(-1))?.sort_order ?? -1;
}

/** Told to whoever wants to jump the queue. */
export const NOBODY_GIVES_WAY = '本轮麦序已满，没有可顶替的成员';

/** Who takes a place, and whose the round is. */
export interface Displacer {
  uid: string;
  hosts: { uid: string }[];
}

/** Whether nobody can take the place in a full round, whatever they offer. */
export function isKept(place: HallQueueMembership, { uid, hosts }: Displacer): boolean {
  return (
    place.uid === uid ||
    hosts.some((host) => host.uid === place.uid) ||
    place.state.toLowerCase() !== 'eligible' ||
    place.entry_kind.toLowerCase() === 'fixed' ||
    place.source_kind.toLowerCase() === 'top_card' ||
    !!place.bought_slot ||
    !!place.top_card_type ||
    place.is_serving ||
    !!place.away?.status
  );
}

/** Whether somebody who signs up with a task of this tier may take the place in a full round. */
export function canBeDisplaced(place: HallQueueMembership, tier: number, who: Displacer): boolean {
  if (isKept(place, who)) return false;
  if (typeof place.task_priority === 'number') return place.task_priority < tier;
  return !place.task_key && !place.task_value && tier > -1;
}

/** Whose place goes to somebody who signs up with this tier: the weakest, and among equals the last. */
export function weakestPlace(
  places: HallQueueMembership[],
  tier: number,
  who: Displacer,
): HallQueueMembership | undefined {
  return places
    .filter((place) => canBeDisplaced(place, tier, who))
    .sort((a, b) => (a.task_priority ?? -1) - (b.task_priority ?? -1) || b.position - a.position)[0];
}

/** The options that are stronger than the task of a place. */
export function optionsAbove(
  { task_priority, task_key, task_value }: HallQueueMembership,
  options: HallTaskOption[],
): HallTaskOption[] {
  if (typeof task_priority === 'number') {
    return options.filter(({ sort_order }) => sort_order > task_priority);
  }
  return task_key || task_value ? [] : options;
}

/** Why this task doesn't buy the place; "" when it does. */
export function boughtSlotRefusal(
  { slot, min_value, deadline_at }: HallBoughtSlotRule,
  value: string,
  now: string,
): string {
  const [least, offered] = [parseHundredths(min_value), parseHundredths(value)];
  if (least === null || offered === null) return '任务分值无法比较，请刷新后重试';
  if (offered < least) return `所选任务分值低于${buySlotLabel(slot)}最低值 ${formatTaskValueText(min_value)}`;
  const [deadline, at] = [Date.parse(deadline_at), Date.parse(now)];
  if (Number.isNaN(deadline) || Number.isNaN(at)) return '买位截止时间无法解析，请刷新后重试';
  return at > deadline ? `已过${buySlotLabel(slot)}截止时间` : '';
}

/** The tasks to which a place can be raised: stronger ones, for more than what is owed already. */
export function upgradeOptions(place: HallQueueMembership, options: HallTaskOption[]): HallTaskOption[] {
  const owed = parseHundredths(place.task_value) ?? 0;
  return optionsAbove(place, options).filter(({ value }) => (parseHundredths(value) ?? 0) > owed);
}

/**
 * How strong its task makes a place: as the chosen option while the list has it, else as the best one that it covers.
 */
export function coveredOption(
  options: HallTaskOption[],
  { task_key, task_value = '' }: Pick<HallQueueMembership, 'task_key' | 'task_value'>,
): HallTaskOption | undefined {
  const chosen = options.find(({ key, value }) => key === task_key && value === task_value);
  if (chosen) return chosen;
  const owed = parseHundredths(task_value) ?? 0;
  return options.findLast((option) => (parseHundredths(option.value) ?? 0) <= owed);
}
