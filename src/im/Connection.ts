import {
  type ConnectManager,
  ConnectStatus,
  type ConnectStatusListener,
  type IMConfig,
  type IMProvider,
} from './api';
import type { Environment, Socket } from './Environment';
import { Listeners } from './Listeners';
import { warn } from './warn';
import {
  type ClientFrame,
  type ConnectAckFrame,
  HEARTBEAT_LIMIT_MS,
  HEARTBEAT_MS,
  Reason,
  type SendAckFrame,
  type ServerFrame,
  WIRE_VERSION,
  type WireMessage,
} from './wire';

const ADDRESS_LIMIT_MS = 10_000;
const HANDSHAKE_LIMIT_MS = 10_000;
const FIRST_PAUSE_MS = 1_000;
const LONGEST_PAUSE_MS = 15_000;

export interface ConnectionUser {
  /** The connection is open. `gap` is true when events were lost for good. */
  opened(gap: boolean): void;
  acknowledged(frame: SendAckFrame): void;
  arrived(message: WireMessage): void;
}

/**
 * Keeps one connection to the service open for as long as it is wanted, and hands on every event exactly
 * once and in order.
 */
export class Connection implements ConnectManager {
  /** How often events were lost for good. */
  gaps = 0;
  private current = ConnectStatus.Disconnect;
  private readonly listeners = new Listeners<Parameters<ConnectStatusListener>>();
  /** The login that the connection is wanted for; "" while it isn't wanted. */
  private login = '';
  private socket?: Socket;
  private attempt = 0;
  private failures = 0;
  /** Exactly one thing is waited for at any time. */
  private timer?: ReturnType<typeof setTimeout>;
  private heard = false;
  private eventsOf = '';
  private lastEvent?: number;
  /** Where a gap began, until its commands have come: if the line breaks before, they are asked for again. */
  private gapFrom?: number;
  /** Milliseconds by which the service's clock is ahead of the computer's. */
  private clockAhead = 0;
  private catchingUp?: { done: Promise<void>; end: () => void };

  constructor(
    private readonly config: IMConfig,
    private readonly provider: IMProvider,
    private readonly environment: Environment,
    private readonly user: ConnectionUser,
  ) {
    environment.watchNetwork(() => {
      // The old socket belongs to a network that is gone, even if it doesn't know yet. Without another one this fails
      // at once, and the user is told.
      if (this.login) this.begin();
    });
  }

  get status(): ConnectStatus {
    return this.current;
  }

  addConnectStatusListener(listener: ConnectStatusListener): void {
    this.listeners.add(listener);
  }

  removeConnectStatusListener(listener: ConnectStatusListener): void {
    this.listeners.remove(listener);
  }

  connect(): void {
    const login = JSON.stringify([this.config.uid, this.config.token]);
    if (login === this.login && this.current !== ConnectStatus.Disconnect) return;
    this.login = login;
    this.failures = 0;
    this.begin();
  }

  disconnect(): void {
    this.end(ConnectStatus.Disconnect);
  }

  send(frame: ClientFrame): void {
    this.sendText(JSON.stringify(frame));
  }

  /** Does nothing while the connection is closed. */
  sendText(text: string): void {
    if (this.current === ConnectStatus.Connected) this.socket?.send(text);
  }

  /** Connected, and nothing that was missed is still to come. */
  get isCaughtUp(): boolean {
    return this.current === ConnectStatus.Connected && !this.catchingUp;
  }

  /** Settles when everything missed before the last reconnect has been handed on. */
  async caughtUp(): Promise<void> {
    await this.catchingUp?.done;
  }

  now(): number {
    return Date.now() + this.clockAhead;
  }

  private begin(): void {
    this.drop();
    this.attempt += 1;
    const { attempt } = this;
    this.wait(ADDRESS_LIMIT_MS, () => this.fail());
    this.report(ConnectStatus.Connecting);
    // A listener may have ended or begun anew.
    if (attempt !== this.attempt || !this.login) return;
    const open = (address: string) => {
      if (attempt === this.attempt && this.login && !this.socket) this.open(address);
    };
    const giveUp = () => {
      if (attempt === this.attempt && this.current === ConnectStatus.Connecting && !this.socket) this.fail();
    };
    try {
      const asked: unknown = this.provider.connectAddrCallback?.(open);
      // A hook that has ended without an address needn't be waited for.
      if (asked instanceof Promise) asked.then(giveUp, giveUp);
    } catch (error) {
      warn('The address of the connection could not be asked for', error);
      giveUp();
    }
  }

