/*
 * Draws the tab column and two view queues side by side, and keeps the state that their styling
 * depends on. The right queue hands itself over through its context callback; from then on its
 * route changes decide whether the content is marked as open. The window's size is measured again
 * on each resize and given to whoever renders the tabs.
 */
import { type KeyboardEvent, type ReactNode, useCallback, useEffect, useState } from 'react';
import { isStepBack } from '../../Utils/isStepBack';
import { ZRViewQueue } from '../ViewQueue/ZRViewQueue';
import './layout.css';

export enum ScreenSize {
  normal = 0,
  small = 1,
}

interface ZRLayoutProps {
  onRenderTab: (size: ScreenSize) => ReactNode;
  contentLeft: ReactNode;
  contentRight: ReactNode;
  onLeftContext?: (queue: ZRViewQueue) => void;
  onRightContext?: (queue: ZRViewQueue) => void;
}

function screenSize(): ScreenSize {
  // The root element's width counts where there is one, the window's otherwise; exactly 640 is
  // still small.
  const width = document.getElementById('root')?.clientWidth ?? window.innerWidth;
  return width <= 640 ? ScreenSize.small : ScreenSize.normal;
}

/** By its own way back: a page may have to stay until its work is done. */
function leavePage(event: KeyboardEvent): void {
  if (!isStepBack(event)) return;
  // Views marked inert are skipped, so the key presses the back button of one that is in use;
  // without such a button nothing happens.
  const back = '.zr-viewqueue-view:not([inert]) .zr-viewqueue-header-back';
  event.currentTarget.querySelector<HTMLElement>(back)?.click();
}

/** The main window's frame: tab column, left pane, right pane. */
export function ZRLayout({
  onRenderTab,
  contentLeft,
  contentRight,
  onLeftContext,
  onRightContext,
}: ZRLayoutProps) {
  const [rightQueue, setRightQueue] = useState<ZRViewQueue>();
  const [open, setOpen] = useState(false);
  const [size, setSize] = useState(screenSize);

  useEffect(() => {
    const measure = () => setSize(screenSize());
    window.addEventListener('resize', measure);
    return () => window.removeEventListener('resize', measure);
  }, []);

  useEffect(() => {
    if (!rightQueue) return;
    const follow = () => setOpen(rightQueue.viewCount() > 0);
    // The queue may hold views before the listener is added, so the state is read once right away.
    follow();
    rightQueue.addRouteListener(follow);
    return () => rightQueue.removeRouteListener(follow);
  }, [rightQueue]);

  const takeRight = useCallback(
    (queue: ZRViewQueue) => {
      // Kept as state, not in a ref, so that the effect above runs again and listens to the new
      // queue.
      setRightQueue(queue);
      onRightContext?.(queue);
    },
    [onRightContext],
  );

  return (
    <div className="zr-layout">
      <div className="zr-layout-tab">{onRenderTab(size)}</div>
      <main className={`zr-layout-content${open ? ' zr-layout-open' : ''}`}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the key that goes a step back */}
        <div className={`zr-layout-content-left${open ? ' zr-conversation-open' : ''}`} onKeyDown={leavePage}>
          <ZRViewQueue onContext={onLeftContext}>{contentLeft}</ZRViewQueue>
        </div>
        <div className="zr-layout-content-right">
          <ZRViewQueue onContext={takeRight}>{contentRight}</ZRViewQueue>
        </div>
      </main>
    </div>
  );
}
