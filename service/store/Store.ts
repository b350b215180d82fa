import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { SubscriberStatus } from '../../src/base/Service/Const.ts';
import { groupKey, groupOfChannel, people } from './channels.ts';
import { Journal } from './Journal.ts';
import type {
  EventRow,
  Extra,
  Favorite,
  FriendApply,
  Group,
  HallFavorite,
  Invitation,
  Label,
  Member,
  Relation,
  Reminder,
  Session,
  Side,
  StoredMessage,
  User,
  Visitor,
} from './records.ts';
import { type RowWatcher, Table } from './Table.ts';

/** Everything the service knows: rows in memory, kept on disk by the journal, with the look-ups that the routes need. */
export class Store {
  private count = 0;
  private readonly journal: Journal;
  private readonly tables = new Map<string, Table<object>>();

  private readonly byPhone = new Map<string, string>();
  private readonly messages = new Map<string, StoredMessage[]>();
  private readonly byNumber = new Map<string, StoredMessage>();
  private readonly byID = new Map<string, StoredMessage>();
  private readonly members = new Map<string, Map<string, Member>>();
  private readonly memberCounts = new Map<string, number>();
  private readonly groupsOfUser = new Map<string, Set<string>>();
  private readonly peersOfUser = new Map<string, Set<string>>();
  private readonly sidesOfUser = new Map<string, Map<string, Side>>();
  private readonly relationsOfUser = new Map<string, Map<string, Relation>>();
  private readonly appliesTo = new Map<string, Map<string, FriendApply>>();
  private readonly remindersOfUser = new Map<string, Map<number, Reminder>>();
  private readonly extrasOfChannel = new Map<string, Map<string, Extra>>();

