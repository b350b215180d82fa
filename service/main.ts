import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import type { PageSettings } from '../src/base/Utils/pageSettings.ts';
import { Clock } from './Clock.ts';
import { Control } from './control/Control.ts';
import { Files } from './files/Files.ts';
import { servePageLive } from './http/livePage.ts';
import { servePage, serveSettings } from './http/page.ts';
import { channels } from './http/routes/channels.ts';
import { chatSettings } from './http/routes/chatSettings.ts';
import { common } from './http/routes/common.ts';
import { contacts } from './http/routes/contacts.ts';
import { conversations } from './http/routes/conversations.ts';
import { favorites } from './http/routes/favorites.ts';
import { files } from './http/routes/files.ts';
import { friends } from './http/routes/friends.ts';
import { groupApprovals } from './http/routes/groupApprovals.ts';
import { groupManagement } from './http/routes/groupManagement.ts';
import { groupMembers } from './http/routes/groupMembers.ts';
import { groups } from './http/routes/groups.ts';
import { labels } from './http/routes/labels.ts';
import { login } from './http/routes/login.ts';
import { messages } from './http/routes/messages.ts';
import { profile } from './http/routes/profile.ts';
import { search } from './http/routes/search.ts';
import { stickers } from './http/routes/stickers.ts';
import { users } from './http/routes/users.ts';
import { createServer } from './http/server.ts';
import { Chat } from './im/Chat.ts';
import { Events } from './im/Events.ts';
import { Sockets } from './im/Sockets.ts';
import type { Service } from './Service.ts';
import { addLargeAccount } from './seed/large.ts';
import { CUSTOMER_SERVICE_UID } from './seed/people.ts';
import { changeSamplePassword, seed } from './seed/seed.ts';
import { lockFolder } from './store/folderLock.ts';
import { Store } from './store/Store.ts';

export interface ServiceOptions {
  /** Where the service keeps what it knows. One service for each folder. */
  dataDir: string;
  /** 0, the default, takes any free port. */
  port?: number;
  /** Only this machine reaches the service unless told otherwise. */
  host?: string;
  /** Of all sample accounts whose owners haven't chosen one of their own. */
  password: string;
  /** The page to serve: a build, or the project itself with live reload. */
  page?: { built: string } | { source: string };
  pageSettings?: Partial<PageSettings>;
  /** Adds an account with a thousand conversations and a group of two thousand members. */
  large?: boolean;
  /** For tests only: gives the running service a `control`. */
  controlled?: boolean;
  /** Stands in for sending an SMS. */
  announceCode?: (phone: string, code: string) => void;
}

export interface RunningService {
  /** Such as "http://127.0.0.1:3000". */
  address: string;
  port: number;
  password: string;
  control?: Control;
  stop(): Promise<void>;
}

const families = [
  common,
  login,
  users,
  profile,
  friends,
  contacts,
  labels,
  channels,
  chatSettings,
  conversations,
  messages,
  groups,
  groupMembers,
  groupManagement,
  groupApprovals,
  files,
  favorites,
  search,
  stickers,
];

export async function startService(options: ServiceOptions): Promise<RunningService> {
  const { port = 0, host = '127.0.0.1', password, page, announceCode = () => {} } = options;
  const dataDir = resolve(options.dataDir);
  const clock = new Clock();
  const unlock = await lockFolder(dataDir);
  const store = new Store(dataDir);
  const sockets = new Sockets(() => store.flush());
  const events = new Events(store, sockets, clock);
  const chat = new Chat(store, sockets, events, clock);
  sockets.handle(chat);
  const service: Service = {
    clock,
    store,
    sockets,
    events,
    chat,
    files: new Files(join(dataDir, 'files')),
    announceCode,
  };
  const close = () => {
    store.close();
    unlock();
  };
  if (store.isEmpty) await store.fill(() => seed(service, password));
  else await changeSamplePassword(store, password);
  if (options.large) addLargeAccount(service);
  const control = options.controlled ? new Control(service) : undefined;
  const server = createServer(service, families, control);
  if (page) {
    const folder = 'built' in page ? page.built : join(page.source, 'public');
    // The shell, too, asks the service that its page comes from.
    const own = { serviceURL: '', customerServiceUID: CUSTOMER_SERVICE_UID, ...options.pageSettings };
    serveSettings(server, resolve(folder), own);
    if ('built' in page) servePage(server, resolve(page.built));
    else await servePageLive(server, page.source);
  }
  sockets.attach(server.server);
  await server.listen({ port, host }).catch((error) => {
    sockets.stop();
    close();
    throw error;
  });
  const taken = (server.server.address() as AddressInfo).port;
  return {
    address: `http://${host}:${taken}`,
    port: taken,
    password,
    control,
    async stop() {
      sockets.stop();
      await server.close();
      close();
    },
  };
}
