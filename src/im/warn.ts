/** Writes what went wrong and where, but never the error object itself: one of a request holds the token. */
export function warn(what: string, error: unknown): void {
  const { msg, message, stack } = (error ?? {}) as { msg?: unknown; message?: unknown; stack?: unknown };
  console.warn(`${what}: ${String(msg ?? stack ?? message ?? '')}`);
}

/** Marks a promise as looked after, so that a caller who doesn't care about the outcome needs no handler. */
export function looseEnd<T>(promise: Promise<T>): Promise<T> {
  promise.catch(() => {});
  return promise;
}
