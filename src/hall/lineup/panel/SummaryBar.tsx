/*
 * Draws the one-line summary that also folds the panel out and in. summaryOf gathers all texts
 * from the model in one pass, with statusOf and hourOf supplying two of them, and the button
 * merely lays them out. The summary part of the scene gives the round, the hour and the hosts,
 * while the status also looks at the booking.
 */
import { Icon } from '../../../base/Components/Look/Icon';
import { useModel } from '../../../base/Service/useModel';
import { plannedSlotAt } from '../../core/runtime/bindings';
import { hourRange } from '../rules/labels';
import type { LineupProps } from './LineupPanel';
import type { LineupVM } from './LineupVM';

/** Who hosts, at what hour, and how many are there. */
export function SummaryBar({ vm }: LineupProps) {
  const { expanded, status, isStatusSeen, hosts, hour, count } = useModel(vm, summaryOf);
  return (
    <button
      type="button"
      className="zr-hall-lineup-summary"
      aria-expanded={expanded}
      onClick={() => vm.setMode(expanded ? 'compact' : 'expanded')}
    >
      <Icon name="bell" size={16} />
      <span className={isStatusSeen ? 'zr-hall-lineup-status' : 'zr-visually-hidden'}>{status}</span>
      <strong title={hosts}>{hosts}</strong>
      {hour && <span className="zr-hall-lineup-hour">{hour}</span>}
      <span className="zr-hall-lineup-count">{count}</span>
      <Icon name={expanded ? 'up' : 'down'} size={14} />
    </button>
  );
}

/**
 * Each text has a fallback, so the bar can be drawn with no round at all: the hosts and the hour
 * then become empty unless the round is being served or a segment is known, and the count says why
 * there is none.
 */
function summaryOf(vm: LineupVM) {
  const { isServing, summary } = vm.scene;
  const { cycle, segment, hosts, members } = summary;
  const status = statusOf(vm);
  const names = hosts.map(({ display_name, uid }) => display_name || uid).join(' / ') || '主持人待设置';
  // Each bought place occupied by a member widens the round by one. With a limit of 8 and 9
  // members, 2 of them in bought places, the count reads 当前9/10.
  const capacity = (cycle?.max_member_count ?? 0) + members.filter(({ bought_slot }) => bought_slot).length;
  const count = cycle ? `当前${members.length}/${capacity}` : isServing ? '麦序未生成' : '未安排档期';
  return {
    expanded: vm.mode === 'expanded',
    status,
    isStatusSeen: status === '状态同步失败' || status === '暂无排档',
    hosts: isServing || cycle ? names : '',
    hour: segment || cycle ? hourOf(vm) : '',
    count,
  };
}

/**
 * A failed sync comes first, since the other states might rest on old data. Two of the four
 * results, the failure and the lack of a booking, are drawn visibly by summaryOf; the others are
 * there for screen readers.
 */
function statusOf({ syncError, scene }: LineupVM): string {
  if (syncError) return '状态同步失败';
  if (scene.isServing) return '当前排档';
  return scene.booking.cycle ? '等待服务' : '暂无排档';
}

/** Older services tell the number of the hour only. */
function hourOf({ scene, overviews }: LineupVM): string {
  // A segment takes precedence and goes straight to hourRange. The number of the hour is tried
  // only without one, and needs a gear in which plannedSlotAt finds a slot at the server's time;
  // if it finds none, hourRange gets the round alone.
  const { segment, cycle } = scene.summary;
  const { current_gear: gear, server_time = '' } = overviews.getState().overview ?? {};
  const slot =
    !segment && gear && plannedSlotAt(gear.slots, gear.planned_start_at, gear.planned_end_at, server_time);
  return slot ? `第 ${slot.number} 档` : hourRange(segment, cycle);
}
