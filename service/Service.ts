import type { Clock } from './Clock.ts';
import type { DailyLimit } from './DailyLimit.ts';
import type { Effort } from './Effort.ts';
import type { Family } from './Family.ts';
import type { Files } from './files/Files.ts';
import type { Answers } from './http/Answers.ts';
import type { Chat } from './im/Chat.ts';
import type { Events } from './im/Events.ts';
import type { Sockets } from './im/Sockets.ts';
import type { Schedule } from './Schedule.ts';
import type { Store } from './store/Store.ts';

/** What routes and connections work with: one of these for each running service. */
export interface Service {
  clock: Clock;
  store: Store;
  sockets: Sockets;
  events: Events;
  /** Of messages and requests. */
  sent: DailyLimit;
  effort: Effort;
  chat: Chat;
  /** The sample people take part in the halls by themselves. */
  living: boolean;
  /** Carries out each write once, however often it's asked for. */
  answers: Answers;
  schedule: Schedule;
  files: Files;
  /** All features, for what each must hear of. */
  families: readonly Family[];
  /** Where the page of the desktop shell comes from. */
  shellOrigin: string;
  /** Stands in for sending an SMS. */
  announceCode: (phone: string, code: string) => void;
}
