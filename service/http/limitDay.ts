import type { FastifyInstance } from 'fastify';
import type { Service } from '../Service.ts';
import { Refusal } from './Refusal.ts';

/** Logins can always be ended. */
const LOGOUT = '/user/logout';

/** Refuses further writes of whoever has sent too much today, or made the log keep too much by it. */
export function limitDay(api: FastifyInstance, { sent, store }: Service): void {
  api.addHook('onRoute', (route) => {
    const { handler, method, url } = route;
    if (method === 'GET' || method === 'HEAD' || url.endsWith(LOGOUT)) return;
    route.handler = function (request, reply) {
      const { uid } = request;
      // Files have a limit of their own.
      if (uid && !request.isMultipart() && !sent.allows(uid)) {
        throw new Refusal('今天发送的内容过多，请明天再试');
      }
      const { written } = store;
      const answer = handler.call(this, request, reply);
      // Rows are changed without a pause, so nobody else's are among these.
      sent.countFollows(uid, store.written - written);
      return answer;
    };
  });
}
