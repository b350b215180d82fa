/*
 * Turns requests about a round's sign-up list into calls on `Lineup`. The handlers go through
 * `based`, which runs the write inside `answers.once`, checks that the sender belongs to the hall
 * and compares the list's version before the write begins. Where a single place is concerned,
 * `lineup.place` then looks it up with a version of its own. Some answers show the changed place,
 * read from the rows after the write.
 */
import type { FastifyRequest } from 'fastify';
import type { LineupWrite, LineupWriteName } from '../../../src/hall/core/records/runtimeWrites.ts';
import type { JoinKind } from '../../../src/hall/lineup/rules/windows.ts';
import { Fields } from '../../http/fields.ts';
import type { Routes } from '../../http/server.ts';
import { hallMember, invalid, missing } from '../access.ts';
import { Lineup } from '../lineup.ts';
import { hallRows } from '../rows.ts';
import { placeView } from '../views.ts';

type Request = FastifyRequest<{ Params: { no: string; cycle: string; id?: string } }>;

/** Signing up for a round, and everything that happens to its places. */
export const lineupRoutes: Routes = (api, service) => {
  const { store, answers, clock } = service;
  const rows = hallRows(store);

  /** A write that is based on the list as its sender saw it. `id` is the place in the path. */
  const based =
    <Name extends LineupWriteName>(
      write: (lineup: Lineup, fields: Fields<LineupWrite<Name>>, id: string) => object,
      expect: 'expect' | 'expectRoom' = 'expect',
    ) =>
    (request: Request) =>
      answers.once(request, () => {
        const { uid, params, body } = request;
        // Comes first, so that somebody from outside the hall is turned away before the round is
        // looked at.
        hallMember(store, uid, params.no);
        const fields = new Fields<LineupWrite<Name>>(body);
        const lineup = new Lineup(service, uid, params.no, params.cycle);
        // `expect` names the method that checks the version; it returns the lineup to write with.
        // Joining uses `expectRoom`, the other routes here `expect`.
        return write(lineup[expect](fields.any('expected_version')), fields, params.id ?? '');
      });

  // Looks the place up anew at each call, so it shows the state after the write. The row has to
  // exist still, even after a cancellation.
  const view = (id: string) => placeView(store, rows.places.get(id)!, clock.now());
  const cycle = '/hall/groups/:no/queue-cycles/:cycle';

  api.post(
    `${cycle}/memberships`,
    based<'join'>((lineup, fields) => {
      const kind = fields.text('entry_kind', 'normal');
      // The kind comes from the request as free text; this check is what makes the cast to
      // `JoinKind` below hold.
      if (!['normal', 'task', 'repair'].includes(kind)) throw invalid('请选择排麦方式');
      const target = fields.text('target_uid', '');
      const place = lineup.join(kind as JoinKind, fields.text('task_value', ''), target);
      return { membership: view(place.membership_id) };
    }, 'expectRoom'),
  );

  api.delete(
    `${cycle}/memberships/:id`,
    based<'cancel'>((lineup, fields, id) => {
      lineup.cancel(lineup.place(id, fields.any('membership_version')));
      return { membership: view(id) };
    }),
  );

  api.post(
    `${cycle}/memberships/:id/actions/transfer`,
    based<'transfer'>((lineup, fields, id) => {
      const place = lineup.place(id, fields.any('source_membership_version'));
      // The sender gives the bare number, while the rows use it with the prefix `away_`.
      const away = fields.has('away_no') ? rows.aways.get(`away_${fields.text('away_no')}`) : undefined;
      // An unknown number leaves `away` undefined, whose membership can't equal `id`, so it is
      // refused like an away of another place or an outdated version. Without `away_no` the
      // transfer goes on with no away.
      if (
        fields.has('away_no') &&
        (away?.membership_id !== id || away.version !== fields.any('away_version'))
      ) {
        throw missing('离场状态已更新，请刷新后重试');
      }
      lineup.transfer(place, fields.text('target_uid'), away);
      return {};
    }),
  );

  api.post(
    `${cycle}/memberships/:id/actions/fight`,
    based<'fight'>((lineup, fields, id) =>
      lineup.fight(lineup.place(id, fields.any('target_membership_version')), fields.text('task_key')),
    ),
  );

  api.post(
    `${cycle}/memberships/:id/actions/upgrade-task`,
    based<'upgrade'>((lineup, fields, id) => {
      lineup.upgrade(lineup.place(id, fields.any('membership_version')), fields.text('task_key'));
      return { membership: view(id) };
    }),
  );

  api.post(
    `${cycle}/actions/insert`,
    based<'insert'>((lineup, fields) => {
      // A target place is optional, but once it is named its version is checked, too.
      const target = fields.has('target_membership_id')
        ? lineup.place(fields.text('target_membership_id'), fields.any('target_membership_version'))
        : undefined;
      return lineup.insert(fields.text('task_key'), fields.text('target_uid', ''), target);
    }),
  );

  api.post(
    `${cycle}/actions/buy-slot`,
    based<'buy'>((lineup, fields) =>
      lineup.buy(fields.text('slot'), fields.text('task_key'), fields.text('target_uid', '')),
    ),
  );

  // `all` has to be exactly true; a text such as "true" doesn't count.
  api.post(
    `${cycle}/actions/remind`,
    based<'remind'>((lineup, fields) => ({
      target_count: lineup.remind(fields.texts('membership_ids'), fields.any('all') === true),
    })),
  );

  api.post(
    `${cycle}/actions/clear`,
    based<'clear'>((lineup) => {
      lineup.clear();
      return {};
    }),
  );

  api.post(
    `${cycle}/actions/requeue`,
    based<'requeue'>((lineup) => {
      lineup.requeue();
      return {};
    }),
  );
};
