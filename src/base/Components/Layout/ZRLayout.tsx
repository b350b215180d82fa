import { type ReactNode, useCallback, useEffect, useState } from 'react';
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
  const width = document.getElementById('root')?.clientWidth ?? window.innerWidth;
  return width <= 640 ? ScreenSize.small : ScreenSize.normal;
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
    follow();
    rightQueue.addRouteListener(follow);
    return () => rightQueue.removeRouteListener(follow);
  }, [rightQueue]);

  const takeRight = useCallback(
    (queue: ZRViewQueue) => {
      setRightQueue(queue);
      onRightContext?.(queue);
    },
    [onRightContext],
  );

  return (
    <div className="zr-layout">
      <div className="zr-layout-tab">{onRenderTab(size)}</div>
      <main className={`zr-layout-content${open ? ' zr-layout-open' : ''}`}>
        <div className={`zr-layout-content-left${open ? ' zr-conversation-open' : ''}`}>
          <ZRViewQueue onContext={onLeftContext}>{contentLeft}</ZRViewQueue>
        </div>
        <div className="zr-layout-content-right">
          <ZRViewQueue onContext={takeRight}>{contentRight}</ZRViewQueue>
        </div>
      </main>
    </div>
  );
}
