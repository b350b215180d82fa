import { Readable } from 'node:stream';
import multipart from '@fastify/multipart';
import fastifyStatic from '@fastify/static';
import Fastify, { type FastifyInstance, type FastifyRequest } from 'fastify';
import type { Control } from '../control/Control.ts';
import { SHORT_TEXT } from '../Effort.ts';
import { isTooDeep } from '../im/payloads.ts';
import type { Service } from '../Service.ts';
import { leavingSessionOf, sessionOf } from '../store/sessions.ts';
import { compressReplies } from './compress.ts';
import { limitDay } from './limitDay.ts';
import { limitWaiting } from './limitWaiting.ts';
import { Refusal } from './Refusal.ts';
import { nextTurn } from './takeTurns.ts';
import { serveWebPages } from './webPages.ts';

declare module 'fastify' {
  interface FastifyRequest {
    /** Who asks; "" on the routes that are open to everybody. */
    uid: string;
  }
  interface FastifyContextConfig {
    /** Needs no login and therefore never answers 401, which would log a page out. */
    open?: boolean;
    /** Also taken from pages that are being left because their login has ended. */
    lastWords?: boolean;
    /** Answers with many things that may each be large. */
    long?: boolean;
  }
}

export const API = '/api/v1';
/** The desktop page asks from an origin of its own; what it may do hangs on the token alone. */
const CORS = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, POST, PUT, DELETE, OPTIONS',
  'access-control-allow-headers': 'token, content-type',
  'access-control-max-age': '86400',
};

/** Whoever uses a browser next could read what it keeps. Files say for themselves how long they last. */
const UNKEPT = { 'cache-control': 'no-store' };

/** A large file takes long on a slow line, but a request that never ends would be kept for ever. */
const SLOWEST_REQUEST_MS = 3_600_000;

export const JSON_TYPE = 'application/json; charset=utf-8';

export const lastWords = { config: { lastWords: true } };
export const long = { config: { long: true } };

export type Routes = (api: FastifyInstance, service: Service) => void;

export function createServer(service: Service, families: Routes[], control?: Control): FastifyInstance {
  const app = Fastify({
    routerOptions: { maxParamLength: 500 },
    forceCloseConnections: true,
    requestTimeout: SLOWEST_REQUEST_MS,
    // Behind a web server on this machine, only that one knows who asks, and whether by TLS.
    trustProxy: 'loopback',
  });

  app.removeContentTypeParser('application/json');
  app.addContentTypeParser(
    'application/json',
    { parseAs: 'string' },
    async ({ uid }: FastifyRequest, body: string) => {
      service.sent.count(uid, Buffer.byteLength(body));
      if (uid && body.length > SHORT_TEXT) await nextTurn(uid);
      return service.effort.read(uid, body, parse);
    },
  );

  app.setErrorHandler((error: Error & { statusCode?: number; code?: string }, request, reply) => {
    if (error instanceof Refusal) {
      const { request_id } = (request.body ?? {}) as { request_id?: string };
      return reply.code(error.status).send({ msg: error.msg, request_id, ...error.facts });
    }
    if ((error.statusCode ?? 500) < 500) return reply.code(400).send({ msg: '请求格式不正确' });
    // Pages are left, and lines break, while a reply or an upload is on its way.
    if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE' && error.code !== 'ECONNRESET') {
      console.error(`${request.method} ${request.routeOptions.url}: ${error.stack}`);
    }
    return reply.code(500).send({ msg: '服务出错了，请稍后再试' });
  });

  // A reply says that something is done: it must be on disk by then.
  app.addHook('onSend', async ({ method, routeOptions: { url, config } }, reply, payload) => {
    const isFile = payload instanceof Readable && !config.long;
    if (isFile || !url?.startsWith(API)) return payload;
    try {
      service.store.flush();
      return payload;
    } catch (error) {
      console.error(`${method} ${url}: the log of changes can't be written: ${(error as Error).message}`);
      reply.code(500).type(JSON_TYPE);
      return JSON.stringify({ msg: '服务暂时无法保存，请稍后再试' });
    }
  });
  // However much one person asks for at once, what others ask for comes between.
  app.addHook('preHandler', async ({ uid }) => (uid ? nextTurn(uid) : undefined));
  limitWaiting(app);
  compressReplies(app);

  // All fields of a form wait in memory, and count for nobody; pages send none of more than some hundred characters.
  const limits = { files: 1, fields: 10, fieldSize: 1_000 };
  app.register(multipart, { throwFileSizeLimit: false, limits });
  // Only for its `sendFile`, which also answers for parts of a film.
  app.register(fastifyStatic, { root: service.files.folder, serve: false });
  serveWebPages(app);

  app.register(
    async (api) => {
      api.decorateRequest('uid', '');
      api.addHook('onRequest', async (request, reply) => {
        service.schedule.run();
        reply.headers(CORS).headers(UNKEPT);
        if (request.method === 'OPTIONS') return reply.code(204).send();
      });
      control?.attach(api, API);
      const identify = async (request: FastifyRequest) => {
        const { open, lastWords } = request.routeOptions.config;
        if (open || request.is404) return;
        const { token } = request.headers;
        const session = lastWords
          ? leavingSessionOf(service.store, token, service.clock)
          : sessionOf(service.store, token);
        if (!session) throw new Refusal('登录已失效，请重新登录', 401);
        request.uid = session.uid;
      };
      api.addHook('onRequest', identify);
      let ended = false;
      api.addHook('preClose', async () => {
        ended = true;
      });
      // What waited for its turn may have outlived the service: nobody would keep what it does, or hear of it.
      api.addHook('preHandler', async (_request, reply) => {
        if (ended) reply.hijack();
      });
      // Whoever holds back the end of a request for long may be out by then.
      api.addHook('preHandler', identify);
      limitDay(api, service);
      api.options('/*', { config: { open: true } }, async () => undefined);
      api.setNotFoundHandler((_request, reply) =>
        reply
          .code(404)
          .removeHeader('content-disposition')
          .headers(UNKEPT)
          .type(JSON_TYPE)
          .send({ msg: '请求地址不存在' }),
      );
      for (const family of families) family(api, service);
    },
    { prefix: API },
  );
  return app;
}

function parse(text: string): unknown {
  try {
    const parsed: unknown = text ? JSON.parse(text) : undefined;
    if (!isTooDeep(parsed)) return parsed;
  } catch {
    // Refused as well.
  }
  throw new Refusal('请求格式不正确');
}
