import { dateFormat } from '../../base/Utils/timeText';
import type { RechargeChannel } from './records';

export const WALLET_CHANNEL_LABELS: Record<RechargeChannel, string> = { wechat: '微信', alipay: '支付宝' };

const billEntryLabels = new Map([
  ['recharge', '充值'],
  ['consume', '消费'],
  ['refund', '退款'],
  ['adjust', '调整'],
]);

/** Types that are new to this page are shown as they come. */
export const billEntryLabel = (type: string): string => billEntryLabels.get(type) ?? type;

export function formatBillDate(text: string): string {
  const date = new Date(text);
  return Number.isNaN(date.getTime()) ? text : dateFormat(date, 'yyyy-MM-dd');
}