  private open(address: string): void {
    let socket: Socket;
    try {
      socket = this.environment.openSocket(address);
    } catch (error) {
      warn('The connection could not be opened', error);
      this.fail();
      return;
    }
    this.socket = socket;
    this.wait(HANDSHAKE_LIMIT_MS, () => this.fail());
    const { uid, token, clientMsgDeviceId } = this.config;
    if (this.eventsOf !== uid) {
      this.eventsOf = uid;
      this.lastEvent = undefined;
      this.gapFrom = undefined;
    }
    socket.onopen = () => {
      if (socket !== this.socket) return;
      const frame: ClientFrame = {
        t: 'connect',
        version: WIRE_VERSION,
        uid,
        token,
        device_id: clientMsgDeviceId,
        resume: this.gapFrom ?? this.lastEvent,
      };
      socket.send(JSON.stringify(frame));
    };
    socket.onmessage = ({ data }) => {
      if (socket === this.socket) this.receive(data);
    };
    socket.onclose = () => {
      if (socket === this.socket) this.fail();
    };
    socket.onerror = () => {};
    // An address that came after its time still serves.
    this.report(ConnectStatus.Connecting);
  }

  private receive(data: unknown): void {
    this.heard = true;
    const frame = parse(String(data));
    try {
      if (frame) this.handle(frame);
    } catch (error) {
      warn('A frame of the service could not be handled', error);
    }
  }

  private handle(frame: ServerFrame): void {
    if (frame.t === 'event') {
      if (frame.event > 0) {
        if (this.lastEvent !== undefined && frame.event <= this.lastEvent) return;
        this.lastEvent = frame.event;
      }
      this.user.arrived(frame.message);
    } else if (frame.t === 'sendack') this.user.acknowledged(frame);
    else if (frame.t === 'pong') {
      this.endCatchingUp();
      this.gapFrom = undefined;
      // Timed from an answer: browsers put off the timers of a hidden page when each one starts the next.
      this.wait(HEARTBEAT_MS, () => this.beat());
    } else if (frame.t === 'connack' && frame.reason === Reason.success) this.admitted(frame);
    else if (frame.t === 'connack' || frame.t === 'disconnect') this.turnedAway(frame.reason);
  }

  private admitted({ event, gap, time }: ConnectAckFrame): void {
    this.failures = 0;
    if (time) this.clockAhead = time - Date.now();
    const resumed = this.gapFrom ?? this.lastEvent;
    const lost = resumed !== undefined && (gap === 1 || event < resumed);
    if (lost) {
      this.gaps += 1;
      this.gapFrom = resumed;
    }
    // What was missed is still to come after a resume, so its events must not count as handled yet.
    if (resumed === undefined || lost) this.lastEvent = event;
    // Where messages were lost, commands come all the same. The lists are newer than these, so they are read afterwards.
    if (resumed !== undefined) this.startCatchingUp();
    this.current = ConnectStatus.Connected;
    this.beat();
    this.user.opened(lost);
    this.listeners.tell(ConnectStatus.Connected);
  }

  private turnedAway(reason: number): void {
    if (reason === Reason.kicked) this.end(ConnectStatus.ConnectKick, reason);
    else if (reason === Reason.authFail) this.end(ConnectStatus.Disconnect, reason);
    else this.fail(reason);
  }

  private startCatchingUp(): void {
    let end = () => {};
    const done = new Promise<void>((resolve) => {
      end = resolve;
    });
    this.catchingUp = { done, end };
  }

  private endCatchingUp(): void {
    this.catchingUp?.end();
    this.catchingUp = undefined;
  }

  /** Asks for a sign of life. Whatever arrives meanwhile is one, since an answer may queue behind much else. */
  private beat(): void {
    this.heard = false;
    this.send({ t: 'ping' });
    this.wait(HEARTBEAT_LIMIT_MS - HEARTBEAT_MS, () => {
      if (this.heard) this.beat();
      else this.fail();
    });
  }

  private fail(reason?: number): void {
    this.drop();
    const pause = Math.min(FIRST_PAUSE_MS * 2 ** this.failures, LONGEST_PAUSE_MS);
    this.failures += 1;
    // Spread out, so that a restarted service isn't met by everybody at once.
    this.wait(pause * (0.5 + Math.random() / 2), () => this.begin());
    this.report(ConnectStatus.Disconnect, reason);
  }

  private end(status: ConnectStatus, reason?: number): void {
    this.login = '';
    this.drop();
    this.report(status, reason);
  }

  private drop(): void {
    clearTimeout(this.timer);
    this.endCatchingUp();
    const { socket } = this;
    this.socket = undefined;
    socket?.close();
  }

  private wait(ms: number, then: () => void): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(then, ms);
  }

  private report(status: ConnectStatus, reason?: number): void {
    if (status === this.current) return;
    this.current = status;
    this.listeners.tell(status, reason);
  }
}

/** Says nothing about a text that isn't JSON: the parser's own complaint would quote the message. */
function parse(text: string): ServerFrame | undefined {
  try {
    return JSON.parse(text) as ServerFrame;
  } catch {
    return undefined;
  }
}
