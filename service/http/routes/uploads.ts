import { randomBytes } from 'node:crypto';
import type { Family } from '../../Family.ts';
import { isOpen, sessionOf } from '../../store/sessions.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { type ReceivedFile, receiveFile, type Upload } from '../uploads.ts';

const TICKET_MS = 10 * 60_000;
/** Of one person, so that nobody voids those of others. */
const MOST_TICKETS = 1_000;
const EXPIRED = '上传地址已失效，请重试';

interface Ticket {
  uid: string;
  /** The login that asked: the address ends with it. */
  login: string;
  upload: Upload;
  expires: number;
}

/** Pages ask for an address first, then send the file there. */
export const uploads =
  (families: Family[]): Routes =>
  (api, service) => {
    const { clock, files, store } = service;
    const sorts = new Map(families.flatMap((family) => Object.entries(family.uploads ?? {})));
    /** One upload each: the address works without the login token, which other origins may not see. */
    const tickets = new Map<string, Ticket>();

    api.get('/file/upload', async ({ uid, headers, query, protocol, host }) => {
      const fields = new Fields(query);
      const upload = sorts.get(fields.text('type', 'chat'));
      const path = fields.text('path', '', 500);
      if (!upload || path.split(/[/\\]/).includes('..')) throw new Refusal('文件路径不正确');
      upload.allow?.(service, uid, path);
      const now = clock.steady();
      for (const [old, { expires }] of tickets) if (expires < now) tickets.delete(old);
      const own = [...tickets].filter(([, one]) => one.uid === uid);
      if (own.length >= MOST_TICKETS) tickets.delete(own[0]![0]);
      const ticket = randomBytes(16).toString('hex');
      const login = sessionOf(store, headers.token)!.key;
      tickets.set(ticket, { uid, login, upload, expires: now + TICKET_MS });
      return { url: `${protocol}://${host}${api.prefix}/file/upload/${ticket}` };
    });

    type WithTicket = { Params: { ticket: string } };
    api.post<WithTicket>('/file/upload/:ticket', { config: { open: true } }, async (request) => {
      const ticket = tickets.get(request.params.ticket);
      tickets.delete(request.params.ticket);
      if (!ticket || ticket.expires < clock.steady()) throw new Refusal(EXPIRED);
      const { uid, login, upload } = ticket;
      const expectLogin = () => {
        if (!isOpen(store, login)) throw new Refusal(EXPIRED);
      };
      expectLogin();
      request.uid = uid;
      const check = (file: ReceivedFile) => {
        // It may have ended while the file came.
        expectLogin();
        return upload.check?.(file);
      };
      const file = await receiveFile(request, files, { ...upload, check });
      await upload.received?.(service, uid, file);
      return { path: `file/${file.path}` };
    });
  };
