/** What a failed request rejects with; see `APIClient`. */
export interface RequestFailure {
  /** The HTTP client's error, with the response when one arrived. */
  error: unknown;
  /** For the user; empty after a 401, absent when a refusal gave no reason. */
  msg?: string;
  /** Absent when no reply arrived. */
  status?: number;
}

/** The text of any failure for the user: its `msg`, else its `message`, else the fallback. */
export function failureMessage(failure: unknown, fallback = '未知错误'): string {
  const { msg, message } = (failure ?? {}) as { msg?: unknown; message?: unknown };
  if (typeof msg === 'string' && msg) return msg;
  if (typeof message === 'string' && message) return message;
  return fallback;
}

/** Logs a failure by message and status only: a whole error object holds tokens, parameters and contents. */
export function logFailure(prefix: string, failure: unknown): void {
  const status = (failure as { status?: unknown } | null | undefined)?.status;
  console.warn(prefix, failureMessage(failure, ''), typeof status === 'number' ? status : '');
}
