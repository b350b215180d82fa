import { randomBytes } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { WebSocket } from 'ws';
import { Line } from '../../src/rtc/conference/Line.ts';
import type { TrackKind } from '../../src/rtc/conference/port.ts';
import {
  CLOSED_UNKNOWN,
  type ClientFrame,
  HEARTBEAT_MS,
  type Hello,
  RESUME_MS,
  type ServerFrame,
  type StreamRecord,
} from '../../src/rtc/conference/wire.ts';
import { Tries } from '../http/Tries.ts';
import { isTooDeep } from '../im/payloads.ts';
import { limitGreeting } from '../im/Sockets.ts';
import type { Service } from '../Service.ts';

const TICKET_MS = 60_000;
/** Of one person. All are looked through each time. */
const MOST_TICKETS = 20;
const HELLO_MS = 10_000;
/** Of a page that is being closed. */
const GOING_AWAY = 1001;
const MOST_STREAMS = 8;
/** Two browsers that agree on a connection say far less. */
const LARGEST_FRAME_BYTES = 64 * 1024;
/** Whoever doesn't take so many frames has had its chance, and so has whoever reads nothing at all. */
const MOST_WAITING = 1_200;
const MOST_UNREAD_BYTES = 6 * 1024 * 1024;
/** What one person says to another may fill so much of it: all the others together can't throw anybody out. */
const SHARE = 1 / 6;
/** In a minute. Switching the microphone is one. */
const MOST_CHANGES = 200;
const LONGEST_SOURCE = 100;
/** Of one person: a page, and the one before it whose end nobody has noticed yet. */
const MOST_IN_ROOM = 2;
const MOST_IN_ALL = 6;

interface Ticket {
  room: string;
  uid: string;
  /** Key of the login that asked for it. */
  login: string;
  expires: number;
}

interface Guest {
  id: string;
  uid: string;
  room: string;
  login: string;
  key: string;
  line: Line<ServerFrame, ClientFrame>;
  streams: Map<string, StreamRecord>;
  socket: WebSocket;
  heard: number;
  /** Runs while the connection is lost. */
  patience?: NodeJS.Timeout;
}

const ofServices = new WeakMap<Service, Conferences>();

export function conferencesOf(service: Service): Conferences {
  return ofServices.get(service)!;
}

const newKey = () => randomBytes(24).toString('base64url');

function hasRoomFor({ line }: Guest, by: Guest): boolean {
  const said = line.waitingFrom(by.uid);
  return said.length < MOST_WAITING * SHARE && Buffer.byteLength(said.join('')) < MOST_UNREAD_BYTES * SHARE;
}

/**
 * Who is in which conference. Sound and picture go straight from one participant to the other; here they only
 * learn of each other.
 */
export class Conferences {
  private readonly tickets = new Map<string, Ticket>();
  private readonly rooms = new Map<string, Map<string, Guest>>();
  private readonly keys = new Map<string, Guest>();
  private readonly sweep = setInterval(() => this.dropSilent(), HEARTBEAT_MS).unref();
  private readonly changes: Tries;
  private stopped = false;

  /** `gone` hears of everybody who is in a room no longer, on whichever of their pages. */
  constructor(
    private readonly service: Service,
    private readonly gone: (room: string, uid: string) => void,
  ) {
    ofServices.set(service, this);
    this.changes = new Tries(service.clock, MOST_CHANGES, 60_000);
  }

  /** Lets this person into this room, once and soon. */
  ticket(room: string, uid: string, login: string): string {
    for (const [key, { expires }] of this.tickets) if (expires < Date.now()) this.tickets.delete(key);
    const own = [...this.tickets].filter(([, ticket]) => ticket.uid === uid);
    if (own.length >= MOST_TICKETS) this.tickets.delete(own[0]![0]);
    const key = newKey();
    this.tickets.set(key, { room, uid, login, expires: Date.now() + TICKET_MS });
    return key;
  }

  has(room: string, uid: string): boolean {
    return this.pagesOf(room, uid) > 0;
  }

  /** With how many pages somebody is in a room. */
  pagesOf(room: string, uid: string): number {
    return [...(this.rooms.get(room)?.values() ?? [])].filter((guest) => guest.uid === uid).length;
  }

