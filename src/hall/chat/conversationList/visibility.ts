type Listener = (force: boolean) => void;

interface Watch {
  listener: Listener;
  element?: Element;
  visible: boolean;
}

const REFRESH_MS = 60_000;
/** Coming back to the page raises several events at once. */
const PAUSE_MS = 250;

const watches = new Set<Watch>();
let observer: IntersectionObserver | undefined;
let timer: ReturnType<typeof setInterval> | undefined;
let refreshedAt = 0;

const isPageVisible = () => document.visibilityState === 'visible';

/**
 * Asks to load what an element of the list shows whenever it comes into view, and to refresh it while it is there.
 * Without an element it always counts as visible.
 */
export function watchHallConversationVisibility(listener: Listener, element?: Element | null): () => void {
  const observed = element && typeof IntersectionObserver !== 'undefined' ? element : undefined;
  const watch: Watch = { listener, element: observed, visible: !observed };
  if (!watches.size) start();
  watches.add(watch);
  if (observed) {
    observer ??= new IntersectionObserver(onIntersection);
    observer.observe(observed);
  } else {
    tell(watch, false);
  }
  return () => {
    if (!watches.delete(watch)) return;
    if (observed && ![...watches].some((other) => other.element === observed)) observer?.unobserve(observed);
    if (!watches.size) stop();
  };
}

function onIntersection(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting, intersectionRatio } of entries) {
    const visible = isIntersecting && intersectionRatio > 0;
    for (const watch of [...watches]) {
      if (watch.element !== target || watch.visible === visible) continue;
      watch.visible = visible;
      if (visible && isPageVisible()) tell(watch, false);
    }
  }
}

function refresh(): void {
  if (!isPageVisible() || Date.now() - refreshedAt < PAUSE_MS) return;
  refreshedAt = Date.now();
  for (const watch of [...watches]) if (watch.visible) tell(watch, true);
}

function tell({ listener }: Watch, force: boolean): void {
  try {
    listener(force);
  } catch {
    // One row's trouble is not another's.
  }
}

function start(): void {
  refreshedAt = 0;
  timer = setInterval(refresh, REFRESH_MS);
  window.addEventListener('focus', refresh);
  window.addEventListener('online', refresh);
  document.addEventListener('visibilitychange', refresh);
}

function stop(): void {
  clearInterval(timer);
  window.removeEventListener('focus', refresh);
  window.removeEventListener('online', refresh);
  document.removeEventListener('visibilitychange', refresh);
  observer?.disconnect();
  observer = undefined;
}
