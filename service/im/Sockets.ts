import type { IncomingMessage, Server } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import {
  type ClientFrame,
  HEARTBEAT_LIMIT_MS,
  MAX_FRAME_BYTES,
  Reason,
  type ServerFrame,
} from '../../src/im/wire.ts';
import type { Effort } from '../Effort.ts';
import { nextTurn } from '../http/takeTurns.ts';

export const SOCKET_PATH = '/ws';
const CONNECT_LIMIT_MS = 10_000;
/**
 * A client that reads nothing for so long that this much piles up is better off starting again. All windows of a
 * person share it, or many silent ones would fill the memory.
 */
const BACKLOG_LIMIT_BYTES = 32 * 1024 * 1024;
const SMALL_BACKLOG_BYTES = 512 * 1024;
const MOST_CONNECTIONS = 20;

const LONGEST_GREETING_BYTES = 16 * 1024;

/** Frames wait in memory until they are whole: whoever hasn't said who they are yet begins no long one. */
export function limitGreeting(
  socket: WebSocket,
  { socket: stream }: IncomingMessage,
  isKnown: () => boolean,
): void {
  const before = stream.bytesRead;
  const check = () => {
    if (isKnown()) stream.off('data', check);
    else if (stream.bytesRead - before > LONGEST_GREETING_BYTES) socket.terminate();
  };
  stream.on('data', check);
}

export interface Connection {
  socket: WebSocket;
  /** "" until the first frame has been accepted. */
  uid: string;
  session: string;
  heard: number;
}

export interface FrameHandler {
  frame(connection: Connection, frame: ClientFrame): void | Promise<void>;
  /** The first connection of a user has come, or the last one has gone. */
  presence(uid: string, online: boolean): void;
}

const texts = new WeakMap<ServerFrame, Buffer>();

/** What travels for a frame. A group of hundreds shares one, or a bundle of 1 MB would hold everybody up. */
export function textOf(frame: ServerFrame): Buffer {
  const text = texts.get(frame) ?? Buffer.from(JSON.stringify(frame));
  texts.set(frame, text);
  return text;
}

