import { SubscriberStatus } from '../../src/base/Service/Const.ts';
import { MOMENT_COMMAND } from '../../src/cymoments/model/wire.ts';
import {
  ChannelTypeCustomerService,
  ChannelTypeGroup,
  ChannelTypePerson,
  type ClientFrame,
  type ConnectFrame,
  type EventFrame,
  type Payload,
  Reason,
  ReminderType,
  type SendFrame,
  WIRE_VERSION,
} from '../../src/im/wire.ts';
import type { Clock } from '../Clock.ts';
import type { DailyLimit } from '../DailyLimit.ts';
import { Tries } from '../http/Tries.ts';
import { nextTurn } from '../http/takeTurns.ts';
import { channelKey, groupOfChannel } from '../store/channels.ts';
import type { StoredMessage } from '../store/records.ts';
import type { Store } from '../store/Store.ts';
import { type Login, sessionOf } from '../store/sessions.ts';
import { isServiceOnly } from './contentTypes.ts';
import type { Events } from './Events.ts';
import { messageID, newMessageNumber } from './numbers.ts';
import { isTooLarge, truePayload } from './payloads.ts';
import type { Connection, FrameHandler, Sockets } from './Sockets.ts';

export interface NewMessage {
  channel: string;
  from: string;
  payload: Payload;
  setting?: number;
  red_dot?: number;
  no?: string;
  client_seq?: number;
  at?: number;
  for_managers?: 1;
  by?: string;
}

/** Of one person in one chat, the newest. */
const KEPT_MENTIONS = 50;

/** Of one person in a minute: after each the pages of a whole hall may ask for their reminders. */
const MOST_MENTIONS = 60;

/** News that a page can't read anywhere later. */
const isNews = (cmd: string) => cmd === MOMENT_COMMAND;

/** Answers what clients send over their connections, and stores messages for everybody else in the service. */
export class Chat implements FrameHandler {
  private readonly mentions: Tries;

  constructor(
    private readonly store: Store,
    private readonly sockets: Sockets,
    private readonly events: Events,
    private readonly clock: Clock,
    private readonly sent: DailyLimit,
  ) {
    this.mentions = new Tries(clock, MOST_MENTIONS, 60_000);
  }

  frame(connection: Connection, frame: ClientFrame): void | Promise<void> {
    if (frame.t === 'connect' && !connection.uid) return this.connect(connection, frame);
    if (!connection.uid) this.sockets.refuse(connection, Reason.authFail);
    else if (frame.t === 'ping') this.sockets.reply(connection, { t: 'pong' });
    else if (frame.t === 'send') this.send(connection, frame);
  }

  presence(uid: string, online: boolean): void {
    const { counter } = this.store;
    this.store.users.patch(
      uid,
      online ? { heard_event: counter } : { heard_event: counter, last_offline: this.clock.seconds() },
    );
    const friends = [...this.store.relationsOf(uid)].filter(({ friend }) => friend).map(({ other }) => other);
    this.events.live({ uids: friends }, { cmd: 'onlineStatus', param: { uid, online: online ? 1 : 0 } });
  }

  /** Keeps a message and brings it to everybody in the chat. */
  post(message: NewMessage, sender?: Connection, more?: string[]): StoredMessage {
    const stored = this.keep(message);
    this.bring(stored, sender, more);
    return stored;
  }

  private bring(stored: StoredMessage, sender?: Connection, more?: string[]): void {
    this.events.message(stored, sender, more);
    this.remind(stored);
  }

  /** Keeps a message without telling anybody, as the first start does with its histories. */
  keep({ channel, from, payload, ...rest }: NewMessage): StoredMessage {
    const id = messageID(this.store.next());
    return this.store.messageRows.put(id, {
      id,
      channel,
      seq: this.store.lastSeq(channel) + 1,
      no: rest.no ?? newMessageNumber(),
      client_seq: rest.client_seq ?? 0,
      from,
      at: rest.at ?? this.clock.seconds(),
      setting: rest.setting ?? 0,
      red_dot: rest.red_dot ?? 1,
      payload,
      ...(rest.for_managers && { for_managers: 1 }),
      ...(rest.by && { by: rest.by }),
    });
  }

