import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import fastifyStatic from '@fastify/static';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { PageSettings } from '../../src/base/Utils/pageSettings.ts';

/** Serves the built page from the service's own origin. */
export function servePage(app: FastifyInstance, folder: string): void {
  app.register(fastifyStatic, {
    root: folder,
    index: 'index.html',
    decorateReply: false,
    cacheControl: false,
    setHeaders(reply, path) {
      // Built files carry a digest in their names; all others may change under the same name.
      const lasting = path.startsWith(join(folder, 'assets')) && /-[\w-]{8}\.\w+$/.test(path);
      reply.header('cache-control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache');
    },
  });
  app.get('/', (request, reply) => sendPage(folder, request, reply));
  // A page of its own, whose files lie beside it.
  app.get('/download', (_request, reply) => reply.redirect('/download/', 301));
  app.setNotFoundHandler((request, reply) => {
    const [path = '/'] = request.url.split('?');
    const isPage = request.method === 'GET' && !path.startsWith('/api/') && !/\.\w+$/.test(path);
    if (isPage) return sendPage(folder, request, reply);
    return reply.code(404).send({ msg: '请求地址不存在' });
  });
}

/** The page's own addresses all start it; its files are named relative to the root. */
function sendPage(folder: string, { url }: FastifyRequest, reply: FastifyReply): FastifyReply {
  let html = readFileSync(join(folder, 'index.html'), 'utf8');
  if (url.split('?')[0]!.lastIndexOf('/') > 0) html = html.replace('<head>', '<head><base href="/" />');
  return reply.type('text/html; charset=utf-8').header('cache-control', 'no-cache').send(html);
}

/** The settings beside the page, with those on top that only this service can know. */
export function serveSettings(app: FastifyInstance, folder: string, settings: Partial<PageSettings>): void {
  const file = join(folder, 'settings.js');
  app.get('/settings.js', ({ protocol, host }, reply) => {
    const all = { publicURL: `${protocol}://${host}/`, ...settings };
    const own = `\nObject.assign((window.corvaleSettings ??= {}), ${JSON.stringify(all)});\n`;
    return reply
      .type('text/javascript; charset=utf-8')
      .header('cache-control', 'no-cache')
      .send((existsSync(file) ? readFileSync(file, 'utf8') : '') + own);
  });
}
