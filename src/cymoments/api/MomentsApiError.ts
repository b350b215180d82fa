import { failureMessage, responseOf } from '../../base/Utils/Failure';
import { numberOrNone, recordOf } from '../../base/Utils/jsonValues';
import { textValue } from '../model/records';

const byStatus: Record<number, string> = {
  400: '朋友圈请求内容有误',
  401: '登录状态已失效',
  403: '没有权限执行此朋友圈操作',
  404: '朋友圈内容不存在',
  409: '朋友圈状态已发生变化，请刷新后重试',
  413: '上传文件过大',
  429: '操作过于频繁，请稍后重试',
};

/** Whatever went wrong with a request about moments. */
export class MomentsApiError extends Error {
  override name = 'MomentsApiError';

  constructor(
    message: string,
    /** One of MOMENTS_…, or the service's own. */
    readonly code: string,
    /** Of HTTP; 0 when no answer came or the page itself refused. */
    readonly status = 0,
  ) {
    super(message);
  }

  /** The moment is no longer this person's to see. */
  get isGone(): boolean {
    return [401, 403, 404].includes(this.status);
  }
}

export function toMomentsApiError(failure: unknown): MomentsApiError {
  if (failure instanceof MomentsApiError) return failure;
  const error = typeof failure === 'object' && failure ? (failure as Record<string, unknown>) : {};
  const response = responseOf(failure);
  const body = recordOf(response.data);
  const status = numberOrNone(error.status ?? response.status) ?? 0;
  const first = (...values: unknown[]) => values.map(textValue).find(Boolean);
  // Of what isn't there the client only says that an address wasn't found, and of most else nothing.
  const reason = status === 404 ? '' : failureMessage(failure, '');
  return new MomentsApiError(
    first(reason, body.msg, body.message) ?? byStatus[status] ?? '朋友圈请求失败',
    first(error.code, body.code) ?? 'MOMENTS_REQUEST_FAILED',
    status,
  );
}

/** What isn't there any more is deleted, whoever did it: perhaps an earlier try, whose answer got lost. */
export async function unlessGone(deletion: Promise<unknown>): Promise<void> {
  try {
    await deletion;
  } catch (failure) {
    if (toMomentsApiError(failure).status !== 404) throw failure;
  }
}
