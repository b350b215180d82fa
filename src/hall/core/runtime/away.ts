import { onlyText } from '../../../base/Utils/jsonValues';
import type { HallAwaySession } from '../records/reports';
import type { HallLeaveCapability, HallRuntimeOverview } from '../records/runtime';

/** Where a leave is kept decides how somebody comes back from it. */
export interface HallActiveAway {
  source: 'away' | 'legacy-report';
  session: HallAwaySession;
}

const isOpen = (status: string | undefined): status is 'active' | 'overdue' =>
  status === 'active' || status === 'overdue';

/** The user's own leave, in whichever form the service tells it. */
export function resolveActiveAway(
  overview: HallRuntimeOverview | null | undefined,
): HallActiveAway | undefined {
  const { active_leave: leave, active_away: away, active_report: report, leave_capability } = overview ?? {};
  if (leave && isOpen(leave.status)) {
    const { source, resource_id, status, ...rest } = leave;
    return {
      source: source === 'legacy_report' ? 'legacy-report' : 'away',
      session: {
        ...rest,
        status,
        away_id: resource_id,
        away_no: '',
        reminder_text: leave.reminder_text ?? '',
        overdue_at: leave.overdue_at ?? null,
        returned_at: null,
        resolution: leave.resolution ?? '',
      },
    };
  }
  if (away && isOpen(away.status)) return { source: 'away', session: away };
  if (report?.status !== 'active') return undefined;
  return {
    source: 'legacy-report',
    session: {
      away_id: report.report_id,
      away_no: report.report_no,
      uid: report.uid,
      status: 'active',
      leave_ordinal: 1,
      reminder_text: leave_capability?.reminder_text ?? '',
      started_at: report.reported_at,
      deadline_at: report.deadline_at ?? '',
      overdue_at: null,
      returned_at: report.returned_at ?? null,
      resolution: '',
      version: report.version,
    },
  };
}

/** By the service's clock, which went on since its answer came; whatever the local one shows. */
export function awayRemainingMs(
  deadlineAt: string,
  serverTime: string,
  receivedAt: number | null | undefined,
  now = Date.now(),
): number {
  const elapsed = receivedAt ? Math.max(0, now - receivedAt) : 0;
  return Date.parse(deadlineAt) - Date.parse(serverTime) - elapsed;
}

export function awayRemainingSeconds(...times: Parameters<typeof awayRemainingMs>): number {
  return Math.max(0, Math.ceil(awayRemainingMs(...times) / 1000)) || 0;
}

const LONGEST_WAIT_MS = 2_147_000_000;
const AFTER_DEADLINE_MS = 250;
const LEAST_AGAIN_MS = 1000;

/** How long to wait before asking whether a leave is overdue; nothing when its times can't be read. */
export function overdueCheckDelay(
  deadlineAt: string,
  serverTime: string,
  receivedAt: number | null,
  now = Date.now(),
): number | undefined {
  const left = awayRemainingMs(deadlineAt, serverTime, receivedAt, now);
  if (!Number.isFinite(left)) return undefined;
  // A service that is slow to call it overdue isn't asked again and again.
  const wasLate = Date.parse(deadlineAt) <= Date.parse(serverTime);
  return Math.min(Math.max(wasLate ? LEAST_AGAIN_MS : 0, left + AFTER_DEADLINE_MS), LONGEST_WAIT_MS);
}

const digits = '零一二三四五六七八九';

/** "一" to "九十九", then plain figures. */
export function chineseOrdinal(value: number): string {
  const number = Math.max(1, Math.trunc(value) || 1);
  if (number > 99) return String(number);
  const [tens, units] = [Math.floor(number / 10), number % 10];
  const lead = tens > 1 ? digits[tens] : '';
  return `${tens ? `${lead}十` : ''}${units ? digits[units] : ''}`;
}

const refusals: Record<string, string> = {
  feature_disabled: '当前群聊未开启“离场/返场”，请在“麦序基本设置 → 其他设置”中开启',
  hall_not_running: '当前群聊尚未开始排档，暂时不能离场',
  already_away: '你已离场，请先点击“立即返场”',
  occurrence_host: '主持人不能离场',
  membership_required: '你当前档没有有效麦序，排麦后才能离场',
};

export function awayRefusalText(capability: HallLeaveCapability | null | undefined): string {
  if (!capability) return '离场返场服务正在升级，请稍后重试';
  return refusals[onlyText(capability.disabled_reason)] ?? '当前暂时不能离场，请稍后重试';
}
