interface Envelope<Frame> {
  /** Number of the last frame that has arrived at the sender. */
  seen: number;
  /** Missing in a mere sign of life. */
  n?: number;
  frame?: Frame;
}

/** Frames over a connection that may break and be replaced: each arrives once, and in order. */
export class Line<Out, In> {
  private sent = 0;
  private arrived = 0;
  private waiting: { n: number; text: string; by?: string }[] = [];
  private write?: (text: string) => void;

  constructor(private readonly take: (frame: In) => void) {}

  get seen(): number {
    return this.arrived;
  }

  /** Goes on over a new connection, whose other end has seen everything up to this frame. */
  attach(write: (text: string) => void, seen: number): void {
    this.write = write;
    this.confirm(seen);
    for (const frame of this.waiting) this.post(frame);
  }

  detach(): void {
    this.write = undefined;
  }

  /** `by` is whoever says this to the other end alone. */
  send(frame: Out, by?: string): void {
    // Whatever can't be written fails here, before anything waits for it.
    const text = JSON.stringify(frame);
    this.sent += 1;
    const waiting = { n: this.sent, text, by };
    this.waiting.push(waiting);
    this.post(waiting);
  }

  /** A sign of life, which also lets the other end forget what has arrived. */
  beat(): void {
    this.write?.(`{"seen":${this.arrived}}`);
  }

  /** Frames that haven't been confirmed. */
  get backlog(): number {
    return this.waiting.length;
  }

  /** What this person has said among them. */
  waitingFrom(by: string): string[] {
    return this.waiting.filter((frame) => frame.by === by).map(({ text }) => text);
  }

  receive(text: string): void {
    const { seen, n, frame } = JSON.parse(text) as Envelope<In>;
    this.confirm(seen);
    if (n !== this.arrived + 1 || !frame) return;
    this.arrived = n;
    this.take(frame);
  }

  private confirm(seen: number): void {
    this.waiting = this.waiting.filter(({ n }) => n > seen);
  }

  private post({ n, text }: { n: number; text: string }): void {
    this.write?.(`{"seen":${this.arrived},"n":${n},"frame":${text}}`);
  }
}
