import type { IMProvider, ReminderManager } from './api';
import type { Channel } from './Channel';
import type { Reminder } from './Conversation';
import { Turns } from './Turns';
import { looseEnd } from './warn';

/** What the user must not overlook, such as being mentioned: until it has been seen and reported. */
export class Reminders implements ReminderManager {
  readonly reminders: Reminder[] = [];
  private readonly turns = new Turns(() => this.request());
  private cursor = 0;

  constructor(
    private readonly provider: IMProvider,
    private readonly attach: (channel: Channel, reminders: Reminder[]) => void,
  ) {}

  of(channel: Channel): Reminder[] {
    return this.reminders.filter((reminder) => reminder.channel.isEqual(channel));
  }

  sync(): Promise<void> {
    return this.turns.run();
  }

  done(ids: number[]): Promise<void> {
    return looseEnd(this.report(ids));
  }

  private async request(): Promise<void> {
    const answers = (await this.provider.syncRemindersCallback?.(this.cursor)) ?? [];
    const changed = new Map<string, Channel>();
    for (const answer of answers) {
      this.cursor = Math.max(this.cursor, answer.version);
      const known = this.reminders.find(({ reminderID }) => reminderID === answer.reminderID);
      if (known && known.version >= answer.version) continue;
      if (answer.done) this.drop([answer.reminderID]);
      // Seen on this page, though the service hasn't heard of it yet.
      else if (known) Object.assign(known, answer, { done: known.done });
      else this.reminders.push(answer);
      changed.set(answer.channel.getChannelKey(), answer.channel);
    }
    this.attachAgain(changed.values());
  }

  private async report(ids: number[]): Promise<void> {
    if (ids.length === 0) return;
    const reported = this.reminders.filter(({ reminderID }) => ids.includes(reminderID));
    for (const reminder of reported) reminder.done = true;
    await this.provider.reminderDoneCallback?.(ids);
    this.drop(ids);
    const channels = new Map(reported.map(({ channel }) => [channel.getChannelKey(), channel]));
    this.attachAgain(channels.values());
  }

  private drop(ids: number[]): void {
    for (const id of ids) {
      const index = this.reminders.findIndex(({ reminderID }) => reminderID === id);
      if (index >= 0) this.reminders.splice(index, 1);
    }
  }

  private attachAgain(channels: Iterable<Channel>): void {
    for (const channel of channels) this.attach(channel, this.of(channel));
  }
}
