import { HallApiError } from '../../core/api/HallApiError';
import { HallErrorCode } from '../../core/records/common';

export function benefitRuleErrorText(failure: unknown): string {
  const { status, msg } = HallApiError.from(failure);
  return status === 409 ? '规则已在其他设备更新，请刷新后重试' : msg || '福利规则请求失败';
}

const sourceTexts: Record<string, string> = {
  [HallErrorCode.ruleSourceConflict]: '来源规则已更新，请重新预览后再使用',
  [HallErrorCode.ruleSourceUnavailable]: '所选来源已下架、删除或无权访问，请重新选择',
  [HallErrorCode.ruleTargetConflict]: '当前厅规则已更新，请确认最新规则后重试',
};

export function benefitSourceErrorText(failure: unknown): string {
  const { code, msg } = HallApiError.from(failure);
  if (code === HallErrorCode.validationFailed) return msg || '来源规则尚未就绪，请补齐有效整小时来源后再套用';
  return sourceTexts[code] ?? benefitRuleErrorText(failure);
}
