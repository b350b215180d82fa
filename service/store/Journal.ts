import {
  closeSync,
  existsSync,
  fstatSync,
  openSync,
  readFileSync,
  renameSync,
  truncateSync,
  writeSync,
} from 'node:fs';

/** One change of a table: put, patch (a fourth element) or delete (no row). */
export type Change = [table: string, key: string, row?: object, patch?: 1];

/** A line of the file: the counter after these changes, then the changes, which stand or fall together. */
type Line = [counter: number, changes: Change[]];

const SNAPSHOT_LINE_CHANGES = 500;

/**
 * The service's memory on disk: a snapshot at the top of the file and the log of later changes below it.
 * Written with plain synchronous calls, so that whatever has been acknowledged outlives a killed process.
 */
export class Journal {
  private file = -1;
  private changes: string[] = [];
  /** While a whole state is being built, only the snapshot after it counts. */
  private resting = false;
  /** Bytes that a full disk kept from being written; they go first the next time. */
  private unwritten: Buffer | undefined;

  constructor(
    private readonly path: string,
    private readonly counter: () => number,
  ) {}

  /** Hands every stored line to `apply`. A line cut off by a crash was never acknowledged and is dropped. */
  load(apply: (line: Line) => void): void {
    if (!existsSync(this.path)) return;
    const bytes = readFileSync(this.path);
    let start = 0;
    for (let line = 1; start < bytes.length; line += 1) {
      const end = bytes.indexOf(10, start);
      if (end < 0) {
        truncateSync(this.path, start);
        return;
      }
      apply(this.parse(bytes.toString('utf8', start, end), line));
      start = end + 1;
    }
  }

  private parse(text: string, line: number): Line {
    try {
      return JSON.parse(text) as Line;
    } catch {
      throw new Error(
        `Line ${line} of the data log ${this.path} is damaged. Put a copy of the file in its place, or move its folder away to start with fresh data.`,
      );
    }
  }

  open(): void {
    this.file = openSync(this.path, 'a', 0o600);
  }

  rest(): void {
    this.resting = true;
  }

  add(change: Change): void {
    if (!this.resting) this.changes.push(JSON.stringify(change));
  }

  /** Called before anything leaves the service: replies, acknowledgements and events alike. */
  flush(): void {
    if (!this.changes.length && !this.unwritten) return;
    // What goes into a deleted file is kept by nobody.
    if (fstatSync(this.file).nlink === 0) throw new Error(`${this.path} was deleted`);
    const line = this.changes.length ? `[${this.counter()},[${this.changes.join(',')}]]\n` : '';
    this.changes = [];
    const bytes = this.unwritten ? Buffer.concat([this.unwritten, Buffer.from(line)]) : Buffer.from(line);
    let written = 0;
    try {
      while (written < bytes.length) written += writeSync(this.file, bytes, written);
    } finally {
      this.unwritten = written < bytes.length ? bytes.subarray(written) : undefined;
    }
  }

  /** Replaces the file by a snapshot of the given rows. */
  compact(rows: Iterable<Change>): void {
    const path = `${this.path}.new`;
    const file = openSync(path, 'w', 0o600);
    let batch: string[] = [];
    const write = () => {
      const bytes = Buffer.from(`[${this.counter()},[${batch.join(',')}]]\n`);
      for (let written = 0; written < bytes.length; ) written += writeSync(file, bytes, written);
      batch = [];
    };
    for (const row of rows) {
      batch.push(JSON.stringify(row));
      if (batch.length === SNAPSHOT_LINE_CHANGES) write();
    }
    write();
    closeSync(file);
    if (this.file >= 0) closeSync(this.file);
    renameSync(path, this.path);
    this.changes = [];
    this.unwritten = undefined;
    this.resting = false;
    this.open();
  }

  close(): void {
    this.flush();
    closeSync(this.file);
    this.file = -1;
  }
}
