import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { shownType } from '../../files/fileTypes.ts';
import { nameAvatar, numberOf } from '../../files/nameAvatar.ts';
import { SYSTEM_UID } from '../../im/Events.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';

/** Drawings and sample files that every fresh service shows. */
const SAMPLES = fileURLToPath(new URL('../../seed/', import.meta.url));

export const files: Routes = (api, { store, files }) => {
  const open = { config: { open: true } };
  type Named = { Params: { name: string }; Querystring: { filename?: string } };
  api.get<Named>('/file/:name', open, (request, reply) => {
    const { name } = request.params;
    // Folders hold files that aren't everybody's to read.
    if (/[\\/]/.test(name)) throw new Refusal('文件不存在', 404);
    return sendFile(request, reply, name, files.folder);
  });
  type Previewed = { Params: { '*': string }; Querystring: { filename?: string } };
  api.get<Previewed>('/file/preview/*', open, (request, reply) =>
    sendFile(request, reply, request.params['*'], join(files.folder, 'preview')),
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
    const { avatar: chosen, name = '' } = store.users.get(id) ?? {};
    const avatar = chosen || ownDrawings.get(id);
    if (avatar) return sendAvatar(request, reply, avatar);
    // Asked for each time, since it changes with the name.
    reply.headers(SAFE).header('cache-control', 'no-cache').type('image/svg+xml');
    return reply.send(nameAvatar(id, name));
  });
  api.get<WithID>('/groups/:id/avatar', open, (request, reply) => {
    const { id } = request.params;
    return sendAvatar(request, reply, store.groups.get(id)?.avatar || drawing(id));
  });
  api.get<WithID>('/organizations/:id/logo', open, (request, reply) =>
    sendAvatar(request, reply, drawing(request.params.id)),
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

/** Also for routes that first check who asks. `lasting` addresses always give the same file. */
export function sendFile(
  { query }: FastifyRequest<{ Querystring: { filename?: string } }>,
  reply: FastifyReply,
  name: string,
  folder: string,
  lasting = true,
): FastifyReply {
  const type = shownType(name);
  reply.headers(SAFE).header('cache-control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache');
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

/** Nobody takes these for people. */
const ownDrawings = new Map([
  [SYSTEM_UID, 'seed/people/notices.svg'],
  ['fileHelper', 'seed/people/files.svg'],
]);

/** One of the eight drawings of groups, always the same for the same id. */
const drawing = (id: string): string => `seed/groups/0${numberOf(id, 8) + 1}.svg`;
