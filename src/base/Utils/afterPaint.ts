/** Frames stand still in a hidden page. */
const LATEST_MS = 100;

/** Runs the work once what is in the document now has been painted; gives the way to call it off. */
export function afterPaint(work: () => void): () => void {
  let timer = setTimeout(run, LATEST_MS);
  const frame = requestAnimationFrame(() => {
    clearTimeout(timer);
    timer = setTimeout(run);
  });
  const cancel = () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
  function run() {
    cancel();
    work();
  }
  return cancel;
}
