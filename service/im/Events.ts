import { SubscriberStatus } from '../../src/base/Service/Const.ts';
import { MOMENT_COMMAND, type MomentCommand } from '../../src/cymoments/model/wire.ts';
import {
  ChannelTypePerson,
  type Commands,
  ContentType,
  type EventFrame,
  type WireMessage,
} from '../../src/im/wire.ts';
import type { Clock } from '../Clock.ts';
import { mayStillSee } from '../moments/visibility.ts';
import { channelID, channelType, groupOfChannel, people } from '../store/channels.ts';
import { redDotFor } from '../store/chats.ts';
import { managersOf } from '../store/membership.ts';
import type { Audience, EventRow, StoredMessage } from '../store/records.ts';
import type { Store } from '../store/Store.ts';
import { newMessageNumber } from './numbers.ts';
import { payloadToRead } from './payloads.ts';
import { type Connection, type Sockets, textOf } from './Sockets.ts';

const KEPT_EVENTS = 20_000;
const TRIM_STEP = 2_000;
/** Whoever has missed more of them is quicker, and costs others less, by reading the lists anew. */
const MOST_MISSED = 3_000;
/** More than that, for each of somebody's windows, would cut the connection that they have just opened. */
const MOST_MISSED_BYTES = 5_000_000;
/** Where commands without a chat of their own seem to come from. */
export const SYSTEM_UID = 'u_10000';

/** A stored message as `viewer` sees it. */
export function wireMessage(store: Store, viewer: string, message: StoredMessage): WireMessage {
  return {
    message_id: message.id,
    message_seq: message.seq,
    client_msg_no: message.no,
    client_seq: message.client_seq,
    from_uid: message.from,
    channel_id: channelID(viewer, message.channel),
    channel_type: channelType(message.channel),
    timestamp: message.at,
    setting: message.setting,
    header: { red_dot: redDotFor(viewer, message), no_persist: 0 },
    payload: payloadToRead(store, message),
  };
}

interface CommandAbout {
  /** The chat that the command is about; its id in `param` is filled in as each reader sees it. */
  channel?: string;
  from?: string;
}

export type Command = {
  [Name in keyof Commands]: CommandAbout & { cmd: Name } & (undefined extends Commands[Name]
      ? { param?: Commands[Name] }
      : { param: Commands[Name] });
}[keyof Commands];

/** Everybody who gets what happens in a chat. */
export function audienceOf(channel: string): Audience {
  const group = groupOfChannel(channel);
  return group === undefined ? { uids: people(channel) } : { group };
}

/** Stands for all events that are no longer held. */
const isDropMark = ({ to }: EventRow) => !to.group && !to.uids;

/** Brings messages and commands to everybody concerned, and keeps them for those who are away for a while. */
export class Events {
  private readonly rows: EventRow[];

  constructor(
    private readonly store: Store,
    private readonly sockets: Sockets,
    private readonly clock: Clock,
  ) {
    this.rows = [...store.events.values()].sort((a, b) => a.n - b.n);
  }

  message(message: StoredMessage, sender?: Connection, more: string[] = []): void {
    const { channel, for_managers } = message;
    const to: Audience = for_managers
      ? { uids: managersOf(this.store, groupOfChannel(channel)!) }
      : { ...audienceOf(channel) };
    if (more.length) to.uids = [...(to.uids ?? []), ...more];
    this.keep({ n: this.store.next(), to, channel: message.channel, seq: message.seq }, sender);
  }

  /** A command that matters even to those who are away: they get it after their next reconnect. */
  command(to: Audience, command: Command): void {
    const { channel = '', from = SYSTEM_UID, cmd, param = {} } = command;
    const n = this.store.next();
    const body = { id: String(n), no: newMessageNumber(), from, at: this.clock.seconds(), cmd, param };
    this.keep({ n, to, channel, command: body });
  }

  /** A command that is worth nothing later, such as typing. */
  live(to: Audience, command: Command): void {
    const { channel = '', from = SYSTEM_UID, cmd, param = {} } = command;
    const body = { id: '0', no: newMessageNumber(), from, at: this.clock.seconds(), cmd, param };
    this.deliver({ n: 0, to, channel, command: body });
  }

