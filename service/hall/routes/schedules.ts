/*
 * Serves the hosting schedules of a hall: a read for members, and writes that create, change or
 * delete a schedule for managers. The writes share the wrapper `managed`, which checks the caller
 * and wraps the body in `Fields`, so a handler only picks the schedule function to call. What that
 * function returns becomes the answer, and a delete answers with an empty object.
 */
import type { FastifyRequest } from 'fastify';
import type { HallBased } from '../../../src/hall/core/records/common.ts';
import type { HallGearChange, HallGearPlan } from '../../../src/hall/core/records/reports.ts';
import { Fields } from '../../http/fields.ts';
import type { Routes } from '../../http/server.ts';
import { hallManager, hallMember } from '../access.ts';
import { changeSchedule, createSchedule, deleteSchedule, schedulesOf, scheduleView } from '../schedules.ts';

type Request = FastifyRequest<{ Params: { no: string; id?: string } }>;

/** At which hours a hall is hosted, and by whom. */
export const scheduleRoutes: Routes = (api, service) => {
  const { store, answers } = service;

  // The manager check sits inside the callback of `answers.once`, ahead of the write. A path
  // without `:id`, such as the POST, hands the write an empty id.
  const managed =
    <Sent extends object>(write: (no: string, fields: Fields<Sent>, id: string) => object) =>
    (request: Request) =>
      answers.once(request, () => {
        const { uid, params, body } = request;
        hallManager(store, uid, params.no);
        return write(params.no, new Fields(body), params.id ?? '');
      });

  api.get<{ Params: { no: string } }>('/hall/groups/:no/gear-schedules', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return { items: schedulesOf(store, no).map(scheduleView) };
  });

  api.post(
    '/hall/groups/:no/gears',
    managed<HallGearPlan>((no, fields) => createSchedule(service, no, fields)),
  );

  api.put(
    '/hall/groups/:no/gear-schedules/:id',
    managed<HallGearChange>((no, fields, id) => changeSchedule(service, no, id, fields)),
  );

  api.delete(
    '/hall/groups/:no/gear-schedules/:id',
    managed<HallBased>((no, fields, id) => {
      deleteSchedule(service, no, id, fields.any('base_version'));
      return {};
    }),
  );
};
