/** The reader may no longer see this. A 401 has ended the login by then. */
export const isAccessLoss = (status: number) => status === 401 || status === 403;

const ASK_AGAIN_MS = 10_000;

/** Checks a right until there is an answer: a broken line says nothing about it. Returns the way to stop. */
export function untilKnown(check: () => Promise<boolean>): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isStopped = false;
  const ask = async () => {
    const isKnown = await check();
    if (!isKnown && !isStopped) timer = setTimeout(ask, ASK_AGAIN_MS);
  };
  void ask();
  return () => {
    isStopped = true;
    clearTimeout(timer);
  };
}
