import { Fields } from '../../http/fields.ts';
import type { Routes } from '../../http/server.ts';
import { hallMember } from '../access.ts';
import { nextRound, placesOf, roundAt, roundTimes } from '../lookups.ts';
import { hallOf, wasHall } from '../settings.ts';
import { contextView, overviewView } from '../views.ts';

type WithNo = { Params: { no: string } };

const MOST_GROUPS = 100;

/** What pages read of a running hall, again and again. */
export const runtimeRoutes: Routes = (api, service) => {
  const { store, clock } = service;

  api.get<WithNo>('/hall/groups/:no/overview', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return overviewView(service, uid, no);
  });

  api.get<WithNo>('/hall/groups/:no/runtime-context', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return contextView(service, uid, no);
  });

  /** For the list of conversations: whether people are on the mic, signing up, or at rest. */
  api.post('/hall/conversation-metadata/batch', async ({ uid, body }) => {
    const groups = new Fields(body).texts('group_nos').slice(0, MOST_GROUPS);
    const items = groups
      .filter((no) => store.member(no, uid)?.status === 1 && wasHall(hallOf(store, no)))
      .map((group_no) => ({ group_no, hall_state: stateOf(group_no) }));
    return { items };
  });

  function stateOf(groupNo: string): string {
    const now = clock.now();
    const serving = roundAt(store, groupNo, now);
    if (serving && placesOf(store, serving.cycle_id).length) return 'QUEUEING';
    const open = [serving, nextRound(store, groupNo, now)].some((round) => {
      const times = round && roundTimes(store, round);
      return times && times.open <= now && now < times.close;
    });
    return open ? 'SCHEDULING' : 'RESTING';
  }
};