  /** What was missed takes long to find, so this waits for its turn like all else that somebody asks for. */
  private async connect(connection: Connection, frame: ConnectFrame): Promise<void> {
    const { uid, resume } = frame;
    if (!this.admits(connection, frame)) return;
    await nextTurn(uid);
    // Meanwhile the line may have gone, with the whole service: nobody would be told when this person leaves.
    const { socket } = connection;
    const session = socket.readyState === socket.OPEN && this.admits(connection, frame);
    if (!session) return;
    const isResumed = typeof resume === 'number';
    const missed = isResumed ? this.events.since(uid, resume) : this.missedNews(uid);
    this.sockets.reply(connection, {
      t: 'connack',
      reason: Reason.success,
      event: this.store.counter,
      gap: missed ? 0 : 1,
      time: this.clock.now(),
    });
    const events = missed ?? [
      ...this.events.commandsSince(uid, resume!, isNews),
      ...this.events.commandsSince(uid, resume!, (cmd) => !isNews(cmd)),
    ];
    for (const event of events) this.sockets.reply(connection, event);
    this.sockets.admit(connection, uid, session.key);
  }

  /** The login that a connection names, or it is refused. */
  private admits(connection: Connection, { version, uid, token }: ConnectFrame): Login | undefined {
    const session = sessionOf(this.store, token);
    const isGood = session?.uid === uid;
    if (isGood && version === WIRE_VERSION) return session;
    this.sockets.refuse(connection, isGood ? Reason.systemError : Reason.authFail);
    return undefined;
  }

  /** What happened while no page of this person was open. */
  private missedNews(uid: string): EventFrame[] {
    if (this.sockets.isOnline(uid)) return [];
    return this.events.commandsSince(uid, this.store.users.get(uid)?.heard_event ?? 0, isNews);
  }

  private send(connection: Connection, frame: SendFrame): void {
    const { client_seq, client_msg_no } = frame;
    const { reason, message } = this.take(connection, frame);
    this.sockets.reply(connection, {
      t: 'sendack',
      client_seq,
      client_msg_no,
      message_id: message?.id ?? '',
      message_seq: message?.seq ?? 0,
      timestamp: message?.at ?? this.clock.seconds(),
      reason,
    });
  }

  private take(connection: Connection, frame: SendFrame): { reason: number; message?: StoredMessage } {
    const { uid } = connection;
    if (!isSendFrame(frame)) return { reason: Reason.payloadError };
    const channel = channelKey(uid, frame.channel_id, frame.channel_type);
    const known = this.store.messageByNumber(frame.client_msg_no);
    if (known) {
      const again = known.from === uid && known.channel === channel;
      return again ? { reason: Reason.success, message: known } : { reason: Reason.payloadError };
    }
    if (isServiceOnly(frame.payload.type)) return { reason: Reason.notAllowSend };
    const reason = this.mayWrite(uid, frame.channel_id, frame.channel_type);
    if (reason !== Reason.success) return { reason };
    // Between two a mention reminds nobody: it came along with a forwarded text.
    const isCall = frame.channel_type === ChannelTypeGroup && !!frame.payload.mention;
    if (!this.sent.allows(uid) || (isCall && !this.mentions.allows(uid)))
      return { reason: Reason.systemError };
    const { client_msg_no: no, client_seq, setting } = frame;
    const payload = truePayload(this.store, uid, channel, frame.payload);
    const { written } = this.store;
    const message = this.keep({ channel, from: uid, payload, setting, no, client_seq });
    // With its quote, which may be far larger than what came.
    const kept = this.store.written;
    this.sent.count(uid, kept - written);
    this.bring(message, connection);
    this.sent.countFollows(uid, this.store.written - kept);
    return { reason, message };
  }

