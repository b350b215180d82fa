/*
 * Supplies the Chinese texts for decoration categories, entitlements and terms.
 */
import type { DecorationCategory, DecorationItem, DecorationSku } from '../api/records';

export const CATEGORY_LABELS: Record<DecorationCategory, string> = {
  normal_queue: '普通排',
  task_queue: '任务排',
  away_report: '报备离场',
  return_reminder: '提醒麦上',
  chat_bubble: '聊天气泡',
  chat_background: '聊天背景',
  replace_effect: '顶人特效',
};

const DAY = 86_400_000;

/** How the account's right to an item stands. */
export function decorationEntitlementLabel({ entitlement }: DecorationItem, now = Date.now()): string {
  // The state given by the service goes before any date.
  if (entitlement?.state === 'revoked') return '权益已撤销';
  if (entitlement?.state === 'expired') return '已过期';
  // An item without any entitlement gets this text too.
  if (!entitlement?.expires_at) return '永久有效';
  // Rounds up: 25 hours left reads as 2 days, one minute as 1, and exactly none as expired.
  const days = Math.ceil((Date.parse(entitlement.expires_at) - now) / DAY);
  if (Number.isNaN(days)) return '到期时间待更新';
  return days > 0 ? `剩余${days}天` : '已过期';
}

export const termLabel = ({ kind, duration_days }: DecorationSku): string =>
  kind === 'permanent' ? '永久' : `有效期${duration_days}天`;
