/*
 * Serves what belongs to single members of a hall: their tasks, top cards, leaves and thanks.
 * Reads check membership and answer directly. Writes go through `write`, which runs them inside
 * `answers.once`, checks membership and passes the wrapped body on to functions in other modules.
 * Routes that manage the cards of others ask for a manager as well.
 */
import type { FastifyRequest } from 'fastify';
import type { HallTopCardGrant } from '../../../src/hall/core/records/runtime.ts';
import type { MemberWrites } from '../../../src/hall/core/records/runtimeWrites.ts';
import type { HallThanksRequest } from '../../../src/hall/lineup/rules/thanks.ts';
import { Fields } from '../../http/fields.ts';
import type { Routes } from '../../http/server.ts';
import { hallManager, hallMember } from '../access.ts';
import { comeBack, goAway } from '../away.ts';
import { cardPage, grantCards, playCard, removeCards } from '../cards.ts';
import { helpTask, myTasks, passTasks, progressPage, revokeProgress } from '../tasks.ts';
import { activateThanks, createThanks, thanksView } from '../thanks.ts';
import { awayView } from '../views.ts';

type WithNo = { Params: { no: string } };
type Request = FastifyRequest<{ Params: { no: string; id?: string } }>;

/** What each member has in a hall: tasks, top cards, leaves and thanks. */
export const memberRoutes: Routes = (api, service) => {
  const { store, answers, clock } = service;

  /** `id` is the one in the path. */
  const write =
    <Sent extends object>(
      carryOut: (uid: string, no: string, fields: Fields<Sent>, id: string) => object | undefined,
    ) =>
    (request: Request) =>
      answers.once(request, () => {
        const { uid, params, body } = request;
        hallMember(store, uid, params.no);
        // An action that returns undefined still gets an empty object as its answer.
        return carryOut(uid, params.no, new Fields(body), params.id ?? '') ?? {};
      });
  const nothing = {};

  // Tasks

  api.get<WithNo>('/hall/groups/:no/tasks/mine', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return myTasks(service, no, uid);
  });

  api.get<WithNo>('/hall/groups/:no/tasks/mine/progress-records', async ({ uid, params: { no }, query }) => {
    hallMember(store, uid, no);
    const fields = new Fields(query);
    // Keeps the page between 1 and 100 records: 0 becomes 1, 500 becomes 100, and 20 is used when
    // no limit is given.
    const limit = Math.min(Math.max(1, fields.int('limit', 20)), 100);
    return progressPage(store, no, uid, fields.text('cursor', ''), limit);
  });

  api.post(
    '/hall/groups/:no/tasks/mine/actions/progress',
    write<MemberWrites['passTasks']>((uid, no, fields) => {
      // Value and version are handed on as they came; `passTasks` judges them, and refuses more
      // than what remains.
      passTasks(service, no, uid, fields.any('task_value'), fields.any('tasks_version'));
      return nothing;
    }),
  );

  api.post(
    '/hall/groups/:no/tasks/mine/progress-records/:id/actions/revoke',
    write<MemberWrites['revokeProgress']>((uid, no, fields, id) => {
      revokeProgress(service, no, uid, id, fields.any('progress_version'));
      return nothing;
    }),
  );

  api.post(
    '/hall/groups/:no/tasks/:id/actions/help',
    write<MemberWrites['helpTask']>((uid, no, fields, id) => {
      // The route itself asks just for membership. That a plain member may not help others is
      // decided in `helpTask`.
      helpTask(service, no, uid, id, fields.any('task_value'), fields.any('task_version'));
      return nothing;
    }),
  );

  // Top cards

  api.get<WithNo>('/hall/groups/:no/top-cards/mine', async ({ uid, params: { no }, query }) => {
    hallMember(store, uid, no);
    // The uid ties the page to the caller's own cards. The route below leaves it out, and
    // therefore asks for a manager.
    return cardPage(service, no, new Fields(query), uid);
  });

  api.get<WithNo>('/hall/groups/:no/top-cards', async ({ uid, params: { no }, query }) => {
    hallManager(store, uid, no);
    return cardPage(service, no, new Fields(query));
  });

  api.post(
    '/hall/groups/:no/top-cards/:id/actions/use',
    write<MemberWrites['card']>((uid, no, fields, id) =>
      playCard(service, no, uid, id, fields.any('card_version')),
    ),
  );

  api.post(
    '/hall/groups/:no/top-cards/grants',
    write<HallTopCardGrant>((uid, no, fields) => {
      // `write` has checked membership only, so the manager's right is checked here, before a card
      // is made.
      hallManager(store, uid, no);
      grantCards(service, no, fields);
      return nothing;
    }),
  );

  api.delete(
    '/hall/groups/:no/top-cards/:id',
    write<MemberWrites['card']>((uid, no, fields, id) => {
      hallManager(store, uid, no);
      removeCards(service, no, id, fields.any('card_version'));
      return nothing;
    }),
  );

  api.delete(
    '/hall/groups/:no/top-cards',
    write((uid, no) => {
      hallManager(store, uid, no);
      // With neither id nor version this is meant for the hall's cards as a whole, so no single
      // card's version is compared.
      removeCards(service, no);
      return nothing;
    }),
  );

  // Leaving for a while

  api.post(
    '/hall/groups/:no/away-sessions',
    write((uid, no) => awayView(goAway(service, uid, no), clock.now())),
  );

  // `comeBack` runs before the clock is read, so the view is made for a time after the return.
  api.post(
    '/hall/groups/:no/away-sessions/:id/actions/return',
    write<MemberWrites['comeBack']>((uid, no, fields, id) =>
      awayView(comeBack(service, uid, no, id, fields.any('away_version')), clock.now()),
    ),
  );

  // Thanks

  api.get<WithNo>('/hall/groups/:no/thanks', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return thanksView(service, uid, no);
  });

  api.post(
    '/hall/groups/:no/thanks',
    write<HallThanksRequest>((uid, no, fields) => createThanks(service, uid, no, fields)),
  );

  // The body isn't used: the thanks are named by the path, and the caller's uid goes along with
  // their id.
  api.post(
    '/hall/groups/:no/thanks/:id/activate',
    write((uid, no, _fields, id) => activateThanks(service, uid, no, id)),
  );
};
