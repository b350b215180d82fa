import { useEffect, useState } from 'react';
import { im } from '../../../im';
import { ConnectStatus } from '../../../im/api';

/** Short breaks are nobody's concern. */
const PATIENCE_MS = 2000;

/** Says that the page is cut off, as long as it is. */
export function ConnectionLine() {
  const [isGone, setGone] = useState(false);
  useEffect(() => {
    // A page that is still starting shows that it loads.
    let wasConnected = im.connectManager.status === ConnectStatus.Connected;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const follow = (status: ConnectStatus) => {
      const connected = status === ConnectStatus.Connected;
      wasConnected ||= connected;
      if (connected) {
        clearTimeout(timer);
        timer = undefined;
        setGone(false);
      } else if (wasConnected) {
        timer ??= setTimeout(() => setGone(true), PATIENCE_MS);
      }
    };
    im.connectManager.addConnectStatusListener(follow);
    return () => {
      clearTimeout(timer);
      im.connectManager.removeConnectStatusListener(follow);
    };
  }, []);
  return (
    <div role="status" className={isGone ? 'zr-chat-connection' : undefined}>
      {isGone && '网络已断开，正在重新连接…'}
    </div>
  );
}
