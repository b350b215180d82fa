import { im } from '../../im';
import { ConnectStatus } from '../../im/api';

/** Calls back each time that the connection is there again, until the returned function is called. */
export function onConnected(listener: () => void): () => void {
  const heard = (status: ConnectStatus) => {
    if (status === ConnectStatus.Connected) listener();
  };
  im.connectManager.addConnectStatusListener(heard);
  return () => im.connectManager.removeConnectStatusListener(heard);
}
