const LIMIT_MS = 10_000;

/** Gives up on a file that the browser goes on reading without an end. */
export async function within<Result>(work: Promise<Result>, tooLate: string): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(tooLate)), LIMIT_MS);
  });
  try {
    return await Promise.race([work, limit]);
  } finally {
    clearTimeout(timer);
  }
}
