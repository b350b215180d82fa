/** Gives every avatar address a version, so that a changed picture is loaded again. */
export class AvatarCacheSession {
  private readonly session = `${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`;
  private generation = 0;
  private connected = false;
  private hasConnected = false;
  private readonly listeners = new Set<() => void>();

  /** The "v" of an avatar address, from the channel's stored tag. */
  version(tag?: string | null): string {
    return `${this.session}-${this.generation}-${encodeURIComponent(tag || '0')}`;
  }

  /** Called when all versions have changed. */
  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** True for a reconnect: pictures may have changed while nobody listened. */
  connectionChanged(connected: boolean): boolean {
    const reconnected = connected && !this.connected && this.hasConnected;
    this.connected = connected;
    if (connected) this.hasConnected = true;
    if (reconnected) this.renew();
    return reconnected;
  }

  /** Makes all addresses new ones, so that every picture is loaded again. */
  renew(): void {
    this.generation += 1;
    for (const listener of [...this.listeners]) listener();
  }

  /** Always larger than the previous tag, even when the clock went back. */
  nextAvatarNotificationTag(previous?: string | null): string {
    const last = Number(previous ?? Number.NaN);
    const next = Number.isSafeInteger(last) && last >= 0 ? last + 1 : 0;
    return String(Math.max(Date.now(), next));
  }
}

export const avatarCacheSession = new AvatarCacheSession();
