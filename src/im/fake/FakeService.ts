/*
 * Plays the far end of a client's connection in memory, so that a test decides what the service
 * says and when. The client opens its sockets through `environment`, each one is kept, and the
 * test speaks through the newest of them. What the client sends is parsed into `frames`, and only
 * pings are answered unasked. Messages, commands and acknowledgements come from the builders at
 * the end and reach the client through `tell`.
 */
import type { Environment, Socket } from '../Environment';
import { IMClient } from '../IMClient';
import {
  type ClientFrame,
  type ConnectAckFrame,
  Reason,
  type SendAckFrame,
  type SendFrame,
  type ServerFrame,
  type WireMessage,
} from '../wire';

export class FakeSocket implements Socket {
  onopen: (() => void) | null = null;
  onmessage: ((event: { data: unknown }) => void) | null = null;
  onclose: (() => void) | null = null;
  onerror: (() => void) | null = null;
  readonly frames: ClientFrame[] = [];
  closed = false;
  /** Answers pings, as long as the line works. */
  alive = true;

  constructor(readonly address: string) {}

  send(text: string): void {
    const frame = JSON.parse(text) as ClientFrame;
    this.frames.push(frame);
    // The pong waits for a microtask, so the client's own `send` call has returned before it hears
    // the answer.
    if (frame.t === 'ping' && this.alive) queueMicrotask(() => this.tell({ t: 'pong' }));
  }

  close(): void {
    // Only sets the mark: `onclose` isn't called, so a test that needs it must call it.
    this.closed = true;
  }

  tell(frame: ServerFrame): void {
    this.onmessage?.({ data: JSON.stringify(frame) });
  }

  admit(answer: Partial<ConnectAckFrame> = {}): void {
    this.onopen?.();
    // `answer` comes last and can override every default, such as `reason` for a refusal.
    this.tell({ t: 'connack', reason: Reason.success, event: 0, gap: 0, ...answer });
  }

  get sent(): SendFrame[] {
    return this.frames.filter((frame) => frame.t === 'send');
  }
}

/** The far end of a client in a unit test: every socket that the client opens, and a network that comes back. */
export class FakeService {
  readonly sockets: FakeSocket[] = [];
  private online = () => {};

  readonly environment: Environment = {
    openSocket: (address) => {
      const socket = new FakeSocket(address);
      this.sockets.push(socket);
      return socket;
    },
    watchNetwork: (listener) => {
      this.online = listener;
    },
  };

  get socket(): FakeSocket {
    return this.sockets.at(-1)!;
  }

  networkBack(): void {
    this.online();
  }

  /** A client of "me" that is connected. */
  connectedClient(): IMClient {
    const client = new IMClient(this.environment);
    Object.assign(client.config, { uid: 'me', token: 'secret' });
    client.provider.connectAddrCallback = (callback) => callback('ws://service');
    client.connectManager.connect();
    this.socket.admit();
    return client;
  }
}

/**
 * `more` replaces whole top-level fields, so a `header` in it must be complete. The id is added up
 * as a BigInt, since a number would round it: 5 gives "1800000000000000005", 0 gives "".
 */
export function wire(seq: number, more: Partial<WireMessage> = {}): WireMessage {
  return {
    message_id: seq ? String(1_800_000_000_000_000_000n + BigInt(seq)) : '',
    message_seq: seq,
    client_msg_no: `no-${seq}`,
    client_seq: 0,
    from_uid: 'ann',
    channel_id: 'ann',
    channel_type: 1,
    timestamp: 1_000 + seq,
    setting: 0,
    header: { red_dot: 1, no_persist: 0 },
    payload: { type: 1, content: `text ${seq}` },
    ...more,
  };
}

export function command(cmd: string, param: object = {}): Partial<WireMessage> {
  return { header: { red_dot: 0, no_persist: 1 }, payload: { type: 99, cmd, param } };
}

/**
 * Counts ids from the same base as `wire`, so equal `seq` means equal `message_id`.
 */
export function ackOf(frame: SendFrame, seq: number, more: Partial<SendAckFrame> = {}): SendAckFrame {
  return {
    t: 'sendack',
    client_seq: frame.client_seq,
    client_msg_no: frame.client_msg_no,
    message_id: String(1_800_000_000_000_000_000n + BigInt(seq)),
    message_seq: seq,
    timestamp: 5_000,
    reason: Reason.success,
    ...more,
  };
}