  /** Whoever is out of the call hears no more of it, on whichever page; without a person, nobody does. */
  close(room: string, uid?: string): void {
    const isOut = (one: { room: string; uid: string }) =>
      one.room === room && (uid === undefined || one.uid === uid);
    for (const [key, ticket] of this.tickets) if (isOut(ticket)) this.tickets.delete(key);
    for (const guest of [...this.keys.values()]) if (isOut(guest)) this.remove(guest);
  }

  accept(socket: WebSocket, request: IncomingMessage): void {
    let guest: Guest | undefined;
    limitGreeting(socket, request, () => !!guest);
    const late = setTimeout(() => guest || socket.terminate(), HELLO_MS).unref();
    socket.on('message', (data: Buffer) => {
      if (data.length > LARGEST_FRAME_BYTES) return socket.close(1009);
      try {
        if (!guest) {
          guest = this.greet(socket, JSON.parse(String(data)) as Hello);
          if (!guest) socket.close(CLOSED_UNKNOWN);
        } else if (guest.socket === socket && this.keys.has(guest.key)) this.hear(guest, String(data));
      } catch {
        socket.close(1007);
      }
    });
    socket.on('error', () => {});
    socket.on('close', (code) => {
      clearTimeout(late);
      if (guest?.socket === socket && this.keys.has(guest.key)) this.lost(guest, code);
    });
  }

  stop(): void {
    this.stopped = true;
    clearInterval(this.sweep);
    for (const { patience } of this.keys.values()) clearTimeout(patience);
  }

  private greet(socket: WebSocket, { key, seen }: Hello): Guest | undefined {
    const known = this.keys.get(key);
    if (known && Number.isInteger(seen)) {
      clearTimeout(known.patience);
      const { socket: old } = known;
      known.socket = socket;
      known.heard = Date.now();
      old.terminate();
      // The other end learns first what has arrived here.
      socket.send(JSON.stringify({ seen: known.line.seen }));
      known.line.attach((text) => socket.send(text), seen!);
      return known;
    }
    const ticket = this.tickets.get(key);
    this.tickets.delete(key);
    if (!ticket || ticket.expires < Date.now() || !this.isLoggedIn(ticket) || this.isCrowded(ticket)) {
      return undefined;
    }
    return this.admit(socket, ticket);
  }

  /** What waits for silent pages fills the memory. */
  private isCrowded({ room, uid }: { room: string; uid: string }): boolean {
    const all = [...this.keys.values()].filter((guest) => guest.uid === uid);
    return all.length >= MOST_IN_ALL || this.pagesOf(room, uid) >= MOST_IN_ROOM;
  }

  private isLoggedIn({ login }: { login: string }): boolean {
    const session = this.service.store.sessions.get(login);
    return !!session && session.ended === undefined;
  }

  private admit(socket: WebSocket, { room, uid, login }: Ticket): Guest {
    const guest: Guest = {
      id: newKey(),
      uid,
      room,
      login,
      key: newKey(),
      line: new Line((frame) => this.take(guest, frame)),
      streams: new Map(),
      socket,
      heard: Date.now(),
    };
    const guests = this.rooms.get(room) ?? new Map<string, Guest>();
    this.rooms.set(room, guests);
    this.tellOthers(guest, { t: 'participant', participant: { id: guest.id, user: uid } });
    const streams = [...guests.values()].flatMap((other) => [...other.streams.values()]);
    guests.set(guest.id, guest);
    this.keys.set(guest.key, guest);
    guest.line.attach((text) => socket.send(text), 0);
    guest.line.send({
      t: 'joined',
      key: guest.key,
      conference: room,
      self: guest.id,
      participants: [...guests.values()].map((one) => ({ id: one.id, user: one.uid })),
      streams,
    });
    return guest;
  }

  private hear(guest: Guest, text: string): void {
    guest.heard = Date.now();
    const before = guest.line.seen;
    this.service.effort.read(guest.uid, text, () => guest.line.receive(text));
    if (guest.line.seen === before) guest.line.beat();
  }

