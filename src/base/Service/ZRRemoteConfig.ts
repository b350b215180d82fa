import { APIClient } from './APIClient';

const retryMs = 3000;

/** Settings that the service gives after the start. */
export class ZRRemoteConfig {
  /** Seconds within which a sender may revoke a message; 0 or less sets no limit. */
  revokeSecond = 120;
  requestSuccess = false;

  /** Asks until one request has succeeded. */
  async startRequestConfig(): Promise<void> {
    try {
      const config = await APIClient.shared.get<{ revoke_second?: number } | undefined>('common/appconfig');
      this.requestSuccess = true;
      this.revokeSecond = config?.revoke_second ?? this.revokeSecond;
    } catch {
      if (!this.requestSuccess) setTimeout(() => this.startRequestConfig(), retryMs);
    }
  }
}
