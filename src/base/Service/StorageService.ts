/** The one road to the browser's two storages: shared by all windows, or kept for this window only. */
export class StorageService {
  static readonly shared = new StorageService();

  /** Throws when the browser refuses the write. */
  setItem(key: string, value: string, session = false): void {
    storage(session).setItem(key, value);
  }

  getItem(key: string, session = false): string | null {
    return storage(session).getItem(key);
  }

  removeItem(key: string, session = false): void {
    storage(session).removeItem(key);
  }
}

function storage(session: boolean): Storage {
  return session ? window.sessionStorage : window.localStorage;
}