/** The open connections, and what goes out over them once it is safe on disk. */
export class Sockets {
  /** Milliseconds by which tests hold back acknowledgements. */
  ackDelay = 0;
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES });
  private readonly all = new Set<Connection>();
  private readonly users = new Map<string, Set<Connection>>();
  private readonly paths = new Map<string, (socket: WebSocket, request: IncomingMessage) => void>([
    [SOCKET_PATH, (socket, request) => this.open(socket, request)],
  ]);
  private outbox: [Connection, Buffer][] = [];
  private readonly sweep: NodeJS.Timeout;
  private isOver = false;
  private handler!: FrameHandler;

  constructor(
    private readonly flush: () => void,
    private readonly effort: Effort,
  ) {
    this.sweep = setInterval(() => this.dropSilent(), 5_000).unref();
  }

  handle(handler: FrameHandler): void {
    this.handler = handler;
  }

  /** Another sort of connection, under a path of its own. */
  accept(path: string, accept: (socket: WebSocket, request: IncomingMessage) => void): void {
    this.paths.set(path, accept);
  }

  attach(server: Server): void {
    server.on('upgrade', (request: IncomingMessage, stream: Duplex, head: Buffer) => {
      const accept = this.paths.get(request.url?.split('?')[0] ?? '');
      if (!accept) {
        // In development the page's own live connection shares this server.
        if (!request.headers['sec-websocket-protocol']?.startsWith('vite-')) stream.destroy();
        return;
      }
      this.server.handleUpgrade(request, stream, head, (socket) => accept(socket, request));
    });
  }

  onlineUsers(): IterableIterator<string> {
    return this.users.keys();
  }

  isOnline(uid: string): boolean {
    return this.users.has(uid);
  }

  /** One for each window. */
  connectionsOf(uid: string): Connection[] {
    return [...(this.users.get(uid) ?? [])];
  }

  send(uid: string, frame: ServerFrame, except?: Connection): void {
    for (const connection of this.users.get(uid) ?? []) {
      if (connection !== except) this.post(connection, textOf(frame));
    }
  }

  reply(connection: Connection, frame: ServerFrame): void {
    const text = textOf(frame);
    if (frame.t === 'sendack' && this.ackDelay) {
      setTimeout(() => this.post(connection, text), this.ackDelay).unref();
    } else this.post(connection, text);
  }

  /** Counts the connection among those of its user from now on. */
  admit(connection: Connection, uid: string, session: string): void {
    connection.uid = uid;
    connection.session = session;
    const connections = this.users.get(uid);
    if (connections) {
      connections.add(connection);
      if (connections.size > MOST_CONNECTIONS) this.dropQuietest(connections);
    } else {
      this.users.set(uid, new Set([connection]));
      this.handler.presence(uid, true);
    }
  }

  refuse(connection: Connection, reason: number): void {
    this.reply(connection, { t: 'connack', reason, event: 0, gap: 0 });
    this.close(connection);
  }

  /** A newer login takes over: connections of all older ones end for good. */
  kick(uid: string, session: string): void {
    this.end(uid, (one) => one !== session);
  }

  /** This login has ended, in all of its pages. */
  endSession(uid: string, session: string): void {
    this.end(uid, (one) => one === session);
  }

  private end(uid: string, isOver: (session: string) => boolean): void {
    for (const connection of [...(this.users.get(uid) ?? [])]) {
      if (!isOver(connection.session)) continue;
      this.reply(connection, { t: 'disconnect', reason: Reason.kicked });
      this.close(connection);
    }
  }

  /** Cuts connections without a word, as a bad network does. */
  cut(uid?: string): void {
    for (const connection of [...this.all]) {
      if (uid === undefined || connection.uid === uid) connection.socket.terminate();
    }
  }

  stop(): void {
    this.isOver = true;
    clearInterval(this.sweep);
    // Whoever comes back later has been away from now on.
    for (const uid of [...this.users.keys()]) this.handler.presence(uid, false);
    this.drain();
    this.users.clear();
    for (const socket of this.server.clients) socket.terminate();
    this.server.close();
  }

  private open(socket: WebSocket, request: IncomingMessage): void {
    const connection: Connection = { socket, uid: '', session: '', heard: Date.now() };
    this.all.add(connection);
    limitGreeting(socket, request, () => !!connection.uid);
    const late = setTimeout(() => connection.uid || socket.terminate(), CONNECT_LIMIT_MS).unref();
    const waiting: (() => Promise<void>)[] = [];
    socket.on('message', (data, isBinary) => {
      connection.heard = Date.now();
      waiting.push(() => this.hear(connection, isBinary ? undefined : String(data)));
      if (waiting.length === 1) void this.inTurns(connection, waiting);
      // What has arrived already still comes.
      else socket.pause();
    });
    // Oversized and broken frames end up here; the socket closes itself.
    socket.on('error', () => {});
    socket.on('close', () => {
      clearTimeout(late);
      this.all.delete(connection);
      this.leave(connection);
    });
  }

  /** Hundreds of messages fit into one packet, and each may go to hundreds of people. */
  private async inTurns(connection: Connection, waiting: (() => Promise<void>)[]): Promise<void> {
    for (let next = waiting[0]; next; next = waiting[0]) {
      if (connection.uid) await nextTurn(connection.uid);
      // Nobody would keep what it does any more, or hear of it.
      if (this.isOver) return;
      await next();
      waiting.shift();
    }
    connection.socket.resume();
  }

  private async hear(connection: Connection, text?: string): Promise<void> {
    const { socket } = connection;
    const frame = text === undefined ? undefined : this.read(connection, text);
    try {
      if (frame) await this.handler.frame(connection, frame);
      else socket.close(1007);
    } catch (error) {
      // One client's frame must not end the service for all.
      console.error(`A frame of ${connection.uid || 'a guest'} failed: ${(error as Error).stack}`);
      socket.close(1011);
    }
  }

  private read({ uid }: Connection, text: string): ClientFrame | undefined {
    try {
      const frame = this.effort.read(uid, text, JSON.parse) as ClientFrame | null;
      return typeof frame?.t === 'string' ? frame : undefined;
    } catch {
      return undefined;
    }
  }

  private leave(connection: Connection): void {
    const connections = this.users.get(connection.uid);
    if (!connections?.delete(connection) || connections.size) return;
    this.users.delete(connection.uid);
    this.handler.presence(connection.uid, false);
  }

  private dropQuietest(connections: Set<Connection>): void {
    const [quietest] = [...connections].sort((a, b) => a.heard - b.heard);
    this.leave(quietest!);
    quietest!.socket.terminate();
  }

  private close(connection: Connection): void {
    this.leave(connection);
    connection.uid = '';
    // After everything that is still to be written to it.
    queueMicrotask(() => connection.socket.close());
  }

  private dropSilent(): void {
    const oldest = Date.now() - HEARTBEAT_LIMIT_MS;
    for (const connection of this.all) if (connection.heard < oldest) connection.socket.terminate();
  }

  /**
   * Frames wait for the end of the current step, so that all changes of one step reach the disk together and
   * before anybody hears of them.
   */
  private post(connection: Connection, text: Buffer): void {
    if (!this.outbox.length) queueMicrotask(() => this.drain());
    this.outbox.push([connection, text]);
  }

  private drain(): void {
    const frames = this.outbox;
    this.outbox = [];
    if (!frames.length) return;
    try {
      this.flush();
    } catch (error) {
      console.error(`The log of changes can't be written: ${(error as Error).message}`);
      // Nobody may believe in what isn't kept; they come back and ask again.
      for (const [connection] of frames) connection.socket.terminate();
      return;
    }
    for (const [connection, text] of frames) {
      const { socket } = connection;
      if (socket.readyState !== socket.OPEN) continue;
      if (this.isDeaf(connection)) socket.terminate();
      else socket.send(text, { binary: false });
    }
  }

  private isDeaf({ uid, socket }: Connection): boolean {
    if (socket.bufferedAmount < SMALL_BACKLOG_BYTES) return false;
    const all = this.connectionsOf(uid).reduce((sum, one) => sum + one.socket.bufferedAmount, 0);
    return Math.max(all, socket.bufferedAmount) > BACKLOG_LIMIT_BYTES;
  }
}
