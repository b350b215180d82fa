/** Gives up waiting, not the work: what comes late has to be dealt with by whoever began it. */
export function withinTime<Result>(
  work: Promise<Result>,
  milliseconds: number,
  tooLate: string,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(tooLate)), milliseconds);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
