import { isRecord, type JSONRecord, recordOf } from './jsonValues';

/** What a failed request rejects with; see `APIClient`. */
export interface RequestFailure {
  /** The HTTP client's error, with the response when one arrived. */
  error: unknown;
  /** For the user; empty after a 401, absent when a refusal gave no reason. */
  msg?: string;
  /** Absent when no reply arrived. */
  status?: number;
}

/** The answer inside a failed request, whoever wrapped it; empty when none came. */
export function responseOf(failure: unknown): JSONRecord {
  const { error, response } = recordOf(failure);
  const inner = recordOf(error).response;
  return recordOf(isRecord(inner) ? inner : response);
}

/** There was no answer, or none from somebody who had understood: it may pass. A refusal stays one. */
export function wasUnheard(failure: unknown): boolean {
  const { status } = failure as Partial<RequestFailure>;
  return !status || status >= 500;
}

/** What a rejection says when nobody has given a reason. */
const NO_REASON = '未知错误';

function reasonOf(failure: unknown): string {
  const { msg, message } = (failure ?? {}) as { msg?: unknown; message?: unknown };
  const reason = msg ?? message;
  return typeof reason === 'string' ? reason : '';
}

/**
 * The text of any failure for the user: the reason that somebody gave, else the fallback, which says what has failed.
 * Without one at least a request that had no answer is told from others.
 */
export function failureMessage(failure: unknown, fallback?: string): string {
  const reason = reasonOf(failure);
  if (reason && reason !== NO_REASON) return reason;
  if (fallback !== undefined) return fallback;
  const { error, status } = (failure ?? {}) as Partial<RequestFailure>;
  return error && status === undefined ? '网络连接失败，请检查网络' : NO_REASON;
}

/** Logs a failure by message and status only: a whole error object holds tokens, parameters and contents. */
export function logFailure(prefix: string, failure: unknown): void {
  const status = (failure as { status?: unknown } | null | undefined)?.status;
  console.warn(prefix, reasonOf(failure), typeof status === 'number' ? status : '');
}
