import { randomBytes } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { shownType } from '../../files/fileTypes.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { receiveFile } from '../uploads.ts';

const TICKET_MS = 10 * 60_000;
const MOST_TICKETS = 10_000;
/** Drawings and sample files that every fresh service shows. */
const SAMPLES = fileURLToPath(new URL('../../seed/', import.meta.url));

export const files: Routes = (api, { store, clock, files }) => {
  const open = { config: { open: true } };
  /** One upload each: the address works without the login token, which other origins may not see. */
  const tickets = new Map<string, number>();

  api.get('/file/upload', async ({ query, protocol, host }) => {
    const path = new Fields(query).text('path', undefined, 500);
    if (path.split(/[/\\]/).includes('..')) throw new Refusal('文件路径不正确');
    if (tickets.size >= MOST_TICKETS) tickets.delete(tickets.keys().next().value as string);
    const ticket = randomBytes(16).toString('hex');
    tickets.set(ticket, clock.now() + TICKET_MS);
    return { url: `${protocol}://${host}${api.prefix}/file/upload/${ticket}` };
  });

  api.post<{ Params: { ticket: string } }>('/file/upload/:ticket', open, async (request) => {
    const { ticket } = request.params;
    const expires = tickets.get(ticket) ?? 0;
    tickets.delete(ticket);
    if (expires < clock.now()) throw new Refusal('上传地址已失效，请重试');
    return { path: `file/${await receiveFile(request, files)}` };
  });

  type Named = { Params: { name: string }; Querystring: { filename?: string } };
  api.get<Named>('/file/:name', open, (request, reply) =>
    sendFile(request, reply, request.params.name, files.folder),
  );
  api.get<Named>('/file/sample/:name', open, (request, reply) =>
    sendFile(request, reply, request.params.name, `${SAMPLES}files`),
  );

  /** Avatars have lasting addresses, to which pages add a version: with one they can be kept, without they must be asked for. */
  function sendAvatar(request: FastifyRequest, reply: FastifyReply, avatar: string): FastifyReply {
    const versioned = new Fields(request.query).has('v');
    reply.headers(SAFE).header('cache-control', versioned ? 'public, max-age=86400' : 'no-cache');
    const sample = avatar.startsWith('seed/');
    if (sample) reply.type('image/svg+xml');
    else reply.type(shownType(avatar) ?? 'application/octet-stream');
    return sample
      ? reply.sendFile(avatar.slice('seed/'.length), SAMPLES, PLAIN)
      : reply.sendFile(avatar, files.folder, PLAIN);
  }

  type WithID = { Params: { id: string } };
  api.get<WithID>('/users/:id/avatar', open, (request, reply) => {
    const { id } = request.params;
    return sendAvatar(request, reply, store.users.get(id)?.avatar || drawing('people', 14, id));
  });
  api.get<WithID>('/groups/:id/avatar', open, (request, reply) => {
    const { id } = request.params;
    return sendAvatar(request, reply, store.groups.get(id)?.avatar || drawing('groups', 8, id));
  });
  api.get<WithID>('/organizations/:id/logo', open, (request, reply) =>
    sendAvatar(request, reply, drawing('groups', 8, request.params.id)),
  );
};

const PLAIN = { cacheControl: false, contentType: false };
/** Whatever a file holds, it runs no script and is taken for nothing else. */
const SAFE = {
  'x-content-type-options': 'nosniff',
  'content-security-policy':
    "default-src 'none'; style-src 'unsafe-inline'; img-src 'self'; media-src 'self'; sandbox",
  'cross-origin-resource-policy': 'cross-origin',
};

function sendFile(
  { query }: FastifyRequest<{ Querystring: { filename?: string } }>,
  reply: FastifyReply,
  name: string,
  folder: string,
): FastifyReply {
  const type = shownType(name);
  reply.headers(SAFE).header('cache-control', 'public, max-age=31536000, immutable');
  reply.type(type ?? 'application/octet-stream');
  const { filename } = query;
  if (!type || filename) {
    reply.header(
      'content-disposition',
      `attachment${filename ? `; filename*=UTF-8''${encoded(filename)}` : ''}`,
    );
  }
  return reply.sendFile(name, folder, PLAIN);
}

/** A file name as headers carry it. */
function encoded(name: string): string {
  const short = [...name].slice(0, 200).join('');
  return encodeURIComponent(short).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`);
}

/** One of the numbered drawings, always the same for the same id. */
function drawing(folder: 'people' | 'groups', count: number, id: string): string {
  let sum = 0;
  for (const letter of id) sum = (sum * 31 + letter.charCodeAt(0)) % 1_000_003;
  return `seed/${folder}/${String((sum % count) + 1).padStart(2, '0')}.svg`;
}
