import { HallApiError, hallRequestErrorText } from '../../core/api/HallApiError';
import { HallErrorCode } from '../../core/records/common';

/** Somebody else has saved rules since these were read. */
export function isOvertaken(failure: unknown): boolean {
  const { status, isOutcomeOpen } = HallApiError.from(failure);
  return status === 409 && !isOutcomeOpen;
}

export function benefitRuleErrorText(failure: unknown): string {
  const { msg } = HallApiError.from(failure);
  return isOvertaken(failure) ? '规则已在其他设备更新，请刷新后重试' : msg || '福利规则请求失败';
}

/** While what was written is still open in the editor. */
export const overtakenTexts = {
  '': '规则已在其他设备更新，你填写的内容已保留，请再次确认',
  changed: '这条规则刚被其他管理员修改，再次确认将覆盖',
  deleted: '这条规则刚被其他管理员删除，再次确认将重新添加',
};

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

/** Of a write that nobody answered, only the line is known to have failed: it may have been carried out. */
export function ruleWriteErrorText(failure: unknown, textOf = benefitRuleErrorText): string {
  return HallApiError.from(failure).isUnanswered ? hallRequestErrorText(failure) : textOf(failure);
}
