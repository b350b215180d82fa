import { type SeedName, uidOf } from '../../service/seed/people.ts';
import type { Corvale } from '../fixture.ts';
import type { Dice } from './Dice.ts';

const PAGE = 50;

export interface Chat {
  name: string;
  id: string;
  type: number;
}

export const staying: Chat = { name: '苍屿公会 · 运营群', id: 'g_880214', type: 2 };
/** People leave this one and are brought back. */
export const coming: Chat = { name: '声音练习室', id: 'g_700501', type: 2 };
/** Owns that group, never leaves it, and brings the others back. */
export const host: SeedName = '白榆';

export interface HeldMessage {
  no: string;
  from: string;
  text: string;
  revoked: boolean;
}

export interface HeldChat {
  name: string;
  unread: number;
  mentioned: boolean;
}

interface MessageReply {
  message_seq: number;
  client_msg_no: string;
  from_uid: string;
  is_deleted: number;
  revoke: number;
  payload: { content?: string };
}

interface ListReply {
  conversations: { channel_id: string; channel_type: number; unread: number }[];
  users: { uid: string; name: string; remark: string }[];
  groups: { group_no: string; name: string }[];
}

/** Somebody who uses the chat, and what the service holds for them. */
export abstract class Person {
  readonly uid: string;
  private written = 0;

  constructor(
    readonly name: SeedName,
    protected readonly friends: readonly SeedName[],
    protected readonly corvale: Corvale,
    protected readonly dice: Dice,
  ) {
    this.uid = uidOf(name);
  }

  abstract connect(): Promise<void>;

  /** Does one thing. What can't be done at the moment is left. */
  abstract act(): Promise<void>;

  /** Fails unless this person sees what the service holds. */
  abstract check(): Promise<void>;

  /** No two are the same, and each tells who wrote it. */
  protected newText(): string {
    this.written += 1;
    return `${this.name}写的第${this.written}句。${'嗯'.repeat(this.dice.between(0, 30))}`;
  }

  /** Of somebody who has left the group, after a while. */
  protected async comeBack(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, this.dice.between(500, 4000)));
    await this.ask('POST', `groups/${coming.id}/members`, { members: [this.uid] }, host);
  }

  /** The service is away or fails at times, so whatever must be known is asked for again. */
  protected async ask<T>(method: string, path: string, body?: unknown, as = this.name): Promise<T> {
    for (let tries = 1; ; tries += 1) {
      try {
        return (await this.corvale.request(as, method, path, body)) as T;
      } catch (failure) {
        if (tries === 20) throw failure;
        await new Promise((resolve) => setTimeout(resolve, 300));
      }
    }
  }

  /** All messages of a chat, the oldest first. */
  async held({ id, type }: Chat): Promise<HeldMessage[]> {
    const all: MessageReply[] = [];
    for (let page: MessageReply[] | undefined; !page || page.length === PAGE; all.push(...page)) {
      const start_message_seq = (all.at(-1)?.message_seq ?? 0) + 1;
      const wanted = { channel_id: id, channel_type: type, start_message_seq, pull_mode: 1, limit: PAGE };
      page = (await this.ask<{ messages: MessageReply[] }>('POST', 'message/channel/sync', wanted)).messages;
    }
    return all
      .filter((message) => !message.is_deleted)
      .map((message) => ({
        no: message.client_msg_no,
        from: message.from_uid,
        text: message.payload.content ?? '',
        revoked: message.revoke === 1,
      }));
  }

  async heldChats(): Promise<(Chat & HeldChat)[]> {
    const { conversations, users, groups } = await this.ask<ListReply>('POST', 'conversation/sync', {});
    const reminders = await this.ask<{ channel_id: string; done: number }[]>(
      'POST',
      'message/reminder/sync',
      {},
    );
    const names = new Map([
      ...users.map(({ uid, name, remark }) => [uid, remark || name] as const),
      ...groups.map(({ group_no, name }) => [group_no, name] as const),
    ]);
    return conversations.map(({ channel_id: id, channel_type: type, unread }) => ({
      id,
      type,
      name: names.get(id)!,
      unread,
      mentioned: reminders.some(({ channel_id, done }) => channel_id === id && !done),
    }));
  }
}
