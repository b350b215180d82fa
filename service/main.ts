import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import { pageOrigin } from '../desktop/core/address.ts';
import type { PageSettings } from '../src/base/Utils/pageSettings.ts';
import { Clock } from './Clock.ts';
import { Control } from './control/Control.ts';
import { DailyLimit } from './DailyLimit.ts';
import { decorations } from './decorations/family.ts';
import { Effort } from './Effort.ts';
import type { Family } from './Family.ts';
import { Files } from './files/Files.ts';
import { finance } from './finance/family.ts';
import { guild } from './guild/family.ts';
import { hall } from './hall/family.ts';
import { hallHistory } from './hall/history.ts';
import { Answers } from './http/Answers.ts';
import { Errands } from './http/Errands.ts';
import { servePageLive } from './http/livePage.ts';
import { messenger } from './http/messenger.ts';
import { servePage, serveSettings } from './http/page.ts';
import { uploads } from './http/routes/uploads.ts';
import { createServer } from './http/server.ts';
import { Chat } from './im/Chat.ts';
import { Events } from './im/Events.ts';
import { Sockets } from './im/Sockets.ts';
import { moments } from './moments/family.ts';
import { reports } from './reports/family.ts';
import { rtc } from './rtc/family.ts';
import { Schedule } from './Schedule.ts';
import type { Service } from './Service.ts';
import { addLargeAccount } from './seed/large.ts';
import { CUSTOMER_SERVICE_UID } from './seed/people.ts';
import { changeSamplePassword, seed } from './seed/seed.ts';
import { lockFolder } from './store/folderLock.ts';
import { Store } from './store/Store.ts';
import { wallet } from './wallet/family.ts';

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
  /** Adds an account with a thousand conversations, a group of two thousand members and ten busy halls. */
  large?: boolean;
  /** The families whose sample data it has beside people, groups and chats. */
  samples?: 'all' | string[];
  /** Lets the sample people take part in the halls by themselves while they aren't logged in. */
  living?: boolean;
  /** For tests only: the time at which it starts, in milliseconds. */
  startAt?: number;
  /** For tests only: where the page of the desktop shell comes from. */
  shellOrigin?: string;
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
  /** Where a developer does what others would do in real life, such as paying an order. */
  errands: { title: string; address: string }[];
  control?: Control;
  stop(): Promise<void>;
}

/** In the order in which their samples are filled in. */
// biome-ignore format: one a line, so that additions don't meet
const families: Family[] = [
  messenger,
  hall,
  hallHistory,
  reports,
  guild,
  finance,
  wallet,
  decorations,
  rtc,
  moments,
];

export async function startService(options: ServiceOptions): Promise<RunningService> {
  const dataDir = resolve(options.dataDir);
  const unlock = await lockFolder(dataDir);
  try {
    const running = await startIn(dataDir, options);
    return { ...running, stop: () => running.stop().then(unlock) };
  } catch (error) {
    unlock();
    throw error;
  }
}

async function startIn(dataDir: string, options: ServiceOptions): Promise<RunningService> {
  const { port = 0, host = '127.0.0.1', password, page, announceCode = () => {} } = options;
  const clock = new Clock(options.startAt);
  const store = new Store(dataDir);
  const effort = new Effort(clock);
  const sockets = new Sockets(() => store.flush(), effort);
  const events = new Events(store, sockets, clock);
  const sent = new DailyLimit(clock, 100_000_000);
  const chat = new Chat(store, sockets, events, clock, sent);
  sockets.handle(chat);
  const service: Service = {
    clock,
    store,
    sockets,
    events,
    chat,
    sent,
    effort,
    living: !!options.living,
    answers: new Answers(store, clock),
    schedule: new Schedule(store, clock),
    files: new Files(join(dataDir, 'files'), new DailyLimit(clock, 2_000_000_000)),
    families,
    shellOrigin: options.shellOrigin ?? pageOrigin,
    announceCode,
  };
  const { schedule } = service;
  for (const [kind, work] of families.flatMap(({ due = {} }) => Object.entries(due))) {
    schedule.handle(kind, (key, at) => work(service, key, at));
  }
  const errands = new Errands(service, families);
  const close = () => {
    schedule.stop();
    store.close();
  };
  if (store.isEmpty) await store.fill(() => seed(service, password));
  else await changeSamplePassword(store, password);
  await addSamples(service, options.samples ?? []);
  if (options.large) addLargeAccount(service);
  for (const family of families) family.starts?.(service);
  const control = options.controlled ? new Control(service, errands) : undefined;
  const routes = [...families.flatMap((family) => family.routes), uploads(families), errands.routes];
  const server = createServer(service, routes, control);
  if (page) {
    const folder = 'built' in page ? page.built : join(page.source, 'public');
    // The shell, too, asks the service that its page comes from.
    const own = { serviceURL: '', customerServiceUID: CUSTOMER_SERVICE_UID, ...options.pageSettings };
    serveSettings(server, resolve(folder), own);
    if ('built' in page) servePage(server, resolve(page.built));
    else await servePageLive(server, page.source);
  }
  for (const [path, accept] of families.flatMap((family) => Object.entries(family.sockets ?? {}))) {
    sockets.accept(path, (socket, request) => accept(service, socket, request));
  }
  sockets.attach(server.server);
  await server.listen({ port, host }).catch((error) => {
    sockets.stop();
    close();
    throw error;
  });
  schedule.start();
  const taken = (server.server.address() as AddressInfo).port;
  const address = `http://${host}:${taken}`;
  return {
    address,
    errands: errands.pages.map(({ title, path }) => ({ title, address: address + path })),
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

/** Once for each family and data folder. The mark and the samples reach the disk together. */
async function addSamples(service: Service, wanted: 'all' | string[]): Promise<void> {
  const marks = service.store.table<{ at: number }>('sampled');
  for (const { name, samples } of families) {
    if (!samples || marks.get(name) || (wanted !== 'all' && !wanted.includes(name))) continue;
    await samples(service);
    marks.put(name, { at: service.clock.now() });
  }
  service.store.flush();
}
