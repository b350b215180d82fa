import {
  closeSync,
  existsSync,
  fstatSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
  truncateSync,
  writeSync,
} from 'node:fs';

/** One change of a table: put, patch (a fourth element) or delete (no row). */
export type Change = [table: string, key: string, row?: object, patch?: 1];

/** A line of the file: the counter after these changes, then the changes, which stand or fall together. */
type Line = [counter: number, changes: Change[]];

const SNAPSHOT_LINE_CHANGES = 500;
const SNAPSHOT_LINE_BYTES = 8_000_000;
/** No buffer holds the log of a few busy years at once. */
const PIECE_BYTES = 16_000_000;

/**
 * The service's memory on disk: a snapshot at the top of the file and the log of later changes below it.
 * Written with plain synchronous calls, so that whatever has been acknowledged outlives a killed process.
 */
export class Journal {
  private file = -1;
  private changes: string[] = [];
  /** The counter as the file has it. */
  private kept = 0;
  /** Characters of all changes since the start. */
  added = 0;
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
    const file = openSync(this.path, 'r');
    /** Of a line that goes on in the next piece. */
    let begun: Buffer[] = [];
    let line = 1;
    for (let piece = nextPiece(file); piece.length; piece = nextPiece(file)) {
      let start = 0;
      for (let end = piece.indexOf(10); end >= 0; end = piece.indexOf(10, start)) {
        const text = Buffer.concat([...begun, piece.subarray(start, end)]).toString();
        apply(this.parse(text, line));
        begun = [];
        start = end + 1;
        line += 1;
      }
      if (start < piece.length) begun.push(piece.subarray(start));
    }
    const { size } = fstatSync(file);
    closeSync(file);
    const left = begun.reduce((sum, { length }) => sum + length, 0);
    if (left) truncateSync(this.path, size - left);
  }

  private parse(text: string, line: number): Line {
    try {
      const parsed: unknown = JSON.parse(text);
      if (isLine(parsed)) return parsed;
    } catch {
      // Told below, like a text that is no change.
    }
    throw new Error(
      `Line ${line} of the data log ${this.path} is damaged. Put a copy of the file in its place, or move its folder away to start with fresh data.`,
    );
  }

  open(): void {
    this.kept = this.counter();
    this.file = openSync(this.path, 'a', 0o600);
  }

  rest(): void {
    this.resting = true;
  }

  add(change: Change): void {
    if (this.resting) return;
    const text = JSON.stringify(change);
    this.added += text.length;
    this.changes.push(text);
  }

  /** Called before anything leaves the service: replies, acknowledgements and events alike. */
  flush(): void {
    // Also a counter that moved without a change may be told, and must never come again.
    const hasMoved = this.counter() !== this.kept;
    if (!this.changes.length && !hasMoved && !this.unwritten) return;
    // What goes into a deleted file is kept by nobody.
    if (fstatSync(this.file).nlink === 0) throw new Error(`${this.path} was deleted`);
    const line = this.changes.length || hasMoved ? `[${this.counter()},[${this.changes.join(',')}]]\n` : '';
    this.changes = [];
    this.kept = this.counter();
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
    let length = 0;
    const write = () => {
      const bytes = Buffer.from(`[${this.counter()},[${batch.join(',')}]]\n`);
      for (let written = 0; written < bytes.length; ) written += writeSync(file, bytes, written);
      batch = [];
      length = 0;
    };
    try {
      for (const row of rows) {
        const text = JSON.stringify(row);
        batch.push(text);
        length += text.length;
        if (batch.length === SNAPSHOT_LINE_CHANGES || length > SNAPSHOT_LINE_BYTES) write();
      }
      write();
    } catch (error) {
      // Half a snapshot is of use to nobody, and its disk is probably full.
      rmSync(path);
      throw error;
    } finally {
      closeSync(file);
    }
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

function nextPiece(file: number): Buffer {
  const buffer = Buffer.allocUnsafe(PIECE_BYTES);
  return buffer.subarray(0, readSync(file, buffer));
}

function isLine(value: unknown): value is Line {
  if (!Array.isArray(value) || !Number.isSafeInteger(value[0]) || !Array.isArray(value[1])) return false;
  return value[1].every(
    (change) =>
      Array.isArray(change) &&
      typeof change[0] === 'string' &&
      typeof change[1] === 'string' &&
      (change[2] === undefined || (typeof change[2] === 'object' && change[2] !== null)),
  );
}