  /** A reason of the wire: success, or why not. */
  mayWrite(uid: string, id: string, type: number): number {
    if (type === ChannelTypeGroup) {
      const group = this.store.groups.get(id);
      if (!group) return Reason.channelNotExist;
      const member = this.store.member(id, uid);
      // Whoever still has the chat of an ended group open learns why nothing goes out.
      if (group.gone || !member) return Reason.subscriberNotExist;
      if (member.status !== SubscriberStatus.normal) return Reason.inBlacklist;
      return group.forbidden && !member.role ? Reason.notAllowSend : Reason.success;
    }
    const peer = this.store.users.get(id);
    if (!peer || (type !== ChannelTypePerson && type !== ChannelTypeCustomerService)) {
      return Reason.channelNotExist;
    }
    if (this.store.relation(id, uid)?.black || this.store.relation(uid, id)?.black) return Reason.inBlacklist;
    // Strangers must ask for friendship first; accounts of the service and its visitors know no friends.
    const me = this.store.users.get(uid);
    const known = id === uid || peer.category || me?.category || this.store.relation(id, uid)?.friend;
    return known ? Reason.success : Reason.notAllowSend;
  }

  /** Whoever a text mentions finds it again by a reminder. */
  private remind({ channel, from, id, seq, payload }: StoredMessage): void {
    const { mention } = payload;
    const groupNo = groupOfChannel(channel);
    if (!mention || groupNo === undefined) return;
    const uids = mention.all
      ? [...this.store.membersOf(groupNo)].map(({ uid }) => uid)
      : [...new Set(mention.uids)];
    this.addReminders(
      uids.filter((uid) => uid !== from && this.store.takesPart(uid, channel)),
      { channel, message_id: id, message_seq: seq, reminder_type: ReminderType.mentionMe, text: '[有人@我]' },
    );
  }

  addReminders(
    uids: string[],
    about: { channel: string; message_id: string; message_seq: number; reminder_type: number; text: string },
  ): void {
    if (!uids.length) return;
    for (const uid of uids) {
      const id = this.store.next();
      this.store.reminders.put(String(id), { id, uid, ...about, is_locate: 1, done: 0, version: id });
      if (about.reminder_type === ReminderType.mentionMe) this.forgetOldMentions(uid, about.channel);
    }
    this.events.command({ uids }, { channel: about.channel, cmd: 'syncReminders' });
  }

  /** Each "@所有人" of a large hall makes thousands of reminders, and most are never looked at. */
  private forgetOldMentions(uid: string, channel: string): void {
    const mentions = [...this.store.remindersOf(uid)].filter(
      (one) => one.channel === channel && one.reminder_type === ReminderType.mentionMe,
    );
    for (const { id } of mentions.slice(0, -KEPT_MENTIONS)) this.store.reminders.delete(String(id));
  }
}

function isSendFrame(frame: SendFrame): boolean {
  const { client_msg_no, client_seq, channel_id, channel_type, setting, payload } = frame;
  return (
    typeof client_msg_no === 'string' &&
    client_msg_no.length > 0 &&
    client_msg_no.length <= 64 &&
    Number.isSafeInteger(client_seq) &&
    typeof channel_id === 'string' &&
    Number.isInteger(channel_type) &&
    Number.isInteger(setting) &&
    setting >= 0 &&
    setting < 256 &&
    typeof payload === 'object' &&
    payload !== null &&
    Number.isInteger(payload.type) &&
    isMention(payload.mention) &&
    !isTooLarge(payload)
  );
}

function isMention(mention: Payload['mention']): boolean {
  if (mention === undefined) return true;
  if (typeof mention !== 'object' || mention === null) return false;
  return (
    mention.uids === undefined ||
    (Array.isArray(mention.uids) && mention.uids.every((uid) => typeof uid === 'string'))
  );
}
