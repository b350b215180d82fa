import type { IncomingMessage } from 'node:http';
import type { WebSocket } from 'ws';
import type { ErrandList } from './http/Errands.ts';
import type { Routes } from './http/server.ts';
import type { Upload } from './http/uploads.ts';
import type { Service } from './Service.ts';
import type { Member } from './store/records.ts';

/** One feature of the service. Its rows, rules, routes and samples stand in a folder of its own. */
export interface Family {
  name: string;
  routes: Routes[];
  /** Fills in sample data: once for each data folder, also for one that has been in use. */
  samples?(service: Service): void | Promise<void>;
  /** The service starts, before anybody reaches it. Its clock may be another than last time. */
  starts?(service: Service): void;
  /** What the schedule calls, by the kind of work. Names begin with the family's. */
  due?: Record<string, (service: Service, key: string, at: number) => void>;
  /** Somebody has become a member of a group; `before` is what was kept of an earlier time in it. */
  joined?(service: Service, groupNo: string, uid: string, before?: Readonly<Member>): void;
  /** Somebody has left a group of their own accord. */
  left?(service: Service, groupNo: string, uid: string): void;
  /** A group is about to be disbanded, and still has its members. */
  ending?(service: Service, groupNo: string): void;
  /** Members of a group have come or gone, or their roles have changed. */
  membersChanged?(service: Service, groupNo: string): void;
  /** What GET file/upload takes, by its `type`. */
  uploads?: Record<string, Upload>;
  /** Connections of its own, by path. */
  sockets?: Record<string, (service: Service, socket: WebSocket, request: IncomingMessage) => void>;
  errands?: ErrandList;
}
