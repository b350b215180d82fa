import type { FastifyInstance } from 'fastify';

/** Serves the page from its sources, for work on it: every change shows at once. */
export async function servePageLive(app: FastifyInstance, project: string): Promise<void> {
  const { createServer } = await import('vite');
  const vite = await createServer({
    root: project,
    // The address and the accounts stay in sight.
    clearScreen: false,
    server: { middlewareMode: true, ws: { server: app.server } },
  });
  // Open pages hold a live connection, and the server waits for its end.
  app.addHook('preClose', () => vite.close());
  app.setNotFoundHandler((request, reply) => {
    if (request.url.startsWith('/api/')) return reply.code(404).send({ msg: '请求地址不存在' });
    reply.hijack();
    vite.middlewares(request.raw, reply.raw, () => reply.raw.writeHead(404).end());
  });
}
