import type { Journal } from './Journal.ts';

/** Told of every change of a row, also while the stored state is read: indexes live from this. */
export type RowWatcher<T> = (next: T | undefined, before: T | undefined, key: string) => void;

/** Rows by key. A row is never changed in place, so that no change can miss the journal. */
export class Table<T extends object> {
  private readonly rows = new Map<string, Readonly<T>>();
  private readonly watchers: RowWatcher<Readonly<T>>[] = [];
  private added?: Partial<T>;

  constructor(
    readonly name: string,
    private readonly journal: Journal,
  ) {}

  /** Gives these fields to all rows that are older than they are, and to the records within them. */
  complete(fields: Partial<T>): void {
    this.added = { ...this.added, ...fields };
    for (const [key, row] of this.rows) {
      const whole = this.whole(row);
      if (whole !== row) this.set(key, whole);
    }
  }

  private whole(row: T): T {
    return this.added ? completed(row, this.added) : row;
  }

  /** Tells of the rows that are there, then of every change. */
  watch(watcher: RowWatcher<Readonly<T>>): void {
    for (const [key, row] of this.rows) watcher(row, undefined, key);
    this.watchers.push(watcher);
  }

  get size(): number {
    return this.rows.size;
  }

  get(key: string): Readonly<T> | undefined {
    return this.rows.get(key);
  }

  values(): IterableIterator<Readonly<T>> {
    return this.rows.values();
  }

  entries(): IterableIterator<[string, Readonly<T>]> {
    return this.rows.entries();
  }

  put(key: string, row: T): Readonly<T> {
    this.journal.add([this.name, key, row]);
    this.set(key, row);
    return row;
  }

  /** Changes some fields of a row that exists. */
  patch(key: string, fields: Partial<T>): Readonly<T> {
    const row = { ...this.rows.get(key), ...fields } as T;
    this.journal.add([this.name, key, fields, 1]);
    this.set(key, row);
    return row;
  }

  delete(key: string): void {
    if (!this.rows.has(key)) return;
    this.journal.add([this.name, key]);
    this.set(key, undefined);
  }

  /** A change read from the journal. */
  restore(key: string, row: object | undefined, patch: boolean): void {
    this.set(key, row && this.whole((patch ? { ...this.rows.get(key), ...row } : row) as T));
  }

  private set(key: string, row: T | undefined): void {
    const before = this.rows.get(key);
    if (row) this.rows.set(key, row);
    else this.rows.delete(key);
    for (const watcher of this.watchers) watcher(row, before, key);
  }
}

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The record with the fields that it lacks; itself when there are none. */
function completed<T extends object>(record: T, fields: Partial<T>): T {
  const lacking: Partial<T> = {};
  for (const name of Object.keys(fields) as (keyof T)[]) {
    const [own, given] = [record[name], fields[name]];
    if (!(name in record)) lacking[name] = given;
    else if (isRecord(own) && isRecord(given)) {
      const inner = completed(own, given);
      if (inner !== own) lacking[name] = inner;
    }
  }
  return Object.keys(lacking).length ? { ...record, ...lacking } : record;
}