  private take(guest: Guest, frame: ClientFrame): void {
    if (isTooDeep(frame)) throw new Error('Nested too deep');
    if (frame.t === 'publish' || frame.t === 'mute') this.changes.count(guest.uid);
    switch (frame.t) {
      case 'publish':
        this.publish(guest, frame);
        break;
      case 'unpublish':
        if (guest.streams.delete(frame.id)) this.tellOthers(guest, { t: 'ended', id: frame.id });
        break;
      case 'mute':
        this.mute(guest, frame);
        break;
      case 'peer':
        this.tellOne(guest, frame.to, { t: 'peer', from: guest.id, signal: frame.signal });
        break;
      case 'text':
        this.tellOne(guest, frame.to, { t: 'text', from: guest.id, text: String(frame.text) });
        break;
      case 'leave':
        this.remove(guest);
    }
  }

  private publish(guest: Guest, { number, source }: Extract<ClientFrame, { t: 'publish' }>): void {
    if (!Number.isInteger(number) || guest.streams.size >= MOST_STREAMS) return;
    const { audio, video } = source;
    const named = (text: string) => String(text).slice(0, LONGEST_SOURCE);
    const stream: StreamRecord = {
      id: `${guest.id}:${number}`,
      origin: guest.id,
      source: { ...(audio && { audio: named(audio) }), ...(video && { video: named(video) }) },
      muted: [],
    };
    guest.streams.set(stream.id, stream);
    this.tellOthers(guest, { t: 'stream', stream });
  }

  private mute(guest: Guest, { id, kind, muted }: Extract<ClientFrame, { t: 'mute' }>): void {
    const stream = guest.streams.get(id);
    if (!stream || (kind !== 'audio' && kind !== 'video')) return;
    const others = stream.muted.filter((other: TrackKind) => other !== kind);
    stream.muted = muted ? [...others, kind] : others;
    this.tellOthers(guest, { t: 'muted', id, kind, muted: !!muted });
  }

  /** What is too much for one listener is lost: whoever takes nothing in must not throw out those who answer them. */
  private tellOne(guest: Guest, id: string, frame: ServerFrame): void {
    const other = this.rooms.get(guest.room)?.get(id);
    if (other && hasRoomFor(other, guest)) this.tell(other, frame, guest.uid);
  }

  private tellOthers(guest: Guest, frame: ServerFrame): void {
    for (const other of [...(this.rooms.get(guest.room)?.values() ?? [])]) {
      if (other !== guest) this.tell(other, frame);
    }
  }

  private tell(guest: Guest, frame: ServerFrame, by?: string): void {
    guest.line.send(frame, by);
    const isDeaf = guest.socket.bufferedAmount > MOST_UNREAD_BYTES;
    // A close of the usual kind would wait behind all that is unread.
    if (isDeaf) guest.socket.terminate();
    if (isDeaf || guest.line.backlog > MOST_WAITING) this.remove(guest);
  }

  private lost(guest: Guest, code: number): void {
    guest.line.detach();
    if (this.stopped) return;
    if (code === GOING_AWAY) this.remove(guest);
    else guest.patience = setTimeout(() => this.remove(guest), RESUME_MS).unref();
  }

  private remove(guest: Guest): void {
    const guests = this.rooms.get(guest.room);
    if (!guests?.delete(guest.id)) return;
    clearTimeout(guest.patience);
    this.keys.delete(guest.key);
    guest.socket.close(CLOSED_UNKNOWN);
    if (!guests.size) this.rooms.delete(guest.room);
    for (const id of guest.streams.keys()) this.tellOthers(guest, { t: 'ended', id });
    this.tellOthers(guest, { t: 'left', id: guest.id });
    if (!this.has(guest.room, guest.uid)) this.gone(guest.room, guest.uid);
  }

  private dropSilent(): void {
    const oldest = Date.now() - 3 * HEARTBEAT_MS;
    for (const guest of [...this.keys.values()]) {
      // Their page has gone by itself. Whoever holds on must hear no more of it.
      if (!this.isLoggedIn(guest)) this.remove(guest);
      else if (guest.heard < oldest) guest.socket.terminate();
    }
  }
}
