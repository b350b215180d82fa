import { fileURLToPath } from 'node:url';
import fastifyStatic from '@fastify/static';
import type { FastifyInstance } from 'fastify';

/** Small pages of the service itself, which need no login: confirming a QR login and joining an organisation. */
export function serveWebPages(app: FastifyInstance): void {
  app.register(fastifyStatic, {
    root: fileURLToPath(new URL('pages', import.meta.url)),
    prefix: '/api/web/',
    index: false,
    decorateReply: false,
    cacheControl: false,
    setHeaders(reply, path) {
      reply.header('cache-control', 'no-cache');
      reply.header('x-content-type-options', 'nosniff');
      // Whoever frames a page that asks for a password could make people press its buttons.
      const framed = path.endsWith('join_org.html') ? '' : "; frame-ancestors 'none'";
      reply.header('content-security-policy', `default-src 'self'${framed}`);
    },
  });
}
