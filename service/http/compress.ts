import { pipeline, Readable } from 'node:stream';
import { createGzip, gzipSync } from 'node:zlib';
import type { FastifyInstance } from 'fastify';

/** Pictures, sound and films are small already. */
const WORTH_IT = /^(text\/|application\/(json|javascript|wasm)|image\/svg)/;
/** Below this a reply fits into one packet or two either way. */
const SMALL = 2_000;
/** Up to here it takes less work than handing it over and waiting: for the pages of a full hall half as much in all. */
const SHORT = 30_000;
/** Long lists say the same again and again: they get nearly as small in a third of the time. */
const LONG = 100_000;

/** Scripts and lists take a third of the time on slow lines. */
export function compressReplies(app: FastifyInstance): void {
  app.addHook('onSend', async ({ method, headers, routeOptions }, reply, payload) => {
    // Parts of a file must stay those that were asked for.
    if (method === 'HEAD' || reply.statusCode !== 200 || reply.hasHeader('content-encoding')) return payload;
    if (!WORTH_IT.test(String(reply.getHeader('content-type')))) return payload;
    const isWhole = typeof payload === 'string' || payload instanceof Uint8Array;
    if ((isWhole && payload.length < SMALL) || !(isWhole || payload instanceof Readable)) return payload;
    reply.header('vary', 'accept-encoding');
    if (!/\bgzip\b/.test(headers['accept-encoding'] ?? '')) return payload;
    reply.header('content-encoding', 'gzip').removeHeader('content-length').removeHeader('accept-ranges');
    if (isWhole && payload.length < SHORT) return gzipSync(payload);
    const isLong = isWhole ? payload.length > LONG : routeOptions.config.long;
    const packed = createGzip(isLong ? { level: 3, chunkSize: 65_536 } : {});
    return pipeline(isWhole ? Readable.from([payload]) : payload, packed, () => {});
  });
}
