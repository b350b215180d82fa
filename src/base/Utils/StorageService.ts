/** The one road to the browser's two storages: shared by all windows, or kept for this window only. */
export class StorageService {
  static readonly shared = new StorageService();
  /** Told when something can't be kept. */
  onRefusal = () => {};
  /** What the browser has refused to keep. */
  private readonly held = new Map<string, string>();

  /** Throws when the browser refuses the write. */
  setItem(key: string, value: string, session = false): void {
    storage(session).setItem(key, value);
    this.held.delete(key);
  }

  /** For what the page can do without: when the browser refuses it, it holds until the page is left. */
  keep(key: string, value: string): void {
    try {
      this.setItem(key, value);
    } catch {
      this.held.set(key, value);
      this.onRefusal();
    }
  }

  /** Whether something of that name would end with the page. By now there may be room for it. */
  isHeld(start: string): boolean {
    const held = [...this.held].filter(([key]) => key.startsWith(start));
    for (const [key, value] of held) this.keep(key, value);
    return held.some(([key]) => this.held.has(key));
  }

  /** Nothing, too, where the page may not even look. */
  getItem(key: string, session = false): string | null {
    try {
      return (session ? undefined : this.held.get(key)) ?? storage(session).getItem(key);
    } catch {
      return null;
    }
  }

  /** Of what all windows share. */
  keys(start: string): string[] {
    let stored: string[] = [];
    try {
      stored = Object.keys(storage(false));
    } catch {
      // Nothing can be there.
    }
    return [...new Set([...stored, ...this.held.keys()])].filter((key) => key.startsWith(start));
  }

  removeItem(key: string, session = false): void {
    this.held.delete(key);
    try {
      storage(session).removeItem(key);
    } catch {
      // Nothing can be there.
    }
  }
}

/** Even to name a storage throws where the browser forbids it. */
function storage(session: boolean): Storage {
  return session ? window.sessionStorage : window.localStorage;
}
