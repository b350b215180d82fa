/*
 * Carries numbered frames over a WebSocket and replaces the socket when it breaks. It opens as
 * soon as it is constructed; the "joined" frame brings the key with which later sockets resume.
 * `Line` keeps unconfirmed frames across sockets, while timers here decide when to try again and
 * when to give up. After `close` or a final loss nothing is sent or reported any more.
 */
import { Line } from './Line';
import {
  CLOSED_UNKNOWN,
  type ClientFrame,
  HEARTBEAT_MS,
  type Hello,
  type JoinToken,
  RESUME_MS,
  type ServerFrame,
} from './wire';

const RETRY_MS = 500;

interface SignallingEvents {
  frame(frame: ServerFrame): void;
  /** Lost for good, and not because it was closed here. Also when it never came to a join. */
  lost(): void;
}

/** The connection to the conference service. It comes back by itself while its place is kept. */
export class Signalling {
  private readonly line = new Line<ClientFrame, ServerFrame>((frame) => this.take(frame));
  private readonly address: string;
  private readonly joinKey: string;
  private resumeKey = '';
  private socket?: WebSocket;
  private heard = 0;
  private over = false;
  private retry?: ReturnType<typeof setTimeout>;
  /** Runs while the connection is lost. */
  private patience?: ReturnType<typeof setTimeout>;
  private readonly heartbeat: ReturnType<typeof setInterval>;

  constructor(
    token: string,
    private readonly events: SignallingEvents,
  ) {
    const { address, key } = readToken(token);
    this.address = address;
    this.joinKey = key;
    this.heartbeat = setInterval(() => this.beat(), HEARTBEAT_MS);
    this.open();
  }

  send(frame: ClientFrame): void {
    if (!this.over) this.line.send(frame);
  }

  close(): void {
    this.end();
    this.socket?.close(1000);
  }

  private open(): void {
    const socket = new WebSocket(this.address);
    this.socket = socket;
    // Gives the new socket its full time before `beat` calls it silent.
    this.heard = Date.now();
    let answered = false;
    const write = (text: string) => {
      // Frames skipped here aren't lost: the line keeps them until they are confirmed and posts
      // them again on `attach`.
      if (socket.readyState === WebSocket.OPEN) socket.send(text);
    };
    socket.onopen = () => {
      const resume: Hello = { key: this.resumeKey, seen: this.line.seen };
      write(JSON.stringify(this.resumeKey ? resume : { key: this.joinKey }));
    };
    socket.onmessage = ({ data }) => {
      // A replaced socket may still deliver something late.
      if (socket !== this.socket || this.over) return;
      this.heard = Date.now();
      // The first message tells how far the other end has read, which `attach` needs. Only now
      // does the wait end: a socket that opens but gets no answer still counts as lost.
      if (!answered) {
        answered = true;
        clearTimeout(this.patience);
        this.patience = undefined;
        this.line.attach(write, (JSON.parse(String(data)) as { seen: number }).seen);
      }
      this.line.receive(String(data));
    };
    socket.onclose = ({ code }) => {
      if (socket === this.socket) this.broken(code);
    };
  }

  private take(frame: ServerFrame): void {
    if (frame.t === 'joined') this.resumeKey = frame.key;
    this.events.frame(frame);
  }

  private broken(code?: number): void {
    if (this.over) return;
    this.line.detach();
    // Before a join there is no place to come back to.
    if (!this.resumeKey || code === CLOSED_UNKNOWN) this.lose();
    else {
      // Set once per loss, so failed attempts don't extend the time.
      this.patience ??= setTimeout(() => this.lose(), RESUME_MS);
      this.retry = setTimeout(() => this.open(), RETRY_MS);
    }
  }

  private lose(): void {
    // Closing comes first: it marks the end, so the socket's own close event can't report the loss
    // again.
    this.close();
    this.events.lost();
  }

  private beat(): void {
    if (Date.now() - this.heard < 2 * HEARTBEAT_MS) {
      this.line.beat();
      return;
    }
    // A network that is gone closes nothing by itself.
    const silent = this.socket;
    // Forgotten before it is closed, so that its late close event is ignored and the break is
    // handled once, right here.
    this.socket = undefined;
    silent?.close();
    this.broken();
  }

  private end(): void {
    this.over = true;
    clearInterval(this.heartbeat);
    clearTimeout(this.retry);
    clearTimeout(this.patience);
  }
}

function readToken(token: string): JoinToken {
  // The token uses the URL form of Base64, while atob knows only "+" and "/".
  return JSON.parse(atob(token.replaceAll('-', '+').replaceAll('_', '/')));
}
