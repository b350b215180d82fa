/** Gives up waiting, not the work: what comes late has to be dealt with by whoever began it. */
export function withinTime<Result>(
  work: Promise<Result>,
  milliseconds: number,
  tooLate: Error,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(tooLate), milliseconds);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
