/*
 * Plays a logged-in page for tests, with plain requests over HTTP and frames over a WebSocket.
 * What the socket receives is appended to `frames`, and each arrival wakes those who wait, who
 * then test their condition again. Methods that expect an answering frame note the length of
 * `frames` before they write, so that an older frame can't pass for the answer. `connect` has to
 * come before `send`, since frames written without a socket are dropped silently.
 */
import { WebSocket } from 'ws';
import {
  type CommandPayload,
  type ConnectAckFrame,
  ContentType,
  type Payload,
  type SendAckFrame,
  type ServerFrame,
  WIRE_VERSION,
  type WireMessage,
} from '../../src/im/wire.ts';
import { SOCKET_PATH } from '../im/Sockets.ts';

export interface Reply<T> {
  status: number;
  body: T;
}

/** Somebody who is logged in and talks to the service as a page does, but without one. */
export class Peer {
  /** Everything received so far, in order. */
  readonly frames: ServerFrame[] = [];
  lastEvent = 0;
  private socket?: WebSocket;
  private sent = 0;
  private waiting: (() => void)[] = [];

  constructor(
    readonly address: string,
    readonly uid: string,
    readonly token: string,
  ) {}

  // biome-ignore lint/suspicious/noExplicitAny: a test names what it reads
  async ask<T = any>(method: string, path: string, body?: unknown): Promise<Reply<T>> {
    // A form goes out as it is and without a content type, because fetch has to add the boundary
    // itself.
    const form = body instanceof FormData;
    const response = await fetch(`${this.address}/api/v1/${path}`, {
      method,
      headers: { token: this.token, ...(body && !form ? { 'content-type': 'application/json' } : {}) },
      body: form ? body : body === undefined ? undefined : JSON.stringify(body),
    });
    const text = await response.text();
    return { status: response.status, body: (text ? JSON.parse(text) : undefined) as T };
  }

  /** Connects and waits for the service's answer. */
  async connect(resume?: number): Promise<ConnectAckFrame> {
    // Only the first `http` is replaced, so https becomes wss.
    const socket = new WebSocket(this.address.replace('http', 'ws') + SOCKET_PATH);
    this.socket = socket;
    socket.on('message', (data) => this.receive(JSON.parse(String(data)) as ServerFrame));
    // An error event without a listener would be thrown; a failed connection shows as a timeout of
    // the wait below instead.
    socket.on('error', () => {});
    const seen = this.frames.length;
    socket.on('open', () => {
      this.write({
        t: 'connect',
        version: WIRE_VERSION,
        uid: this.uid,
        token: this.token,
        device_id: 'peer',
        resume,
      });
    });
    const ack = await this.frame((frame): frame is ConnectAckFrame => frame.t === 'connack', seen);
    // A resumed connection keeps its own count, which `receive` carries on with the events that
    // follow.
    if (resume === undefined) this.lastEvent = ack.event;
    return ack;
  }

  /** Sends any frame, well formed or not. */
  write(frame: unknown): void {
    this.socket?.send(typeof frame === 'string' || Buffer.isBuffer(frame) ? frame : JSON.stringify(frame));
  }

  /** Sends a message and waits for its acknowledgement. */
  send(
    channelID: string,
    channelType: number,
    content: Payload | string,
    number?: string,
  ): Promise<SendAckFrame> {
    this.sent += 1;
    const client_msg_no = number ?? `${this.uid}-${Date.now()}-${this.sent}`;
    const seen = this.frames.length;
    this.write({
      t: 'send',
      client_seq: this.sent,
      client_msg_no,
      channel_id: channelID,
      channel_type: channelType,
      setting: 0,
      payload: typeof content === 'string' ? { type: ContentType.text, content } : content,
    });
    // Matched by message number, so several sends may wait at once and their acks may come in any
    // order.
    return this.frame(
      (frame): frame is SendAckFrame => frame.t === 'sendack' && frame.client_msg_no === client_msg_no,
      seen,
    );
  }

  /** Messages received, without commands. */
  get messages(): WireMessage[] {
    return this.events.filter(({ payload }) => payload.type !== ContentType.command);
  }

  /** Commands received of that name, the latest last. */
  commands(cmd: string): (WireMessage & { payload: CommandPayload })[] {
    const all = this.events.filter(({ payload }) => payload.type === ContentType.command);
    return (all as (WireMessage & { payload: CommandPayload })[]).filter(
      ({ payload }) => payload.cmd === cmd,
    );
  }

  async command(cmd: string): Promise<WireMessage & { payload: CommandPayload }> {
    // One that has come already counts too; nothing is waited for then.
    await this.until(() => this.commands(cmd).length > 0);
    return this.commands(cmd).at(-1)!;
  }

  async message(test: (message: WireMessage) => boolean = () => true): Promise<WireMessage> {
    await this.until(() => this.messages.some(test));
    return this.messages.findLast(test)!;
  }

  /** Resolves once something received makes the condition true. */
  async until(condition: () => boolean, ms = 15_000): Promise<void> {
    const end = Date.now() + ms;
    while (!condition()) {
      if (Date.now() > end) throw new Error(`Not received in time by ${this.uid}: ${condition}`);
      await new Promise<void>((resolve) => {
        // One millisecond beyond the end, so that the check above finds the time over once the
        // timer has fired.
        const timer = setTimeout(resolve, end - Date.now() + 1);
        this.waiting.push(() => {
          clearTimeout(timer);
          resolve();
        });
      });
    }
  }

  /** Resolves with the close code. */
  closed(): Promise<number> {
    return new Promise((resolve) => {
      // 0 if it was never opened or has closed already, since no close event would come any more.
      if (!this.socket || this.socket.readyState === WebSocket.CLOSED) resolve(0);
      else this.socket.once('close', resolve);
    });
  }

  cut(): void {
    // Drops the connection without a closing handshake, as when a network fails.
    this.socket?.terminate();
  }

  private get events(): WireMessage[] {
    return this.frames.flatMap((frame) => (frame.t === 'event' ? [frame.message] : []));
  }

  private async frame<F extends ServerFrame>(test: (frame: ServerFrame) => frame is F, from = 0): Promise<F> {
    await this.until(() => this.frames.slice(from).some(test));
    return this.frames.slice(from).find(test) as F;
  }

  private receive(frame: ServerFrame): void {
    this.frames.push(frame);
    // An event without a number, or with 0, leaves the last one as it is.
    if (frame.t === 'event' && frame.event) this.lastEvent = frame.event;
    const waiting = this.waiting;
    // Emptied before the calls, so that whoever has to wait again is put on the new list for the
    // next frame.
    this.waiting = [];
    for (const check of waiting) check();
  }
}
