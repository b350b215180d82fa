import { type ReactNode, useCallback, useEffect, useReducer, useState } from 'react';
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
  const [, redraw] = useReducer((count: number) => count + 1, 0);

  useEffect(() => {
    window.addEventListener('resize', redraw);
    return () => window.removeEventListener('resize', redraw);
  }, []);

  useEffect(() => {
    rightQueue?.addRouteListener(redraw);
    return () => rightQueue?.removeRouteListener(redraw);
  }, [rightQueue]);

  const takeRight = useCallback(
    (queue: ZRViewQueue) => {
      setRightQueue(queue);
      onRightContext?.(queue);
    },
    [onRightContext],
  );

  const open = !!rightQueue && rightQueue.viewCount() > 0;
  return (
    <div className="zr-layout">
      <div className="zr-layout-tab">{onRenderTab(screenSize())}</div>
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
