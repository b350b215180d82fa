import { isRecord, parseJSON } from './jsonValues';
import { StorageService } from './StorageService';

/**
 * Records that must outlive the page. Each has an entry of its own: tabs that write at the same moment, as when all of
 * them end together, don't see what the others write.
 */
export class KeptRecords<Kept extends object> {
  constructor(
    /** Begins the names of the entries; it may change with the account. */
    private readonly place: () => string,
    private readonly keyOf: (record: Kept) => string,
  ) {}

  all(): Kept[] {
    this.split();
    const records = StorageService.shared.keys(`${this.place()}:`).map(read);
    return records.filter(isRecord) as unknown as Kept[];
  }

  keep(record: Kept): void {
    StorageService.shared.keep(`${this.place()}:${this.keyOf(record)}`, JSON.stringify(record));
  }

  drop(key: string): void {
    StorageService.shared.removeItem(`${this.place()}:${key}`);
  }

  /** The browser has refused some: they end with the page. */
  isIncomplete(): boolean {
    return StorageService.shared.isHeld(`${this.place()}:`);
  }

  /** Older versions of the page kept all of them in one entry. */
  private split(): void {
    const together = read(this.place());
    if (together === undefined) return;
    for (const record of Object.values(together ?? {})) if (isRecord(record)) this.keep(record as Kept);
    StorageService.shared.removeItem(this.place());
  }
}

const read = (key: string) => parseJSON(StorageService.shared.getItem(key));
