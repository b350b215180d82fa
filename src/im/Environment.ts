/** The part of a WebSocket that the connection uses. */
export interface Socket {
  onopen: (() => void) | null;
  onmessage: ((event: { data: unknown }) => void) | null;
  onclose: (() => void) | null;
  onerror: (() => void) | null;
  send(text: string): void;
  close(): void;
}

/** What differs between a page, a script in Node and a test. Timers are always the global ones. */
export interface Environment {
  openSocket(address: string): Socket;
  /** Calls back whenever the machine's network has gone, or is there again. */
  watchNetwork(listener: () => void): void;
}

export const pageEnvironment: Environment = {
  openSocket: (address) => new WebSocket(address) as unknown as Socket,
  watchNetwork: (listener) => {
    // Node has no such events.
    if (typeof addEventListener !== 'function') return;
    addEventListener('online', listener);
    addEventListener('offline', listener);
  },
};
