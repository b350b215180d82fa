/*
 * Lets a user sign up or go away in several halls with one request. `batchRoute` reads the items,
 * runs the given action for them in turn and collects a result for each through `resultOf`, in the
 * order sent. The two routes at the end supply the actions, which build a `Lineup` for their hall
 * and check before they write.
 */
import type { FastifyInstance } from 'fastify';
import { HallErrorCode, type ItemList } from '../../../src/hall/core/records/common.ts';
import type {
  BatchAwaySession,
  BatchQueueEntry,
  BatchResultItem,
} from '../../../src/hall/core/records/reports.ts';
import { Fields, list } from '../../http/fields.ts';
import { Refusal } from '../../http/Refusal.ts';
import type { Routes } from '../../http/server.ts';
import type { Service } from '../../Service.ts';
import { hallMember, invalid } from '../access.ts';
import { goAway } from '../away.ts';
import { Lineup } from '../lineup.ts';

const MOST_ITEMS = 20;

/** One action in many halls: each by its own rules, and none spoils the others. */
export function batchRoute<Item extends { group_no: string }>(
  api: FastifyInstance,
  { answers }: Service,
  path: string,
  act: (uid: string, groupNo: string, item: Fields<Item>) => void,
): void {
  api.post(path, (request) =>
    answers.once(request, () => {
      const { uid, body } = request;
      // All are named before the first is done: a refusal must mean that nothing was.
      const items = list<Item>(new Fields<ItemList<Item>>(body).any('items')).map((item) => ({
        no: item.text('group_no'),
        item,
      }));
      // An empty list is refused as well, before an action has run.
      if (!items.length || items.length > MOST_ITEMS) throw invalid(`每次最多处理 ${MOST_ITEMS} 个群聊`);
      return { items: items.map(({ no, item }) => resultOf(no, () => act(uid, no, item))) };
    }),
  );
}

function resultOf(group_no: string, act: () => void): BatchResultItem {
  try {
    act();
    return { group_no, success: true, retryable: false };
  } catch (error) {
    // Only refusals become results. Another error ends the whole request, and the items after it
    // aren't tried.
    if (!(error instanceof Refusal)) throw error;
    // Another look at the hall may help against a newer list, and against nothing else.
    const retryable = error.facts.code === HallErrorCode.runtimeConflict;
    return { group_no, success: false, retryable, code: error.facts.code, message: error.msg };
  }
}

export const batchRoutes: Routes = (api, service) => {
  const { store } = service;

  batchRoute<BatchQueueEntry>(api, service, '/hall/batch/queue-entries', (uid, no, item) => {
    hallMember(store, uid, no);
    const lineup = new Lineup(service, uid, no, item.text('cycle_id'));
    // The same check and the same empty defaults as a plain sign-up through the route for a single
    // hall.
    lineup.expectRoom(item.any('expected_version')).join('normal', '', '');
  });

  batchRoute<BatchAwaySession>(api, service, '/hall/batch/away-sessions', (uid, no, item) => {
    hallMember(store, uid, no);
    const lineup = new Lineup(service, uid, no, item.text('cycle_id'));
    // The returned place isn't used, as `goAway` takes just user and group. A refusal here keeps
    // the item from getting that far.
    lineup.place(item.text('membership_id'), item.any('membership_version'));
    goAway(service, uid, no);
  });
};
