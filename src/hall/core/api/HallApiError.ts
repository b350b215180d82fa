import { responseOf } from '../../../base/Utils/Failure';
import { HallErrorCode } from '../records/common';

const statusCodes: Record<number, string> = {
  403: HallErrorCode.permissionDenied,
  409: HallErrorCode.settingsConflict,
  422: HallErrorCode.validationFailed,
  429: HallErrorCode.rateLimited,
};

const statusTexts: Record<number, string> = {
  403: '没有权限访问或修改此群聊设置',
  409: '设置已被其他设备更新，请刷新后重试',
  422: '设置内容不符合要求',
  429: '操作过于频繁，请稍后重试',
};

/** Says nothing but that something failed: whoever knows what it was puts a text of its own in its place. */
const GENERAL_TEXT = '群聊设置请求失败';

/** Besides those of a service in trouble: it may have begun with the request. */
const openStatuses = [408, 425, 429];

const accessLostCodes: string[] = [
  HallErrorCode.permissionDenied,
  HallErrorCode.notMember,
  HallErrorCode.groupNotFound,
];

type Fields = Record<string, unknown>;

/** Every failure of a request of the halls. */
export class HallApiError extends Error {
  override readonly name = 'HallApiError';

  constructor(
    /** 0 when no answer came, and for failures found before a request left. */
    readonly status: number,
    readonly code: string,
    message: string,
    readonly requestId = '',
    readonly details?: Fields,
    readonly originalError?: unknown,
  ) {
    super(message);
  }

  /** What the user can be told: the message, or nothing when it gives no reason. */
  get msg(): string {
    return this.message === GENERAL_TEXT ? '' : this.message;
  }

  /** No answer came. Refusals found before sending have no status either, but a reason. */
  get isUnanswered(): boolean {
    return !this.status && !this.msg;
  }

  /** Nobody knows whether what was sent has been carried out: repeat it under its id, or look whether it is there. */
  get isOutcomeOpen(): boolean {
    const { status, code } = this;
    return (
      !status || status >= 500 || openStatuses.includes(status) || code === HallErrorCode.idempotencyConflict
    );
  }

  static from(failure: unknown): HallApiError {
    if (failure instanceof HallApiError) return failure;
    const failed = fieldsOf(failure);
    const response = responseOf(failure);
    const body = fieldsOf(response.data);
    const status =
      finiteNumber(body?.status) ?? finiteNumber(response.status) ?? finiteNumber(failed?.status) ?? 0;
    return new HallApiError(
      status,
      text(body?.code) ?? statusCodes[status] ?? HallErrorCode.requestFailed,
      text(body?.msg) ?? messageOf(failure, failed, status),
      text(body?.request_id),
      fieldsOf(body?.details),
      failure,
    );
  }
}

export function hallStatusMessage(status: number): string {
  return statusTexts[status] ?? GENERAL_TEXT;
}

/** Of what a store holds or has thrown. A bare failure of a request would lose its reason: see below. */
export function hallErrorText(error: unknown): string {
  return error instanceof Error && error.message ? hallRequestErrorText(error) : '操作失败，请稍后重试';
}

/** For toasts and lines under a form. `failed` says what has failed, for failures that give no reason. */
export function hallRequestErrorText(failure: unknown, failed?: string): string {
  const error = HallApiError.from(failure);
  if (error.msg) return error.msg;
  return failed ?? (error.isUnanswered ? '网络连接失败，请稍后重试' : '请求失败，请稍后重试');
}

/** Of a write that nobody answered, only the line is known to have failed: it may have been carried out. */
export function hallWriteErrorText(failure: unknown, failed: string): string {
  return hallRequestErrorText(failure, HallApiError.from(failure).isUnanswered ? undefined : failed);
}

/** The reader has lost the group: what was read of it has to go. */
export function isHallAccessLost(error: HallApiError): boolean {
  return accessLostCodes.includes(error.code);
}

export type Settled<Value> = { ok: true; value: Value } | { ok: false; error: HallApiError };

/** Waits without throwing, so that requests sent together can be judged one by one. */
export async function settleHallRequest<Value>(pending: Promise<Value>): Promise<Settled<Value>> {
  try {
    return { ok: true, value: await pending };
  } catch (error) {
    return { ok: false, error: HallApiError.from(error) };
  }
}

function messageOf(failure: unknown, failed: Fields | undefined, status: number): string {
  const own = text(failed?.msg);
  if (own && own !== '未知错误') return own;
  if (statusTexts[status]) return statusTexts[status];
  return failure instanceof Error ? failure.message : hallStatusMessage(status);
}

function fieldsOf(value: unknown): Fields | undefined {
  return typeof value === 'object' && value !== null ? (value as Fields) : undefined;
}

function text(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

function finiteNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}