  /** What `uid` missed after event `last`; nothing when that is too long ago to tell, or too much. */
  since(uid: string, last: number): EventFrame[] | undefined {
    if (last > this.store.counter) return undefined;
    const [oldest] = this.rows;
    if (oldest && isDropMark(oldest) && last < oldest.n) return undefined;
    let start = this.rows.length;
    while (start > 0 && this.rows[start - 1]!.n > last) start -= 1;
    const rows = this.rows.slice(start).filter((row) => this.concerns(uid, row));
    if (rows.length > MOST_MISSED) return undefined;
    const missed: EventFrame[] = [];
    let bytes = 0;
    for (const row of rows) {
      const frame = this.frame(uid, row);
      bytes += textOf(frame).length;
      if (bytes > MOST_MISSED_BYTES) return undefined;
      missed.push(frame);
    }
    return missed;
  }

  /**
   * Commands after event `last`, for a page that reads messages and lists anew, but wouldn't know what else to ask
   * for. Most say only that something has changed, so each comes once. They carry no number, since they lie before the
   * event that the page starts at.
   */
  commandsSince(uid: string, last: number, isWanted: (cmd: string) => boolean): EventFrame[] {
    const newest = new Map<string, EventRow>();
    for (const row of this.rows) {
      const { n, channel, command } = row;
      if (n <= last || !command || !isWanted(command.cmd) || !this.concerns(uid, row)) continue;
      const key = JSON.stringify([command.cmd, command.from, channel, command.param]);
      newest.delete(key);
      newest.set(key, row);
    }
    const commands: EventFrame[] = [];
    let bytes = 0;
    // Whoever is cut off by them asks for them again.
    for (const row of [...newest.values()].slice(-MOST_MISSED).reverse()) {
      const frame = { ...this.frame(uid, row), event: 0 };
      bytes += textOf(frame).length;
      if (bytes > MOST_MISSED_BYTES) break;
      commands.push(frame);
    }
    return commands.reverse();
  }

  private keep(row: EventRow, sender?: Connection): void {
    this.store.events.put(String(row.n), row);
    this.rows.push(row);
    if (this.rows.length > KEPT_EVENTS + TRIM_STEP) {
      const dropped = this.rows.splice(0, TRIM_STEP);
      for (const old of dropped) this.store.events.delete(String(old.n));
      const mark: EventRow = { n: dropped.at(-1)!.n, to: {}, channel: '' };
      this.store.events.put(String(mark.n), mark);
      this.rows.unshift(mark);
    }
    this.deliver(row, sender);
  }

  private deliver(row: EventRow, sender?: Connection): void {
    const { channel, seq, command } = row;
    const by = command ? undefined : this.store.messagesOf(channel)[seq! - 1]!.by;
    const frames = new Map<string, EventFrame>();
    for (const uid of this.sockets.onlineUsers()) {
      if (!this.concerns(uid, row)) continue;
      // Nothing else differs between its readers.
      const key = `${channel && channelID(uid, channel)}|${uid === by}`;
      const frame = frames.get(key) ?? this.frame(uid, row);
      frames.set(key, frame);
      this.sockets.send(uid, frame, sender);
    }
  }

  private concerns(uid: string, { n, to, command }: EventRow): boolean {
    if (to.uids?.includes(uid)) {
      if (command?.cmd !== MOMENT_COMMAND) return true;
      const { action, moment_no } = command.param as MomentCommand;
      // The others carry words and pictures of the moment, and may have been kept for long.
      return action === 'delete' || mayStillSee(this.store, uid, moment_no);
    }
    const member = to.group === undefined ? undefined : this.store.member(to.group, uid);
    return !!member && member.status === SubscriberStatus.normal && (n === 0 || member.joined < n);
  }

  private frame(uid: string, row: EventRow): EventFrame {
    const { n, channel, command } = row;
    if (!command) {
      return {
        t: 'event',
        event: n,
        message: wireMessage(this.store, uid, this.store.messagesOf(channel)[row.seq! - 1]!),
      };
    }
    const chat = channel
      ? { channel_id: channelID(uid, channel), channel_type: channelType(channel) }
      : { channel_id: SYSTEM_UID, channel_type: ChannelTypePerson };
    return {
      t: 'event',
      event: n,
      message: {
        message_id: command.id,
        message_seq: 0,
        client_msg_no: command.no,
        client_seq: 0,
        from_uid: command.from,
        ...chat,
        timestamp: command.at,
        setting: 0,
        header: { red_dot: 0, no_persist: 1 },
        payload: {
          type: ContentType.command,
          cmd: command.cmd,
          param: channel ? { ...chat, ...command.param } : command.param,
        },
      },
    };
  }
}
