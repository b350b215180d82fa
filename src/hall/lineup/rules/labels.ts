/*
 * Turns the state of rounds, deadlines and places into the Chinese texts that are shown for them.
 * Each function takes the current time as an argument instead of reading a clock, so the same
 * input gives the same label. Times that can't be parsed get a text of their own, and codes
 * without an entry in the lookup tables fall back to a default or to the code itself.
 */
import { formatBeijingTime, formatBeijingTimeRange } from '../../../base/Utils/beijingTime';
import { padTwoDigits } from '../../../base/Utils/timeText';
import type { HallQueueCycle, HallQueueMembership, HallSegment } from '../../core/records/runtime';
import { FINISHED_CYCLE_STATES } from '../../core/runtime/lineup';
import { hallTopCardType } from '../../core/runtime/topCards';

/** How far a round has come. */
export function cycleStageLabel(cycle: HallQueueCycle | null, now: string): string {
  if (!cycle) return '暂无可排轮次';
  // A finished state wins over the clock, even when the times say that the round is still running.
  if (FINISHED_CYCLE_STATES.has(cycle.state.toLowerCase())) return '本轮已结束';
  const { collection_open_at, collection_close_at, coverage_start_at, coverage_end_at } = cycle;
  const times = [now, collection_open_at, collection_close_at, coverage_start_at, coverage_end_at];
  const [at, open, close, start, end] = times.map((time) => Date.parse(time));
  // Without this check a NaN would fail the comparisons below, and an unreadable time could end up
  // as a finished round.
  if ([at, open, close, start, end].some(Number.isNaN)) return '轮次状态待同步';
  if (at < open) return '下一轮 · 等待开放';
  if (at < close) return '正在收集';
  // A missing repair_close_at makes Math.min return NaN, so the comparison fails and the repair
  // stage is skipped. With 20:50 and an end at 22:00, the stage lasts until 20:50.
  if (at < Math.min(Date.parse(cycle.repair_close_at ?? ''), end)) return '补排中';
  if (at < start) return '等待服务';
  return at < end ? '当前排档' : '本轮已结束';
}

/** The hour of a round as "20:00-21:00". */
export function hourRange(
  segment: HallSegment | null | undefined,
  cycle: HallQueueCycle | null | undefined,
  otherwise = '--',
): string {
  if (segment) return formatBeijingTimeRange(segment.planned_start_at, segment.planned_end_at);
  return cycle ? formatBeijingTimeRange(cycle.coverage_start_at, cycle.coverage_end_at) : otherwise;
}

/**
 * Digits count down in the running state alone, where displayText is empty. The other states carry
 * a displayText, with "00" as digits once expired and "--" before that.
 */
export interface Countdown {
  state: 'unavailable' | 'pending' | 'expired' | 'later' | 'running';
  minutes: string;
  seconds: string;
  label: string;
  displayText: string;
}

/**
 * The most that two digits each for minutes and seconds can hold: 99 * 60 + 59.
 */
const LONGEST_COUNTDOWN_S = 5999;

export function deadlineCountdown(
  deadline: string | null | undefined,
  openTime: string | null | undefined,
  now: number,
): Countdown {
  const still = (
    state: Countdown['state'],
    label: string,
    displayText: string,
    digits = '--',
  ): Countdown => ({
    state,
    minutes: digits,
    seconds: digits,
    label,
    displayText,
  });
  const end = Date.parse(deadline ?? '');
  if (Number.isNaN(end) || !Number.isFinite(now)) return still('unavailable', '截止时间待同步', '--');
  if (openTime) {
    const open = Date.parse(openTime);
    if (Number.isNaN(open)) return still('unavailable', '开放时间待同步', '--');
    if (now < open) return still('pending', `尚未开放，将于 ${formatBeijingTime(openTime)} 开放`, '待开放');
  }
  if (now >= end) return still('expired', `已于 ${formatBeijingTime(end)} 截止`, '已截止', '00');
  // Rounding up keeps 00:00 from appearing before the deadline: 0.2 s left still counts as 1.
  // Likewise 5998.2 s becomes 5999 and shows as 99:59.
  const left = Math.ceil((end - now) / 1000);
  if (left > LONGEST_COUNTDOWN_S) {
    // Rounded up as well: 6000 s gives 100 minutes, 6001 s gives 101.
    const minutes = Math.ceil(left / 60);
    return still('later', `距截止仍有 ${minutes} 分钟，将于 ${formatBeijingTime(end)} 截止`, '稍后');
  }
  const [minutes, seconds] = [padTwoDigits(Math.floor(left / 60)), padTwoDigits(left % 60)];
  return { state: 'running', minutes, seconds, label: `${minutes}:${seconds}`, displayText: '' };
}

const sources: Record<string, string> = { fight: '打他', insert: '插队', proxy: '代排', transfer: '转麦序' };

/** How a place was taken. */
export function membershipSourceLabel(membership: HallQueueMembership): string {
  // The order is a ranking: a top card hides a bought slot, and a bought slot hides the source.
  const card = hallTopCardType(membership.top_card_type);
  if (card) return `置顶卡（${card.label}）`;
  if (membership.bought_slot) return `买位（${membership.bought_slot}）`;
  const source = membership.source_kind?.toLowerCase();
  // Looks at own keys only, since a source such as "constructor" would otherwise find a member
  // inherited from Object.
  if (source && Object.hasOwn(sources, source)) return sources[source];
  return membership.entry_kind === 'repair' ? '任务补排' : '任务排麦';
}

const awayReasons: Record<string, string> = {
  source_already_served: '该麦序已开始或完成服务，不能换人',
  source_not_replaceable: '该麦序当前状态不能换人',
  source_not_eligible: '该麦序当前状态不能换人',
  away_not_overdue: '成员尚未离场超时',
  away_resolved: '该离场记录已处理',
  cycle_closed: '本轮麦序已结束',
};

export function awayReplaceReasonText(reason: string): string {
  // An unknown reason is shown as it came; an empty one gets the default text.
  return (Object.hasOwn(awayReasons, reason) ? awayReasons[reason] : reason) || '当前不能更换该成员';
}