  readonly users: Table<User>;
  readonly visitors: Table<Visitor>;
  readonly sessions: Table<Session>;
  readonly groups: Table<Group>;
  readonly memberRows: Table<Member>;
  readonly invitations: Table<Invitation>;
  readonly relations: Table<Relation>;
  readonly applies: Table<FriendApply>;
  readonly labels: Table<Label>;
  readonly messageRows: Table<StoredMessage>;
  readonly extras: Table<Extra>;
  readonly sides: Table<Side>;
  readonly reminders: Table<Reminder>;
  readonly events: Table<EventRow>;
  readonly favorites: Table<Favorite>;
  readonly hallFavorites: Table<HallFavorite>;
  /** Sticker categories that users have added: "uid|category". */
  readonly stickers: Table<{ at: number }>;
  /** Hash of the password that the sample accounts share until their owners choose another: under "password". */
  readonly samples: Table<{ hash: string }>;
  /** Read receipts: one row for a message and a reader. */
  readonly reads: Table<{ at: number }>;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true });
    this.journal = new Journal(join(folder, 'state.jsonl'), () => this.count);

    this.users = this.table('users', (next, before) => {
      if (before?.phone) this.byPhone.delete(before.phone);
      if (next?.phone) this.byPhone.set(next.phone, next.uid);
    });
    this.visitors = this.table('visitors');
    this.sessions = this.table('sessions');
    this.groups = this.table('groups');
    this.memberRows = this.table('members', (next, before) => {
      const { group_no, uid } = (next ?? before) as Member;
      index(this.members, group_no, uid, next);
      const change = Number(!!next && !next.is_deleted) - Number(!!before && !before.is_deleted);
      this.memberCounts.set(group_no, this.memberCount(group_no) + change);
      const groups = this.groupsOfUser.get(uid) ?? new Set();
      if (next && !next.is_deleted) groups.add(group_no);
      else groups.delete(group_no);
      this.groupsOfUser.set(uid, groups);
    });
    this.invitations = this.table('invitations');
    this.relations = this.table('relations', (next, before) => {
      const { uid, other } = (next ?? before) as Relation;
      index(this.relationsOfUser, uid, other, next);
    });
    this.applies = this.table('applies', (next, before) => {
      const { to, from } = (next ?? before) as FriendApply;
      index(this.appliesTo, to, from, next);
    });
    this.labels = this.table('labels');
    this.messageRows = this.table('messages', (next) => {
      if (next) this.indexMessage(next);
    });
    this.extras = this.table('extras', (next, before) => {
      const { channel, id } = (next ?? before) as Extra;
      index(this.extrasOfChannel, channel, id, next);
    });
    this.sides = this.table('sides', (next, before) => {
      const { uid, channel } = (next ?? before) as Side;
      index(this.sidesOfUser, uid, channel, next);
    });
    this.reminders = this.table('reminders', (next, before) => {
      const { uid, id } = (next ?? before) as Reminder;
      index(this.remindersOfUser, uid, id, next);
    });
    this.events = this.table('events');
    this.favorites = this.table('favorites');
    this.hallFavorites = this.table('hallFavorites');
    this.stickers = this.table('stickers');
    this.samples = this.table('samples');
    this.reads = this.table('reads');

    let read = 0;
    this.journal.load(([counter, changes]) => {
      this.count = counter;
      read += changes.length;
      for (const [name, key, row, patch] of changes) this.table(name).restore(key, row, patch === 1);
    });
    this.journal.open();
    let rows = 0;
    for (const table of this.tables.values()) rows += table.size;
    if (read > 2 * rows + 1_000) this.compact();
  }

  /** True before the first start has put people into it. */
  get isEmpty(): boolean {
    return this.users.size === 0;
  }

  /** The next number of the one counter behind versions, events, reminders and message ids. */
  next(): number {
    this.count += 1;
    return this.count;
  }

  get counter(): number {
    return this.count;
  }

  /** How much all changes since the start take, in characters. */
  get written(): number {
    return this.journal.added;
  }

  /** What was changed is on disk after this. */
  flush(): void {
    this.journal.flush();
  }

  /** Builds a first state: it reaches the disk whole, at the end, or not at all. */
  async fill(build: () => Promise<void>): Promise<void> {
    this.journal.rest();
    await build();
    this.compact();
  }

  /** Writes a fresh snapshot, which also drops the log of changes so far. */
  compact(): void {
    this.journal.compact(this.snapshot());
  }

  close(): void {
    this.journal.close();
  }

  private *snapshot(): Generator<[string, string, object]> {
    for (const [name, table] of this.tables) {
      for (const [key, row] of table.entries()) yield [name, key, row];
    }
  }

  /**
   * The rows of this name. They are kept whether or not anybody asks for them: another version of the service
   * may have written them into this folder. `added` gives later fields to rows, and to records within them, that
   * lack them.
   */
  table<T extends object>(
    name: string,
    watcher?: RowWatcher<Readonly<T>>,
    added?: Partial<NoInfer<T>>,
  ): Table<T> {
    const known = this.tables.get(name) as unknown as Table<T> | undefined;
    const table = known ?? new Table<T>(name, this.journal);
    if (!known) this.tables.set(name, table as unknown as Table<object>);
    if (added) table.complete(added);
    if (watcher) table.watch(watcher);
    return table;
  }

  private indexMessage(message: StoredMessage): void {
    let list = this.messages.get(message.channel);
    if (!list) {
      list = [];
      this.messages.set(message.channel, list);
      if (groupOfChannel(message.channel) === undefined) {
        for (const uid of people(message.channel)) {
          const peers = this.peersOfUser.get(uid) ?? new Set();
          this.peersOfUser.set(uid, peers.add(message.channel));
        }
      }
    }
    list[message.seq - 1] = message;
    this.byNumber.set(message.no, message);
    this.byID.set(message.id, message);
  }

  userByPhone(phone: string): Readonly<User> | undefined {
    const uid = this.byPhone.get(phone);
    return uid === undefined ? undefined : this.users.get(uid);
  }

  // Messages

  /** All messages of a chat in order; number n stands at n - 1. */
  messagesOf(channel: string): readonly StoredMessage[] {
    return this.messages.get(channel) ?? [];
  }

  lastSeq(channel: string): number {
    return this.messages.get(channel)?.length ?? 0;
  }

  messageByNumber(no: string): StoredMessage | undefined {
    return this.byNumber.get(no);
  }

  messageByID(id: string): StoredMessage | undefined {
    return this.byID.get(id);
  }

  extrasOf(channel: string): Iterable<Extra> {
    return this.extrasOfChannel.get(channel)?.values() ?? [];
  }

  changeExtra(message: StoredMessage, fields: Partial<Extra>): Extra {
    const { id, channel, seq } = message;
    const version = this.next();
    return this.extras.get(id)
      ? this.extras.patch(id, { ...fields, version })
      : this.extras.put(id, { id, channel, seq, version, ...fields });
  }

  // One user's side of a chat

  side(uid: string, channel: string): Readonly<Side> {
    return this.sidesOfUser.get(uid)?.get(channel) ?? { uid, channel };
  }

  sidesOf(uid: string): Iterable<Side> {
    return this.sidesOfUser.get(uid)?.values() ?? [];
  }

  changeSide(uid: string, channel: string, fields: Partial<Side>): Readonly<Side> {
    const key = `${uid}|${channel}`;
    return this.sides.get(key)
      ? this.sides.patch(key, fields)
      : this.sides.put(key, { uid, channel, ...fields });
  }

  // Groups

  member(groupNo: string, uid: string): Readonly<Member> | undefined {
    const member = this.members.get(groupNo)?.get(uid);
    return member?.is_deleted ? undefined : member;
  }

  /** Whether somebody takes part in a group: those on its blacklist don't. */
  isMember(groupNo: string, uid: string): boolean {
    return this.member(groupNo, uid)?.status === SubscriberStatus.normal;
  }

  /** Every record of the group, of those who left too. */
  memberRecords(groupNo: string): Iterable<Member> {
    return this.members.get(groupNo)?.values() ?? [];
  }

  /** Also of somebody who left. */
  memberRecord(groupNo: string, uid: string): Readonly<Member> | undefined {
    return this.members.get(groupNo)?.get(uid);
  }

  *membersOf(groupNo: string): Generator<Member> {
    for (const member of this.memberRecords(groupNo)) if (!member.is_deleted) yield member;
  }

  memberCount(groupNo: string): number {
    return this.memberCounts.get(groupNo) ?? 0;
  }

  groupsOf(uid: string): Iterable<string> {
    return this.groupsOfUser.get(uid) ?? [];
  }

  changeMember(groupNo: string, uid: string, fields: Partial<Member>): Readonly<Member> {
    return this.memberRows.patch(`${groupNo}|${uid}`, { ...fields, version: this.next() });
  }

  // People

  relation(uid: string, other: string): Readonly<Relation> | undefined {
    return this.relationsOfUser.get(uid)?.get(other);
  }

  relationsOf(uid: string): Iterable<Relation> {
    return this.relationsOfUser.get(uid)?.values() ?? [];
  }

  changeRelation(uid: string, other: string, fields: Partial<Relation>): Readonly<Relation> {
    const key = `${uid}|${other}`;
    const version = this.next();
    if (this.relations.get(key)) return this.relations.patch(key, { ...fields, version });
    const blank = { remark: '', friend: 0, black: 0, is_deleted: 0, source: '' };
    return this.relations.put(key, { uid, other, ...blank, ...fields, version });
  }

  appliesFor(uid: string): Iterable<FriendApply> {
    return this.appliesTo.get(uid)?.values() ?? [];
  }

  remindersOf(uid: string): Iterable<Reminder> {
    return this.remindersOfUser.get(uid)?.values() ?? [];
  }

  // Chats

  /** The chats in which this user takes part, with or without messages. */
  *chatsOf(uid: string): Generator<string> {
    yield* this.peersOfUser.get(uid) ?? [];
    for (const groupNo of this.groupsOf(uid)) yield groupKey(groupNo);
  }

  takesPart(uid: string, channel: string): boolean {
    const group = groupOfChannel(channel);
    return group === undefined ? people(channel).includes(uid) : this.isMember(group, uid);
  }
}

function index<K, L, V>(map: Map<K, Map<L, V>>, key: K, inner: L, value: V | undefined): void {
  let rows = map.get(key);
  if (!rows) {
    rows = new Map();
    map.set(key, rows);
  }
  if (value) rows.set(inner, value);
  else rows.delete(inner);
}
