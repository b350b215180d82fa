import type { Clock } from './Clock.ts';
import type { Files } from './files/Files.ts';
import type { Chat } from './im/Chat.ts';
import type { Events } from './im/Events.ts';
import type { Sockets } from './im/Sockets.ts';
import type { Store } from './store/Store.ts';

/** What routes and connections work with: one of these for each running service. */
export interface Service {
  clock: Clock;
  store: Store;
  sockets: Sockets;
  events: Events;
  chat: Chat;
  files: Files;
  /** Stands in for sending an SMS. */
  announceCode: (phone: string, code: string) => void;
}
